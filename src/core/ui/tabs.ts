import { type Html, html } from '../html'
import { type Action, onClick } from './actions'

/** The row above parts of a screen of which one is open. What they hold stands in `role="tabpanel"`. */
export const drawTabs = (
  tabs: readonly { key: string; title: string }[],
  open: string | undefined,
  show: Action<(key: string) => void>,
): Html => html`
  <div class="tabs" role="tablist">
    ${tabs.map(({ key, title }) => {
      const isOpen = key === open
      return html`<button role="tab" aria-selected="${String(isOpen)}" tabindex="${isOpen ? 0 : -1}" ${onClick(show, key)}>${title}</button>`
    })}
  </div>`
