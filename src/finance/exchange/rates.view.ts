/*
 * Draws the exchange rate card of the settings and takes in what is entered there. A rate comes in
 * singly through a standing form or in bulk through a chosen file, and both ways end with the
 * company's stored rates. The card reads those rates again whenever it is drawn, first as a line
 * of what holds today, then as a table in which an older line for the same currency and day is
 * muted. Nothing but the draft of the form is kept here. The card shows up once install has added
 * it to the settings.
 */
import { givesRates } from '../../books/group/group'
import type { Company } from '../../core/company'
import { shortFor } from '../../core/language/language'
import { CURRENCIES, isForeign } from '../../core/money/money'
import { type ExchangeRate, fxAdd, fxRateOn, fxRates, type NewRate } from '../../core/money/rates'
import { derived } from '../../core/records/derived'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import type { Field } from '../../core/ui/forms/form'
import { standingForm } from '../../core/ui/forms/standing'
import { CO, F, fdate, SET } from '../../core/ui/state'
import { today, ymd } from '../../core/values/dates'
import { type Html, html, typed } from '../../core/values/html'
import { inOrder } from '../../core/values/values'
import { onReport } from '../../shell/reportlinks.view'
import { lockable, SET_CARDS } from '../../shell/settings.view'
import { importRates } from './ratefile'
import { fxRevalModal } from './revaluation.view'

const fields: Field<NewRate>[] = [
  {
    key: 'cur',
    label: 'Currency',
    hint: 'USD',
    // A function, so that the currencies are judged against the company that is open when the list
    // is needed. Each is offered as its code with the first entry of c, or an empty text where
    // there is none.
    suggested: () =>
      CURRENCIES.filter(({ code }) => isForeign(CO(), code)).map(({ code, c }) => [code, c[0] ?? ''] as const),
  },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'rate', label: () => shortFor('Rate', 'Exchange rate'), kind: 'number' },
  { key: 'src', label: 'Source', hint: 'e.g. Central Bank, bank statement' },
  { key: 'note', label: 'Note (reason for a correction)' },
]
/**
 * Made anew on each call, so that the date is the current day; a constant would keep the day on
 * which the program was loaded.
 */
const blank = (): NewRate => ({ cur: '', date: today(), rate: '', src: '', note: '' })
const newRate = standingForm('fx', fields, blank)

const fxAddUI = action('fxAddUI', { edit: 'set' }, () => {
  // Date and source are taken out before the form starts again, because start replaces the draft
  // they belong to. After USD of one day from a central bank, the form shows that day and source
  // again, with currency, rate and note empty.
  const { date, src } = newRate.read()
  // When this throws, nothing below runs: the entry stays in the form and no success is told.
  fxAdd(CO(), newRate.draft())
  // The next one is most likely another currency of the same day.
  newRate.start({ ...blank(), date, src })
  enter(document.getElementById(newRate.idOf('cur')))
  toast('Rate saved', 'ok')
})

const fxImport = action('fxImport', { right: 'import', edit: 'set' }, async ([file]: File[]) => {
  // Without a chosen file there is nothing to import, and nothing is said.
  if (!file) return
  // Held before the wait, so that the rates go to the company that was open when the file was
  // chosen.
  const company = CO()
  const { added, skipped } = await importRates(company, file)
  // Skipped lines don't undo the others: with 12 added and 2 skipped the message is "12 rate(s)
  // imported, 2 line(s) skipped", shown as bad.
  const rest = skipped ? `, ${skipped} line(s) skipped` : ''
  toast(`${added} rate(s) imported${rest}`, skipped ? 'bad' : 'ok')
})

/** The currencies of all documents. */
const traded = derived(({ docs }: Company) => [...new Set(docs.map(({ cur }) => cur))])

function drawToday(): Html[] {
  // Documents count as well as rates, so that a currency in use without any rate shows up as "no
  // rate" instead of being left out.
  const used = new Set([...traded(CO()), ...fxRates(CO()).map(({ cur }) => cur)])
  return [...used]
    .filter(cur => isForeign(CO(), cur))
    .sort()
    .map((cur, at) => {
      const found = fxRateOn(CO(), cur)
      const value = found ? html`<b>${found.rate}</b> (${fdate(found.date)})` : html`<b class="bad">no rate</b>`
      // The position is counted after filtering and sorting, so the dot stands between the
      // currencies and not before the first.
      return html`${at > 0 && ' · '}${cur} today: ${value}`
    })
}

/** More than anybody looks through. */
const MOST = 300

/** The newest first, and of one day the one that counts. */
const newest = () =>
  fxRates(CO())
    .map((entry, at) => ({ entry, at }))
    .sort((a, b) => inOrder(b.entry.date, a.entry.date) || inOrder(b.entry.at, a.entry.at) || b.at - a.at)
    .slice(0, MOST)
    .map(({ entry }) => entry)

function drawRate(entry: ExchangeRate, isCorrected: boolean): Html {
  const { id, date, cur, rate, src, by, at, note } = entry
  // Name and time may each be missing, and the dot between them is drawn only when both are there.
  // A rate without a source is shown as manual.
  return html`
    <tr id="fx-${id}" class="${isCorrected && 'muted'}">
      <td>${fdate(date)}</td><td>${cur}</td><td class="n">${rate}</td><td dir="auto">${src ? typed(src) : 'manual'}</td>
      <td>${by && typed(by)}${by && at && ' · '}${at && fdate(ymd(Date.parse(at)))}</td>
      <td dir="auto">${isCorrected && 'corrected later'}${isCorrected && note && ' · '}${typed(note)}</td>
    </tr>`
}

function drawTable(): Html {
  const rates = newest()
  if (!rates.length) return html`<p class="muted">No rates yet.</p>`
  const seen = new Set<string>()
  // Works by its side effect: the size on the left is taken before the key is added. For two USD
  // rates of one day the first compares 0 with 1 and counts, the second 1 with 1 and is corrected.
  // It therefore has to run once per row, with the newest first, as the table below does.
  const isCorrected = ({ cur, date }: ExchangeRate) => seen.size === seen.add(`${cur} ${date}`).size
  return html`
    <div class="tbl">
      <table>
        <thead>
          <tr><th>Date</th><th>Currency</th><th class="n">${shortFor('Rate', 'Exchange rate')}</th><th>Source</th><th>Entered by</th><th>Note</th></tr>
        </thead>
        <tbody>${rates.map(entry => drawRate(entry, isCorrected(entry)))}</tbody>
      </table>
    </div>`
}

function fxCard(): Html | false {
  // Either reason shows the card, but the button for the revaluation further down needs multicur
  // itself.
  if (!F('multicur') && !givesRates(CO())) return false
  const toGains = onReport('fxgl')
  return html`
    <section class="topic">
      <div>
        <h2>Exchange rates</h2>
        <p class="muted">1 foreign unit = ? ${SET().currency}</p>
      </div>
      <p class="muted">Every rate is kept with its date and source. A correction adds a new line – old documents keep the rate they used. Import a CSV with columns date, currency, rate, source (e.g. from your central bank).</p>
      ${lockable(newRate.draw())}
      <div class="row">
        <button class="btn" ${onClick(fxAddUI)}>Save rate</button>
        <label class="btn">Import CSV
          <input type="file" class="said" id="fx-file" accept=".csv,.txt" ${onFiles(fxImport, FILES)}>
        </label>
        ${F('multicur') && html`<button class="btn" ${onClick(fxRevalModal)}>FX revaluation…</button>`}
        ${toGains && html`<button class="btn" ${toGains}>Exchange gains &amp; losses</button>`}
      </div>
      <div class="stack">
        <p>${drawToday()}</p>
        ${drawTable()}
        <p class="muted small">Covered: invoices, bills and their payments in any currency (realised gain / loss), month-end revaluation (unrealised, auto-reversed). Not covered yet: bank accounts held in a foreign currency.</p>
      </div>
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'region', draw: fxCard })
}
