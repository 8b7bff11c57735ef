/*
 * Draws the editor screen for the document in S.draft and registers it with the menu, its
 * shortcuts and the opening of companies. On each drawing, VIEWS.edit asks whether saving is
 * refused, works out title and actions, and has drawEditor put the form groups, lines, totals and
 * folds together. Drawing only reads the draft; changes come through the form, the line table and
 * the click handlers. Modules extend the screen through the exported lists addButtons and
 * editorCards and through editorFolds.
 */
import { refusal } from '../../core/access/access'
import { isForeign, money as moneyIn, qfmt } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { postDatedText } from '../../core/trade/cheques'
import { hasPrices, isSale, T, typeName } from '../../core/trade/doctypes'
import { type Doc, docTotals, rate, usualTax } from '../../core/trade/documents'
import { partyBalance } from '../../core/trade/parties'
import { onClick } from '../../core/ui/actions'
import { attempt } from '../../core/ui/attempt'
import { openDialogs } from '../../core/ui/dialogs'
import { CO, companyOpened, F, KEPT, money, S, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { SHORTCUTS } from '../../shell/menu/keys.view'
import { startScreen, VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { moduleOf } from '../access.view'
import { drawDocTools } from '../lists/tools.view'
import { defSale } from '../making'
import { docPDF, docPrint } from '../output/print.view'
import { partyOf } from '../parties'
import { L } from '../settings/labels'
import { addGroup, drawScanBox, pasteLines, pickItems } from './adding.view'
import { closeDraft, goToLines, newDoc, patternOf, previewDraft, saveDoc, saveDraftDoc, saving } from './draft.view'
import { docForm, drawSavedNotes, isNew } from './fields.view'
import { delivery, drawFold, editorFolds, flags, privateNote } from './folds.view'
import { docLines } from './lines.view'
import { drawNoteBar } from './notebar.view'
import { drawOptions } from './options.view'

/** Ways to add lines: buttons below them. */
export const addButtons: { key: string; label: string; on: () => Html; when?: () => boolean }[] = [
  { key: 'line', label: '+ Add line', on: () => onClick(docLines.add) },
  {
    key: 'heading',
    label: '+ Heading',
    // The argument is the text of the new line. Its first sign matters: # starts a heading and = a
    // subtotal.
    on: () => onClick(addGroup, '# Section heading'),
    // Asked at each drawing, so a button comes and goes with its feature. An entry without this
    // test is shown regardless.
    when: () => F('sections'),
  },
  { key: 'subtotal', label: '+ Subtotal', on: () => onClick(addGroup, '= Subtotal'), when: () => F('sections') },
  { key: 'items', label: '+ Add many items', on: () => onClick(pickItems) },
  { key: 'paste', label: 'Paste from Excel', on: () => onClick(pasteLines) },
]

/** Cards that modules add to the editor, below its lines. */
export const editorCards: ((doc: Doc) => Html | false)[] = []

/** What a party owes or gets, beside its name. */
function drawStanding(doc: Doc): Html | false {
  const party = partyOf(CO(), doc)
  // A typed name that matches no party gets a hint, and an empty one shows nothing. Balance,
  // cheques and limit need a party from the list.
  if (!party) return doc.partyName ? html`<span class="muted small">Not in your list</span>` : false
  // The same party functions serve both sides: 'c' for sales documents and 's' for the others.
  const side = isSale(doc) ? 'c' : 's'
  const cheques = postDatedText(CO(), side, party.id)
  // A limit of 0 means that none is shown. Purchases and companies without the credit feature end
  // up there too.
  const limit = isSale(doc) && F('credit') ? num(party.creditLimit) : 0
  const list = isSale(doc) && F('pricelist') && byId(SET().priceLists, party.priceList)
  return html`
    <span class="muted small">
      Balance ${money(partyBalance(CO(), side, party.id))} ${cheques && `· ${cheques}`} ${limit > 0 && html`· limit ${money(limit)}`}
      ${list && html`· price list: ${typed(list.name)}`}
    </span>`
}

function drawTotals(doc: Doc): Html {
  const company = CO()
  const word = (key: string) => L(company, key)
  const totals = docTotals(company, doc)
  // Amounts are written in the document's currency. The plain money function is left for the last
  // row, which is in the company's own.
  const amount = (value: number) => moneyIn(company, value, doc.cur)
  // Documents without prices, whatever their type, end here with quantity and weight, so the rows
  // below can rely on prices.
  if (!hasPrices(doc))
    return html`
      <dl class="totals">
        <dt>${word('totalQty')}</dt><dd>${qfmt(company, totals.qty)}</dd>
        <dt>${word('totalWeight')}</dt><dd>${qfmt(company, totals.wt)} kg</dd>
      </dl>`
  const worth = rate(company, doc)
  // Discount and shipping are input fields of docForm placed among the totals, so they don't
  // belong to the groups drawn elsewhere. Rows for line discounts and rounding appear only when
  // they are not 0. The last row needs a foreign currency and a rate above 0: a total of 100 at a
  // rate of 3.6725 shows as 367.25.
  return html`
    <dl class="totals">
      <dt>${word('subtotal')}${doc.taxInc && ' (excl. tax)'}</dt><dd>${amount(totals.sub)}</dd>
      ${totals.ldisc !== 0 && html`<dt>Line discounts</dt><dd>− ${amount(totals.ldisc)}</dd>`}
      <dt>${word('discount')} (amount)</dt><dd>${docForm.drawInput('discount')}</dd>
      <dt>${SET().taxLabel || word('taxTotal')}</dt><dd>${amount(usualTax(totals))}</dd>
      ${totals.extra.map(extra => html`<dt>${extra.name}</dt><dd>${amount(extra.amount)}</dd>`)}
      <dt>${word('shipping')}</dt><dd>${docForm.drawInput('shipping')}</dd>
      ${totals.round !== 0 && html`<dt>${word('rounding')}</dt><dd>${amount(totals.round)}</dd>`}
      <dt class="total">${word('total')}</dt><dd class="total">${amount(totals.total)}</dd>
      ${isForeign(company, doc.cur) && num(doc.rate) > 0 && html`<dt>In ${SET().currency}</dt><dd>${money(totals.total * worth)}</dd>`}
    </dl>`
}

/**
 * Puts the page together from top to bottom: document and party, lines with their totals, then
 * cards, notes, terms and folds. What comes from the lists editorCards and editorFolds is drawn
 * through attempt, one entry at a time, while the editor's own parts are drawn directly.
 */
function drawEditor(doc: Doc): Html {
  return html`
    <div class="cards">
      <section class="card w7"><header><h2>Document</h2></header><div class="in">${docForm.draw('doc')}</div></section>
      <section class="card w5">
        <header><h2>${isSale(doc) ? 'Customer' : 'Supplier'}</h2>${drawStanding(doc)}</header>
        <div class="in">${docForm.draw('party')}</div>
      </section>
      ${drawFold(delivery, doc)}
      ${F('peppol') && ['TI', 'INV', 'CN', 'DBN'].includes(doc.type) && drawFold(flags, doc)}
    </div>
    <section class="card">
      <header>
        <h2>Line items</h2>
        <span class="muted small">Price by quantity, size (L×W×H or L+W+H) or weight · volume prices apply automatically</span>
        ${drawScanBox()}
      </header>
      ${docLines.draw()}
      <div class="under-lines">
        <div class="row">
          ${addButtons.map(({ label, on, when }) => when?.() !== false && html`<button class="btn" ${on()}>${label}</button>`)}
        </div>
        ${drawTotals(doc)}
      </div>
    </section>
    <div class="cards">
      ${editorCards.map(draw => attempt(() => draw(doc)))}
      <section class="card w6">
        <header><h2>${L(CO(), 'notes')}</h2>${drawNoteBar(docForm.idOf('notes'))}${drawSavedNotes()}</header>
        <div class="in">${docForm.draw('notes')}</div>
      </section>
      <section class="card w6">
        <header><h2>${L(CO(), 'terms')}</h2></header>
        <div class="in">${docForm.draw('terms')}</div>
      </section>
      ${editorFolds.map(fold => attempt(() => drawFold(fold, doc)))}
      ${drawFold(privateNote, doc)}
    </div>`
}

/**
 * Says whether Enter should jump to the lines. Text areas are left out, so Enter still starts a
 * new line in them, and an open dialog keeps the key for itself.
 */
const isHeaderField = (field: Element) =>
  !openDialogs().length && field.matches('#screen-edit .form :is(input, select)')

export function install() {
  KEPT.push('folds')
  // A draft for which patternOf finds something leads back to the place named there, and others to
  // the module of their type. Without a draft, moduleOf is asked with undefined.
  VIEW_PARENT.edit = () => (S.draft && patternOf(S.draft)?.back) ?? moduleOf(S.draft?.type)
  // The draft belongs to the company that was open before.
  companyOpened.push(() => {
    // Only the editor is left for the start screen; someone on another screen stays where he is.
    if (S.view === 'edit') S.view = startScreen()
  })
  VIEWS.edit = () => {
    const doc = S.draft
    // The screen can be asked for with no draft open, and then it is empty. All that follows
    // relies on a document.
    if (!doc) return { html: html`` }
    // Holds the reason why saving is refused, if there is one. It then shows above the form, a
    // disabled fieldset locks the fields, and the save actions are missing, while preview and
    // close remain.
    const closed = refusal(saving())
    // When this finds something, it supplies title and notice, and the actions for a real document
    // (save and preview, draft, print, PDF, options) are left out.
    const pattern = patternOf(doc)
    // Only a new document or one that is still a draft may be saved as a draft, so one already
    // sent can't be turned back this way.
    const mayStayDraft = !pattern && (isNew(doc) || doc.status === 'draft')
    const drawn = html`${pattern && html`<p class="note">${pattern.notice}</p>`}${drawEditor(doc)}`
    // Ctrl+S belongs to one action at a time: to Save & preview for ordinary documents, and to
    // Save when there is a pattern. Entries whose condition fails are left in the list as false or
    // undefined.
    return {
      title: pattern?.title ?? `${isNew(doc) ? 'New' : 'Edit'} ${typeName(CO(), doc.type)}`,
      sub: html`${typed(doc.number)} · ${doc.partyName ? typed(doc.partyName) : `choose a ${isSale(doc) ? 'customer' : 'supplier'}`}`,
      color: T[doc.type]?.c,
      stay: true,
      tools: pattern ? undefined : drawDocTools(),
      acts: [
        !closed && !pattern && { label: 'Save & preview', look: 'pri', keys: 'Ctrl+S', on: onClick(saveDoc, true) },
        !closed && { label: 'Save', ...(pattern && { look: 'pri', keys: 'Ctrl+S' }), on: onClick(saveDoc) },
        !closed &&
          mayStayDraft && {
            label: 'Save as draft',
            title: 'Keep it as a draft – not sent, can be finished later',
            on: onClick(saveDraftDoc),
          },
        { label: 'Preview', on: onClick(previewDraft) },
        !pattern && { label: 'Print', keys: 'Ctrl+P', on: onClick(docPrint) },
        !pattern && { label: 'PDF', on: onClick(docPDF) },
        !pattern && { label: 'More options ▾', on: html`popovertarget="more"` },
        !pattern && drawOptions(doc),
        { label: 'Close', look: 'quiet', on: onClick(closeDraft) },
      ],
      html: closed ? html`<p class="note">${closed}</p><fieldset disabled>${drawn}</fieldset>` : drawn,
    }
  }
  // The type of a new sale is looked up when the key is pressed, so it follows the company that is
  // open then, not the one open at installation.
  SHORTCUTS.push(
    { keys: 'Enter', when: isHeaderField, run: goToLines },
    { keys: 'Alt+N', says: 'new invoice', run: () => newDoc(defSale(CO())) },
    { keys: 'Alt+P', says: 'new purchase bill', run: () => newDoc('PB') },
  )
}
