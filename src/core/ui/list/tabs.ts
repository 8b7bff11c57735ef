import { type Html, html } from '../../values/html'
import { action } from '../actions'
import { S } from '../state'
import { drawTabs } from '../tabs'

declare module '../state' {
  interface ScreenState {
    /** The list that is open on a screen with several. */
    listTabs?: Record<string, string>
  }
}

/** A list that shares its screen with others. */
export interface ListTab {
  key: string
  title: string
  list: { draw(head: Html): Html }
  when?: () => boolean
}

/** Opens one of the lists of a screen. */
export const showList = action('showList', {}, (screen: string, key: string) => {
  S.listTabs = { ...S.listTabs, [screen]: key }
})

/** Draws the open one of several lists, below tabs that lead to the others. */
export function drawListTabs(screen: string, tabs: readonly ListTab[]): Html {
  const offered = tabs.filter(({ when }) => when?.() !== false)
  const open = offered.find(({ key }) => key === S.listTabs?.[screen]) ?? offered[0]
  return open ? open.list.draw(drawTabs(offered, open.key, showList, screen)) : html``
}
