/*
 * Lets somebody reorder and hide the figures and sections of the Insights screen, and keeps the
 * result by company and user. biCustom puts the current layout into a draft, the ticks and arrows
 * of the dialog replace parts of that draft, and Save writes it to the store through biPut. The
 * draft is shared by the whole module, so biCustom has to run before the other actions touch it.
 */
import { type Access, currentUser } from '../../core/access/access'
import { chooseMeta, META_LOCAL, ST } from '../../core/store'
import { action, onChange, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { html } from '../../core/values/html'
import { toggled } from '../../core/values/values'
import { BI_TILES } from './figures'
import { BI_SECTIONS } from './sections.view'

/** What somebody wants to see of the Insights screen: keys in his order, and which of them are hidden. */
interface InsightsLayout {
  tiles: readonly string[]
  hide: readonly string[]
  secs: readonly string[]
  hideSec: readonly string[]
}

declare module '../../core/store' {
  interface StoreMeta {
    /** By company and user. */
    readonly biLayout?: Readonly<Record<string, Readonly<Record<string, InsightsLayout | undefined>>>>
  }
}
META_LOCAL.push('biLayout')

/** Profit tells what things cost. */
export const ACCESS: Access = { view: 'rep', right: 'cost' }

/** Where nobody signs in, the computer has one layout. */
const me = () => currentUser()?.id ?? '_'
/**
 * Undefined until a layout was put for the current company. Spreading undefined in biPut adds
 * nothing, so the first save needs no case of its own.
 */
const ofCompany = () => ST.meta.biLayout?.[ST.meta.current]

export const biLayout = (): InsightsLayout =>
  ofCompany()?.[me()] ?? {
    ...{ tiles: BI_TILES.map(({ key }) => key), hide: [] },
    ...{ secs: BI_SECTIONS.map(({ key }) => key), hideSec: [] },
  }

/**
 * Spreads the other companies and users back in, because the new biLayout value replaces the old
 * one as a whole. Called without a layout it stores undefined for this user, which makes biLayout
 * fall back to the default order with nothing hidden.
 */
function biPut(layout?: InsightsLayout) {
  chooseMeta({ biLayout: { ...ST.meta.biLayout, [ST.meta.current]: { ...ofCompany(), [me()]: layout } } })
  closeModal(true)
}

/**
 * May be the very object that the store holds, so the actions build a new draft and never change
 * its lists in place.
 */
let draft: InsightsLayout

const LISTS = {
  t: { title: 'Figures', order: 'tiles', hidden: 'hide', parts: () => BI_TILES },
  s: { title: 'Sections', order: 'secs', hidden: 'hideSec', parts: () => BI_SECTIONS },
} as const
type List = keyof typeof LISTS

/**
 * A hidden key keeps its place in the order, so a part that is ticked again comes back where it
 * was.
 */
const biShow = action('biShow', ACCESS, (list: List, key: string) => {
  const { hidden } = LISTS[list]
  draft = { ...draft, [hidden]: toggled(draft[hidden], key) }
})

/**
 * Takes the key out first and puts it in again one place on: moving b down in a, b, c leaves a, c
 * and inserts at 2, giving a, c, b. From the top, a step of -1 would make splice count from the
 * end, so the first row's up button is disabled.
 */
const biMove = action('biMove', ACCESS, (list: List, key: string, step: 1 | -1) => {
  const { order } = LISTS[list]
  const keys = [...draft[order]]
  const at = keys.indexOf(key)
  keys.splice(at, 1)
  keys.splice(at + step, 0, key)
  draft = { ...draft, [order]: keys }
})

const biSaveLayout = action('biSaveLayout', ACCESS, () => {
  biPut(draft)
  toast('Saved', 'ok')
})

const biReset = action('biReset', ACCESS, () => biPut())

function drawList(list: List) {
  const { title, order, hidden, parts } = LISTS[list]
  const all = parts() as readonly { key: string; label: string }[]
  // A key in the layout for which no part exists is dropped here instead of breaking the list.
  const shown = draft[order].flatMap(key => all.find(part => part.key === key) ?? [])
  return html`
    <div>
      <h3>${title}</h3>
      <ul class="rows low">${shown.map(({ key, label }, at) => {
        const move = (step: 1 | -1, sign: string, way: string, isLast: boolean) =>
          html`<button class="btn low quiet icon" aria-label="Move ${label} ${way}" ${isLast && 'disabled'} ${onClick(biMove, list, key, step)}>${sign}</button>`
        return html`
          <li id="bi-show-${key}">
            <span>
              <label class="tick">
                <input type="checkbox" ${!draft[hidden].includes(key) && 'checked'} ${onChange(biShow, list, key)}> ${label}
              </label>
            </span>
            ${move(-1, '↑', 'up', !at)}${move(1, '↓', 'down', at === shown.length - 1)}
          </li>`
      })}</ul>
    </div>`
}

export const biCustom = action('biCustom', ACCESS, () => {
  draft = biLayout()
  const user = currentUser()
  const whose = user ? user.name || 'this user' : 'this computer'
  // A function and not finished markup, so that each call draws the draft as it is by then.
  const body = () => html`
    <p class="muted">Only for you on this device (${whose}).</p>
    <div class="halves">${drawList('t')}${drawList('s')}</div>`
  const reset = html`<button class="btn" ${onClick(biReset)}>Reset</button>`
  openModal('Customize Insights', body, { wide: true, footer: mainButton('Save', onClick(biSaveLayout), reset) })
})
