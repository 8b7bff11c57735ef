import type { Name } from '../../kinds/collections'
import { type Html, html } from '../../values/html'
import { action } from '../actions'
import { S } from '../state'
import { drawTabs } from '../tabs'
import { type Adding, toAdd } from './list'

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
  list: { draw(head: Html): Html; add?: () => Adding; key?: string; of?: Name }
  when?: () => boolean
}

/** Opens one of the lists of a screen. */
export const showList = action('showList', {}, (screen: string, key: string) => {
  S.listTabs = { ...S.listTabs, [screen]: key }
})

function look(screen: string, tabs: readonly ListTab[]) {
  const offered = tabs.filter(({ when }) => when?.() !== false)
  return { offered, open: offered.find(({ key }) => key === S.listTabs?.[screen]) ?? offered[0] }
}

/** Draws the open one of several lists, below tabs that lead to the others. */
export function drawListTabs(screen: string, tabs: readonly ListTab[]): Html {
  const { offered, open } = look(screen, tabs)
  return open ? open.list.draw(drawTabs(offered, open.key, showList, screen)) : html``
}

/** What makes the open one longer. */
export const toAddTo = (screen: string, tabs: readonly ListTab[]) => toAdd(look(screen, tabs).open?.list ?? {})
