/*
 * Writes recipes as lines of text, marks where two of them differ, and shows an item's versions
 * with a way back to an older one. The page of waiting changes and the version dialog share
 * drawRecipe, so both mark differences alike. The dialog reads the stored item when it is drawn,
 * and its button hands the version number to bomRestore, which may end in a request instead of a
 * new version.
 */
import { stored } from '../../core/kinds/references'
import { qfmt } from '../../core/money/money'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeAllModals, openModal, toast } from '../../core/ui/dialogs'
import { inRow } from '../../core/ui/facts'
import { CO, counted, fdate } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { itemName } from '../orders/orders'
import type { Recipe } from './bom'
import { wcName } from './centres'
import { bomRestore, recipeOf, versionOf } from './versions'

/** What a recipe says, line by line. */
function told({ bom, route, by = [], lot }: Recipe): Html[] {
  const count = (itemId: string, qty: unknown) => typed(`${itemName(CO(), itemId)} × ${qfmt(CO(), qty)}`)
  // Times of zero and missing checks are left out, so a step may be no more than its name and work
  // centre.
  const steps = route.map(({ name, wc, setup, mins, qc }) =>
    inRow([
      typed([name, wc && wcName(CO(), wc)].filter(Boolean).join(', ')),
      num(setup) > 0 && `${qfmt(CO(), setup)} min setup`,
      num(mins) > 0 && `${qfmt(CO(), mins)} min each`,
      qc && 'quality check',
    ]),
  )
  // These lines are also what drawRecipe compares: a field that isn't written here can't stand out
  // as changed. A lot of 1 or none gets no line.
  return [
    ...bom.map(
      ({ itemId, qty, scrap }) => html`${count(itemId, qty)}${num(scrap) > 0 && ` + ${qfmt(CO(), scrap)}% scrap`}`,
    ),
    ...steps.map(step => html`${step}`),
    ...by.map(
      ({ itemId, qty, share }) =>
        html`By-product: ${count(itemId, qty)}${num(share) > 0 && ` @ ${qfmt(CO(), share)}%`}`,
    ),
    ...(num(lot) > 1 ? [html`Batches of ${qfmt(CO(), lot)}`] : []),
  ]
}

/** How something is made. What another recipe doesn't say stands out. */
export function drawRecipe(recipe: Recipe, other: Recipe = recipe): Html {
  // Lines are compared as whole texts, wherever they stand. Wood × 1 against wood × 3 is bold on
  // both sides, while a mere change of order marks nothing.
  const known = told(other).map(({ text }) => text)
  const lines = told(recipe)
  return html`${lines.length ? lines.map(line => html`<div dir="auto">${known.includes(line.text) ? line : html`<b>${line}</b>`}</div>`) : '—'}`
}

const restore = action('bomRestore', { edit: 'stock' }, (id: string, v: number) => {
  // Gives a text if the change has to wait for approval, and that is shown instead of the success
  // message. Otherwise going back to v1 from v3 makes a v4, so the number is read from the item
  // stored afterwards.
  const held = bomRestore(CO(), id, v)
  closeAllModals()
  toast(held ?? `Version ${v} is in use again (as v${versionOf(stored(CO(), 'items', id))})`, 'ok')
})

/**
 * Looking at the history takes only the right to view; going back to a version asks for edit.
 */
const bomHist = action('bomHist', { view: 'stock' }, (id: string) => {
  const { name } = stored(CO(), 'items', id)
  openModal(html`BOM versions · ${typed(name)}`, () => drawVersions(id), {
    wide: true,
    nofocus: true,
    footer: () => cancelButton('Close'),
  })
})

function drawVersions(id: string): Html {
  const item = stored(CO(), 'items', id)
  const { bomHist = [], bomNote } = item
  // The empty until marks the version in use: it gets "(now)" and no button.
  const now = { ...recipeOf(item), v: versionOf(item), until: '', note: bomNote }
  // Oldest first, so the entry before each one is what it is compared with. The rows are reversed
  // only after they are drawn, as that would upset the positions. The first has none before it and
  // shows nothing in bold.
  const versions = [...bomHist, now]
  // A history entry names who replaced it, so the user who made v3 stands in the entry of v2. For
  // v1 there is a dash.
  return html`
    <div class="tbl">
      <table class="tall">
        <thead><tr><th>Version</th><th>Used until</th><th>Materials</th><th>Changed by</th><th><span class="said">Actions</span></th></tr></thead>
        <tbody>
          ${versions
            .map((version, at) => {
              const { v, until, note } = version
              const before = versions[at - 1]
              return html`
                <tr>
                  <td>v${v}${!until && ' (now)'}</td>
                  <td>${until ? fdate(until) : '—'}</td>
                  <td>${drawRecipe(version, before)}${note && html`<div class="muted" dir="auto">${typed(note)}</div>`}</td>
                  <td dir="auto">${typed(bomHist[at - 1]?.user ?? '—')}</td>
                  <td>${until && html`<button class="btn" ${onClick(restore, id, v)}>Use this version again</button>`}</td>
                </tr>`
            })
            .reverse()}
        </tbody>
      </table>
    </div>`
}

/** Which version an item has, and the way to those before it. */
export function drawVersion(id: string): Html {
  const item = stored(CO(), 'items', id)
  // A waiting request is named beside the version, which goes up only once it is approved.
  const { bomHist: older = [], bomPending } = item
  return html`
    <p class="muted">
      Current version: <b>v${versionOf(item)}</b>
      ${older.length > 0 && html`· <button class="link" ${onClick(bomHist, id)}>${counted(older.length, 'older version')}</button>`}
      ${bomPending && html`· ${bomPending.no} waits for approval`}
    </p>`
}
