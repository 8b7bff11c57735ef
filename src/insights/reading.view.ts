/*
 * Lets a user choose a supplier's file, shows what was read from it, and opens that as a draft
 * expense or bill. The reading waits in `S.rd`, while the user's corrections live in the `review`
 * form; `readDocDraft` joins the two and clears `S.rd` once the draft is open. The access part
 * keeps the service's key and model in the connection store, apart from the company's data.
 * `install` hooks the window, the settings card and the key's move into the rest of the program.
 */
import { CONN, connection, connSet, hasKey } from '../cloud/connections.view'
import { demand, Refusal, refusal } from '../core/access/access'
import { taxNoName } from '../core/money/region'
import { storeLoaded } from '../core/saving/loading'
import { chooseMeta, ST } from '../core/store'
import { action, FILES, onClick, onFiles } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { type Field, form, storedForm } from '../core/ui/forms/form'
import { askToCheck, toCheck } from '../core/ui/forms/input'
import { typedNames } from '../core/ui/forms/options'
import { perform } from '../core/ui/page'
import { CO, F, S, SET } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { num } from '../core/values/values'
import { documentReaders } from '../privacy/processing'
import { lockable, SET_CARDS } from '../shell/settings.view'
import { bandActs } from '../shell/window.view'
import { openBill, openReceipt } from './drafts.view'
import { type DocumentReading, readDocument } from './reading'
import { MODEL, type ReadingService } from './service'

/**
 * Adds `ai` to the store's type, so that `connection('ai')` and `connSet('ai', …)` are checked
 * against ReadingService.
 */
declare module '../cloud/connections.view' {
  interface ConnectionStore {
    ai: ReadingService
  }
}

declare module '../core/ui/state' {
  interface ScreenState {
    /** The supplier's document that was read last. */
    rd?: DocumentReading
    /** Its user was told that it seems to be there already. */
    rdWarned?: boolean
  }
}

/** What is made of a document, as the user sees it before. */
interface Review extends Pick<DocumentReading, 'supplierId' | 'supplier' | 'trn' | 'number' | 'date' | 'due' | 'cur'> {
  kind: 'exp' | 'bill'
  net: number
  tax: number
  total: number
  category: string
}

/**
 * Either right is enough to open the window. Which kind of draft may be made is checked separately
 * with `mayMake`.
 */
const READING = () => ({ edit: ['exp', 'purch'] })
const mayMake = (kind: Review['kind']) => !refusal({ edit: kind === 'exp' ? 'exp' : 'purch' })

const KINDS = [
  ['exp', 'Expense'],
  ['bill', 'Supplier bill (purchase)'],
] as const

const isExpense = ({ kind }: Review) => kind === 'exp'

const fields: Field<Review>[] = [
  {
    key: 'kind',
    label: 'Save as',
    // A credit note can only become a bill. For a user without the right to purchases that leaves
    // nothing to choose.
    options: () => KINDS.filter(([kind]) => mayMake(kind) && !(S.rd?.credit && kind === 'exp')),
  },
  { key: 'supplierId', label: 'Supplier', of: ['suppliers'], hint: 'New / other' },
  {
    key: 'supplier',
    label: 'Supplier name',
    // A supplier chosen from the list brings its own name, so the typed one is asked for only
    // under "New / other".
    when: ({ supplierId }) => !supplierId,
  },
  { key: 'trn', label: () => `Supplier ${taxNoName(CO())}` },
  { key: 'number', label: 'Supplier invoice no.' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'due', label: 'Due date', kind: 'date' },
  { key: 'cur', label: 'Currency' },
  { key: 'net', label: 'Amount before tax', kind: 'number' },
  { key: 'tax', label: 'Tax', kind: 'number' },
  { key: 'total', label: 'Total', kind: 'number' },
  {
    key: 'category',
    label: 'Expense category',
    options: () => typedNames(SET().expCats),
    when: isExpense,
    beside: () => (S.rd?.cat.why ? html`<span class="muted small">Suggested: ${S.rd.cat.why}</span>` : html``),
  },
]
const review = form<Review>('rd', fields)

const SOURCES = { xml: 'e-invoice (exact)', text: 'PDF text', ai: 'AI reading – check every figure' }

/**
 * For doubts in the parts drawn here by hand; the form marks its own fields through `askToCheck`.
 */
const CHECK = html`<span class="warn small">check this</span>`

/**
 * Charges are listed after the lines in the same table. Prices are cut to four decimals for
 * display only: 33.333333 shows as 33.3333, and 50 stays 50.
 */
const drawLines = ({ lines, charges }: DocumentReading) => html`
  <h3>Lines</h3>
  <div class="tbl"><table>
    <thead><tr><th>Description</th><th class="n">Qty</th><th class="n">Price</th><th class="n">Tax %</th></tr></thead>
    <tbody>${[...lines, ...charges].map(
      ({ desc, qty, price, tax, unsure }) =>
        html`<tr><td dir="auto">${typed(desc)}</td><td class="n">${unsure && CHECK} ${qty}</td><td class="n">${Number(price.toFixed(4))}</td><td class="n">${tax}</td></tr>`,
    )}</tbody>
  </table></div>`

const drawReading = (reading: DocumentReading) => html`
  ${reading.dups.length > 0 && html`<div class="note warn"><b>Possible duplicate:</b><ul>${reading.dups.map(dup => html`<li>${dup}</li>`)}</ul></div>`}
  <p class="muted">Read from <b>${typed(reading.file.name)}</b> · <span>${SOURCES[reading.src]}</span></p>
  ${review.draw()}
  ${reading.lines.length > 0 && drawLines(reading)}
  ${!reading.lines.length && reading.unsure.includes('lines') && html`<p>Its lines couldn’t be read for certain: all of it becomes one line. ${CHECK}</p>`}`

const readDocGo = action('readDocGo', READING, async ([file]: File[]) => {
  if (!file) return
  const company = CO()
  const reading = await readDocument(company, file, await connection('ai'))
  // Reading can take a while. If the user has switched companies meanwhile, the result is dropped,
  // because its supplier and duplicates belong to the other company.
  if (company !== CO()) return
  const { supplierId, supplier, trn, number, due, net, tax, total, round, lines, credit } = reading
  // An expense is made of a document with one line or none; several lines or a credit note call
  // for a bill.
  const wanted = credit || lines.length > 1 ? 'bill' : 'exp'
  // Set before the form starts, since the form's choices and hint look at `S.rd`. A new document
  // also has to be warned about anew.
  S.rd = reading
  S.rdWarned = false
  // If the wanted kind isn't allowed, the other is taken, except that a credit note stays a bill
  // and is refused later. The form's total includes the rounding, which the reading keeps apart.
  const draft = review.start({
    ...{ supplierId, supplier, trn, number, due, net, tax },
    kind: mayMake(wanted) ? wanted : wanted === 'bill' && !credit ? 'exp' : 'bill',
    date: reading.date || today(),
    cur: reading.cur || SET().currency,
    total: total + round,
    category: reading.cat.cat || (SET().expCats[0] ?? ''),
  })
  // When the total is in doubt, any of the three sums may be the wrong one, so all three are
  // marked.
  askToCheck(draft, ...reading.unsure, ...(reading.unsure.includes('total') ? ['net', 'tax'] : []))
})

const readDocDraft = action('readDocDraft', READING, async () => {
  const reading = S.rd
  if (!reading) return
  const { kind, category, ...given } = review.read()
  // The form can hold a kind this user may not make, such as a credit note without the right to
  // purchases, so the right is checked again here.
  if (!mayMake(kind)) throw new Refusal(refusal({ edit: kind === 'exp' ? 'exp' : 'purch' }) || '')
  const [net, tax, total] = [num(given.net), num(given.tax), num(given.total)]
  if (total <= 0 && net <= 0) throw new Refusal('Enter the amount', { field: 'total' })
  // An empty total is filled from net and tax. A difference of up to 1 counts as rounding: 100 + 5
  // against 105.50 gives 0.50, while 107 is refused. Without a net there is nothing to compare,
  // and the total stands alone.
  const whole = total || net + tax
  const round = whole - net - tax
  if (net && Math.abs(round) > 1) throw new Refusal('Net and tax don’t come to the total – check', { field: 'total' })
  // The flag is set before the refusal is thrown, so the next press gets through. This comes after
  // the checks of the amounts, so a wrong sum doesn't use up the warning.
  if (reading.dups.length && !S.rdWarned) {
    S.rdWarned = true
    throw new Refusal('This looks like a duplicate – press again to continue anyway')
  }
  const cur = given.cur.trim().toUpperCase()
  // The lines were matched to the sums that were read. Once net or tax is changed they no longer
  // fit, and the draft goes by the sums alone.
  const isSame = net === reading.net && tax === reading.tax
  // Later entries win: what the user typed replaces what was read, and the parsed numbers replace
  // the typed text. The total is stored without rounding, so 100, 5 and 105.50 become total 105
  // and round 0.50.
  const said = {
    ...reading,
    ...given,
    ...{ cur, net, tax, round: net ? round : 0, total: net ? net + tax : whole },
    lines: isSame ? reading.lines : [],
    // What he changed is as he wants it.
    unsure: reading.unsure.filter(doubt => doubt === 'lines' || toCheck(review.draft()).has(doubt)),
  }
  // If no bill was opened, the reading is kept, so the user can press again without reading the
  // file a second time.
  if (kind === 'exp') await openReceipt(said, category)
  else if (!(await openBill(said))) return
  S.rd = undefined
  toast('Draft ready – check it and press Save', 'ok')
})

const drawWindow = (): Html => html`
  <p>Choose an e-invoice (XML), a PDF or a photo. Quarlo fills in a draft – you check it and press Save. Nothing is saved on its own.</p>
  <div class="row">
    <label class="btn">Choose file
      <input type="file" class="said" id="rd-file" accept=".xml,.pdf,image/*" ${onFiles(readDocGo, FILES)}>
    </label>
  </div>
  ${S.rd && drawReading(S.rd)}
  <p class="muted small">XML e-invoices are read exactly. PDFs made by software are read on this device. Photos and scanned PDFs are read by Claude (Anthropic) using your own API key – ${hasKey('ai') ? 'set' : 'not set (Settings → Data)'}; the file is sent to Anthropic for that.</p>`

export const readDocModal = action('readDocModal', READING, () => {
  // Without this the window would open with the document read before.
  S.rd = undefined
  openModal('Read a supplier invoice or receipt', drawWindow, {
    wide: true,
    // A function, so the button changes from "Close" to "Open as draft" as soon as there is a
    // reading.
    footer: () =>
      S.rd
        ? mainButton('Open as draft', onClick(readDocDraft))()
        : html`<button class="btn out" ${onClick(closeModal)}>Close</button>`,
  })
})

async function keepAccess(changes: Partial<ReadingService>) {
  const before = await connection('ai')
  // An empty key means "leave it", so changing only the model doesn't lose the key. An empty model
  // falls back to the default.
  const isKept = await connSet('ai', {
    key: changes.key?.trim() || before.key || '',
    model: (changes.model ?? before.model)?.trim() || MODEL,
  })
  if (!isKept) toast('This computer can’t protect the key: type it again after each start', 'bad')
}

/** Older versions had the key among the data. */
function moveKey() {
  const { aiKey } = ST.meta
  if (!aiKey) return
  perform(async () => {
    // A key already kept on this computer wins over the old one. The old copy is removed only
    // afterwards, so it is still there if keeping it throws.
    if (!hasKey('ai')) await keepAccess({ key: aiKey })
    chooseMeta({ aiKey: undefined })
  })
}

const access = storedForm<ReadingService>(
  'aiAccess',
  [
    {
      key: 'key',
      label: 'Claude API key',
      kind: 'password',
      width: 'wide',
      // The form starts with an empty key field and never shows the stored key; this note is the
      // sign that there is one.
      beside: () => (hasKey('ai') ? html`<span class="muted small">kept – type to replace it</span>` : html``),
    },
    { key: 'model', label: 'Model' },
  ],
  () => ({ key: '', model: CONN().ai?.model || MODEL }),
  async changes => {
    // Checked before anything is written, so a user who may only view settings can't replace the
    // key.
    demand({ edit: 'set' })
    await keepAccess(changes)
    toast('Saved on this device', 'ok')
  },
)

const aiForget = action('aiForget', { edit: 'set' }, async () => {
  // Goes straight to `connSet`, because `keepAccess` takes an empty key as "keep the old one". The
  // model stays as it was chosen.
  await connSet('ai', { key: '', model: CONN().ai?.model || MODEL })
  toast('Key removed', 'ok')
})

const drawAccess = () =>
  F('docread') &&
  html`
    <section class="topic">
      <h2>Read documents with AI (optional)</h2>
      <p class="muted">For photos and scanned PDFs. XML e-invoices and PDFs made by software are read without it. With a key, the chosen file is sent to Anthropic to be read; nothing else is sent. The key is kept on this device only.</p>
      ${lockable(access())}
      ${hasKey('ai') && html`<div class="row"><button class="btn" ${onClick(aiForget)}>Remove key</button></div>`}
    </section>`

/**
 * The entries are functions, so the feature switch and the key are looked at when they are called,
 * not once at the start. `moveKey` runs whenever the store has been loaded.
 */
export function install() {
  bandActs.push(
    { view: 'exp', act: () => F('docread') && { label: 'Read invoice / receipt', on: onClick(readDocModal) } },
    { view: 'purch', act: () => F('docread') && { label: 'Read supplier invoice', on: onClick(readDocModal) } },
  )
  SET_CARDS.push({ tab: 'data', draw: drawAccess })
  storeLoaded.push(moveKey)
  documentReaders.push(() => hasKey('ai'))
}
