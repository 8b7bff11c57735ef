import { type Html, html } from '../values/html'
import { type Action, onClick } from './actions'

/** The row above parts of a screen of which one is open. What they hold stands in `role="tabpanel"`. */
export const drawTabs = <Args extends string[]>(
  tabs: readonly { key: string; title: string }[],
  open: string | undefined,
  show: Action<(...args: [...Args, key: string]) => void>,
  ...args: Args
): Html => html`
  <div class="tabs" role="tablist">
    ${tabs.map(({ key, title }) => {
      const isOpen = key === open
      return html`<button role="tab" aria-selected="${String(isOpen)}" tabindex="${isOpen ? 0 : -1}" ${onClick(show, ...args, key)}>${title}</button>`
    })}
  </div>`
