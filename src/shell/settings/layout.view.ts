/*
 * Lets the user choose a screen layout, from the menu or from a card in Settings. Both open the
 * same dialog, whose buttons call layoutSet. The choice goes into the preferences and not into the
 * company's settings, so it demands no right to edit.
 */
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { UIPset } from '../../core/ui/prefs'
import { S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { LAY } from '../layout.view'
import { go, mayOpen } from '../menu/menu.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { LAYOUTS } from '../menu/order'
import { SET_CARDS } from '../settings.view'

/**
 * A key that LAYOUTS doesn't have is shown as it is.
 */
export const labelOf = (key: string) => LAYOUTS.find(layout => layout.key === key)?.label ?? key

const layoutSet = action('layoutSet', {}, (key: string) => {
  UIPset(prefs => {
    prefs.layout = key
    // Has to change along with the layout: going from "eb" to "classic" clears it, or the old
    // shell would stay in the preferences.
    prefs.shell = key === 'eb' ? 'eb' : undefined
  })
  closeModal()
  S.dashClassic = false
  // The others have a page of their own there.
  if (!['eb', 'classic'].includes(key) && mayOpen('dash')) go('dash')
  toast(`Screen layout: ${labelOf(key)}`, 'ok')
})

const drawLayouts = () => html`
  <div class="stack">
    <p>Same data and modules in every layout – only the arrangement changes. Saved on this computer. On a phone the classic menu is used.</p>
    <div class="types">${LAYOUTS.map(
      ({ key, label, description }) => html`
        <button class="btn" aria-pressed="${String(key === LAY())}" ${onClick(layoutSet, key)}>
          <b>${label}</b><span class="muted small">${description}</span>
        </button>`,
    )}</div>
  </div>`

export const layoutPick = action('layoutPick', {}, () =>
  openModal('Screen layout', drawLayouts, { wide: true, nofocus: true, footer: () => cancelButton('Close') }),
)

const drawCard = () => html`
  <section class="topic mine" id="layoutCard">
    <div><h2>Screen layout</h2><p class="muted">Now: <b>${labelOf(LAY())}</b> – 10 ways to arrange the same modules.</p></div>
    <button class="btn" ${onClick(layoutPick)}>Choose screen layout</button>
  </section>`

export function install() {
  MENU_ITEMS.push({ key: 'layout', label: 'Screen layout', on: onClick(layoutPick) })
  // Put in front, so that it stands above the cards that the tab already has.
  SET_CARDS.unshift({ tab: 'look', draw: drawCard })
}
