import { refusal } from '../../core/access/access'
import { type Html, html } from '../../core/html'
import { money as moneyIn, qfmt } from '../../core/money/money'
import { byId } from '../../core/records'
import { L } from '../../core/settings'
import { T, typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals, rate } from '../../core/trade/documents'
import { custBalance, suppBalance } from '../../core/trade/parties'
import { action, onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { openDialogs } from '../../core/ui/dialogs'
import { icon } from '../../core/ui/icons'
import { CO, companyOpened, F, fdate, KEPT, money, S, SET } from '../../core/ui/state'
import { num } from '../../core/values'
import { SHORTCUTS } from '../../shell/keys.view'
import { startScreen, VIEW_PARENT, VIEWS } from '../../shell/menu.view'
import { moduleOf } from '../access.view'
import { isBlank } from '../lines'
import { defSale } from '../making'
import { preview } from '../output/preview.view'
import { docPDF, docPrint } from '../output/print.view'
import { partyOf } from '../parties'
import { drawScanBox, pasteLines, pickItems } from './adding.view'
import { closeDraft, newDoc, saveDoc, saveDraftDoc, saving } from './draft.view'
import { docForm, drawFlags, drawSavedNotes, hasPrices, isForeign, isNew, isSale, PTX_FLAGS } from './fields.view'
import { docLines } from './lines.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The cards of the editor that the user opened or closed himself. */
    folds?: Record<string, boolean>
  }
}

/** Cards that modules add to the editor, below its lines. */
export const editorCards: ((doc: Doc) => Html | false)[] = []

/** A card that opens and closes. */
export interface Fold {
  key: string
  title: string
  /** What it holds, in a few words: nothing while it is empty. */
  says: (doc: Doc) => string
  /** What is said then. */
  hint?: string
  draw: (doc: Doc) => Html
}
/** Those that modules add at the end of the editor. */
export const editorFolds: Fold[] = []

const HEADS = ['This document', 'Print copies', 'Templates & automation'] as const

/** An entry of "More options", under its head. */
export type EditorItem = { head: (typeof HEADS)[number]; when?: (doc: Doc) => boolean } & (
  | {
      label: string
      /** What it does: `onClick(…)`. */
      on: (doc: Doc) => Html
      /** Whether it works on the stored document, by its id. `getD` refuses while there is none. */
      stored?: true
    }
  | { draw: (doc: Doc) => Html }
)
export const editorItems: EditorItem[] = []

function drawItem(item: EditorItem, doc: Doc): Html {
  if ('draw' in item) return item.draw(doc)
  const isEarly = item.stored && isNew(doc)
  return html`
    <button ${isEarly && html`aria-disabled="true" title="Save the document first"`} ${item.on(doc)}>${item.label}</button>`
}

function drawMenu(doc: Doc): Html {
  const groups = HEADS.map(head => ({
    head,
    items: editorItems.filter(item => item.head === head && item.when?.(doc) !== false),
  }))
  return html`
    <div class="menu" id="more" popover>
      ${groups.map(
        ({ head, items }) =>
          items.length > 0 &&
          html`<h3 class="group">${head}</h3>${items.map(item => attempt(() => drawItem(item, doc)))}`,
      )}
    </div>`
}

/** What a party owes or gets, beside its name. */
function drawStanding(doc: Doc): Html | false {
  const party = partyOf(CO(), doc)
  if (!party) return doc.partyName ? html`<span class="muted small">Not in your list</span>` : false
  const balance = isSale(doc) ? custBalance : suppBalance
  const limit = isSale(doc) && F('credit') ? num(party.creditLimit) : 0
  const list = isSale(doc) && F('pricelist') && byId(SET().priceLists, party.priceList)
  return html`
    <span class="muted small">
      Balance ${money(balance(CO(), party.id))} ${limit > 0 && html`· limit ${money(limit)}`}
      ${list && html`· price list: ${list.name}`}
    </span>`
}

const setFold = action('setFold', {}, (key: string, id: string) => {
  const isOpen = document.querySelector<HTMLDetailsElement>(`#${CSS.escape(id)}`)?.open
  S.folds = { ...S.folds, [key]: !isOpen }
})

/** Until the user opens or closes it, it is open when it holds something. The browser does the rest itself. */
function drawFold({ key, title, says, hint, draw }: Fold, doc: Doc): Html {
  const held = says(doc)
  const id = `fold-${key}-${doc.id}`
  return html`
    <section class="card w6">
      <details id="${id}" ${(S.folds?.[key] ?? held !== '') && 'open'}>
        <summary ${onClick(setFold, key, id)}>${icon('chevron-down')}<h3>${title}</h3><span class="muted small">${held || hint}</span></summary>
        <div class="in">${draw(doc)}</div>
      </details>
    </section>`
}

const delivery: Fold = {
  key: 'del',
  title: 'Delivery & look',
  says: ({ shipTo = '', shipDate, stamp = '', watermark = '' }) =>
    [shipTo && `Ship to ${shipTo.split('\n')[0]}`, shipDate && fdate(shipDate), stamp, watermark]
      .filter(Boolean)
      .join(' · '),
  draw: () => docForm.draw('look'),
}

const flags: Fold = {
  key: 'pep',
  title: 'Peppol PINT-AE',
  says: ({ ptx = '' }) => PTX_FLAGS.filter((_, at) => ptx[at] === '1').join(' · '),
  hint: 'Normal sale',
  draw: doc => html`
    <p class="muted small">Special transaction types (leave all unticked for a normal sale)</p>
    <div class="form">${drawFlags(doc)}</div>`,
}

const privateNote: Fold = {
  key: 'pv',
  title: 'Private note',
  says: ({ priv = '', hl }) => [priv.split('\n')[0], hl && 'highlighted in lists'].filter(Boolean).join(' · '),
  hint: 'never printed',
  draw: () => docForm.draw('priv'),
}

function drawTotals(doc: Doc): Html {
  const company = CO()
  const word = (key: string) => L(company, key)
  const totals = docTotals(company, doc)
  const amount = (value: number) => moneyIn(company, value, doc.cur)
  if (!hasPrices(doc))
    return html`
      <dl class="totals">
        <dt>${word('totalQty')}</dt><dd>${qfmt(company, totals.qty)}</dd>
        <dt>${word('totalWeight')}</dt><dd>${qfmt(company, totals.wt)} kg</dd>
      </dl>`
  const worth = rate(company, doc)
  return html`
    <dl class="totals">
      <dt>${word('subtotal')}${doc.taxInc && ' (excl. tax)'}</dt><dd>${amount(totals.sub)}</dd>
      ${totals.ldisc !== 0 && html`<dt>Line discounts</dt><dd>− ${amount(totals.ldisc)}</dd>`}
      <dt>${word('discount')} (amount)</dt><dd>${docForm.drawInput('discount')}</dd>
      <dt>${SET().taxLabel || word('taxTotal')}</dt><dd>${amount(totals.tax)}</dd>
      <dt>${word('shipping')}</dt><dd>${docForm.drawInput('shipping')}</dd>
      ${totals.round !== 0 && html`<dt>${word('rounding')}</dt><dd>${amount(totals.round)}</dd>`}
      <dt class="total">${word('total')}</dt><dd class="total">${amount(totals.total)}</dd>
      ${isForeign(doc) && html`<dt>In ${SET().currency}</dt><dd>${money(totals.total * worth)}</dd>`}
    </dl>`
}

function drawEditor(doc: Doc): Html {
  return html`
    <div class="cards">
      <section class="card w7"><header><h3>Document</h3></header><div class="in">${docForm.draw('doc')}</div></section>
      <section class="card w5">
        <header><h3>${isSale(doc) ? 'Customer' : 'Supplier'}</h3>${drawStanding(doc)}</header>
        <div class="in">${docForm.draw('party')}</div>
      </section>
      ${drawFold(delivery, doc)}
      ${F('peppol') && ['TI', 'INV', 'CN', 'DBN'].includes(doc.type) && drawFold(flags, doc)}
    </div>
    <section class="card">
      <header>
        <h3>Line items</h3>
        <span class="muted small">Price by quantity, size (L×W×H or L+W+H) or weight · volume prices apply automatically</span>
        ${drawScanBox()}
      </header>
      ${docLines.draw()}
      <div class="under-lines">
        <div class="row">
          <button class="btn" ${onClick(docLines.add)}>+ Add line</button>
          <button class="btn" ${onClick(pickItems)}>+ Add many items</button>
          <button class="btn" ${onClick(pasteLines)}>Paste from Excel</button>
        </div>
        ${drawTotals(doc)}
      </div>
    </section>
    <div class="cards">
      ${editorCards.map(draw => attempt(() => draw(doc)))}
      <section class="card w6"><header><h3>${L(CO(), 'notes')}</h3>${drawSavedNotes()}</header><div class="in">${docForm.draw('notes')}</div></section>
      <section class="card w6"><header><h3>${L(CO(), 'terms')}</h3></header><div class="in">${docForm.draw('terms')}</div></section>
      ${editorFolds.map(fold => attempt(() => drawFold(fold, doc)))}
      ${drawFold(privateNote, doc)}
    </div>`
}

const isHeaderField = (field: Element) =>
  !openDialogs().length && field.matches('#screen-edit .form :is(input, select)')

/** To the first line that is still empty. */
function goToLines() {
  const rows = document.querySelectorAll('#screen-edit .lines tbody tr')
  const row = rows[S.draft?.lines.findIndex(isBlank) ?? 0] ?? rows[0]
  row?.querySelector<HTMLElement>('[role="combobox"]')?.focus()
}

export function install() {
  KEPT.push('folds')
  VIEW_PARENT.edit = () => moduleOf(S.draft?.type)
  // The draft belongs to the company that was open before.
  companyOpened.push(() => {
    if (S.view === 'edit') S.view = startScreen()
  })
  VIEWS.edit = () => {
    const doc = S.draft
    if (!doc) return { html: html`` }
    const closed = refusal(saving())
    const mayStayDraft = isNew(doc) || doc.status === 'draft'
    return {
      title: `${isNew(doc) ? 'New' : 'Edit'} ${typeName(CO(), doc.type)}`,
      sub: `${doc.number} · ${doc.partyName || `choose a ${isSale(doc) ? 'customer' : 'supplier'}`}`,
      color: T[doc.type]?.c,
      stay: true,
      acts: [
        !closed && { label: 'Save & preview', look: 'pri', title: 'Ctrl+S', on: onClick(saveDoc, true) },
        !closed && { label: 'Save', on: onClick(saveDoc) },
        !closed &&
          mayStayDraft && {
            label: 'Save as draft',
            title: 'Keep it as a draft – not sent, can be finished later',
            on: onClick(saveDraftDoc),
          },
        { label: 'Preview', on: onClick(preview) },
        { label: 'Print', on: onClick(docPrint) },
        { label: 'PDF', on: onClick(docPDF) },
        { label: 'More options ▾', on: html`popovertarget="more"` },
        drawMenu(doc),
        { label: 'Close', look: 'quiet', on: onClick(closeDraft) },
      ],
      html: closed
        ? html`<p class="note">${closed}</p><fieldset disabled>${drawEditor(doc)}</fieldset>`
        : drawEditor(doc),
    }
  }
  SHORTCUTS.push(
    { keys: 'Enter', when: isHeaderField, run: goToLines },
    { keys: 'Ctrl+S', when: () => S.view === 'edit' && !openDialogs().length, run: () => saveDoc(true) },
    { keys: 'Alt+N', run: () => newDoc(defSale(CO())) },
    { keys: 'Alt+P', run: () => newDoc('PB') },
  )
}
