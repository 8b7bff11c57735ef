import type { Doc } from '../../core/trade/documents'
import { action, CHECKED, onChange, onClick } from '../../core/ui/actions'
import type { Called } from '../../core/ui/forms/options'
import { icon } from '../../core/ui/icons'
import { CO, fdate, S } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { getD } from '../access.view'
import { markSale } from '../changes/changing'
import { isMarked, PTX_FLAGS } from '../settings/marks'
import { docForm } from './fields.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The cards of the editor that the user opened or closed himself. */
    folds?: Record<string, boolean>
  }
}

/** A card that opens and closes. */
export interface Fold {
  key: string
  title: string
  /** What it holds, in a few words: nothing while it is empty. */
  says: (doc: Doc) => (Called | false | undefined)[]
  /** What is said then. */
  hint?: string
  draw: (doc: Doc) => Html
}
/** Those that modules add at the end of the editor. */
export const editorFolds: Fold[] = []

const setFold = action('setFold', {}, (key: string, id: string) => {
  const isOpen = document.querySelector<HTMLDetailsElement>(`#${CSS.escape(id)}`)?.open
  S.folds = { ...S.folds, [key]: !isOpen }
})

/** Until the user opens or closes it, it is open when it holds something. The browser does the rest itself. */
export function drawFold({ key, title, says, hint, draw }: Fold, doc: Doc): Html {
  const held = says(doc).filter(Boolean)
  const id = `fold-${key}-${doc.id}`
  return html`
    <section class="card w6">
      <details id="${id}" ${(S.folds?.[key] ?? held.length > 0) && 'open'}>
        <summary ${onClick(setFold, key, id)}>
          ${icon('chevron-down')}<h2>${title}</h2><span class="muted small">${held.length ? held.map((part, at) => [at > 0 && ' · ', part]) : hint}</span>
        </summary>
        <div class="in">${draw(doc)}</div>
      </details>
    </section>`
}

export const delivery: Fold = {
  key: 'del',
  title: 'Delivery & look',
  says: ({ dropShip, shipTo, shipDate, stamp, watermark }) => [
    dropShip && 'Drop-ship',
    shipTo ? `Ship to ${shipTo.split('\n')[0]}` : '',
    shipDate && fdate(shipDate),
    stamp,
    watermark ? typed(watermark) : '',
  ],
  draw: () => docForm.draw('look'),
}

const dPtx = action('dPtx', {}, (flag: number, on: boolean) => markSale(CO(), getD(), flag, on))

const drawFlags = ({ ptx = '' }: Doc): Html => html`
  ${PTX_FLAGS.map(
    (name, at) => html`
      <label class="tick">
        <input id="d-ptx${at}" type="checkbox" ${ptx[at] === '1' && 'checked'} ${onChange(dPtx, at, CHECKED)}> ${name}
      </label>`,
  )}`

export const flags: Fold = {
  key: 'pep',
  title: 'Peppol PINT-AE',
  says: doc => PTX_FLAGS.filter((_, at) => isMarked(doc, at)),
  hint: 'Normal sale',
  draw: doc => html`
    <p class="muted small">Special transaction types (leave all unticked for a normal sale)</p>
    <div class="form">${drawFlags(doc)}</div>`,
}

export const privateNote: Fold = {
  key: 'pv',
  title: 'Private note',
  says: ({ priv, hl }) => [priv ? typed(priv.split('\n')[0]) : '', hl && 'highlighted in lists'],
  hint: 'never printed',
  draw: () => docForm.draw('priv'),
}
