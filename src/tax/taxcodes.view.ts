/*
 * Draws the tax card in the settings and ties the tax rules to the saving of documents. The
 * actions take what the user gave to the functions in `taxcodes`, which check it, store it and
 * write the log; nothing is checked here. The table is drawn from `taxCodes`, so codes of the
 * country and of the company share one list, and only the company's own get a day field and a
 * delete button. The card, the check and the warnings take part only once `install` has run.
 */
import { curDec } from '../core/money/money'
import { TAX_CATS, type TaxCat } from '../core/money/packs'
import { taxName } from '../core/money/region'
import { action, onClick, ROW } from '../core/ui/actions'
import { closeModal, mainButton, openModal } from '../core/ui/dialogs'
import { dayField } from '../core/ui/forms/day'
import { form } from '../core/ui/forms/form'
import { drawButton } from '../core/ui/list/table'
import { CO, SET } from '../core/ui/state'
import { today } from '../core/values/dates'
import { type Html, html, typed } from '../core/values/html'
import { docNews } from '../documents/news'
import { docChecks } from '../documents/storing'
import { onReport } from '../shell/reportlinks.view'
import { lockable, SET_CARDS, settingsForm } from '../shell/settings.view'
import { coState, isIndian, isTerritory } from './gst'
import { stateChoices } from './gst.view'
import {
  addTaxCode,
  checkTaxes,
  codeLive,
  codeRate,
  codeTimes,
  deleteTaxCode,
  endTaxCode,
  type OwnTaxCode,
  type TaxCode,
  taxCodes,
  taxWarnings,
} from './taxcodes'

const EDIT = { edit: 'set' }

const newCode = form<OwnTaxCode>('tc', [
  { key: 'code', label: 'New code', hint: 'e.g. R10' },
  { key: 'name', label: 'Name', hint: 'e.g. Reduced rate tourism' },
  {
    key: 'cat',
    label: 'Category',
    options: () => Object.entries(TAX_CATS).map(([cat, { name }]) => [cat, name] as const),
  },
  { key: 'rate', label: 'Rate %', kind: 'number' },
  { key: 'from', label: 'From', kind: 'date' },
  { key: 'to', label: 'Until', kind: 'date' },
])

const taxCodeAdd = action('taxCodeAdd', EDIT, () => {
  // A Refusal thrown here skips `closeModal`, so the dialog stays open and the code can be
  // corrected.
  addTaxCode(CO(), newCode.read())
  closeModal(true)
})

const taxCodeModal = action('taxCodeModal', EDIT, () => {
  // Empty days are valid input: `codeLive` and `codeTimes` take them as open ends, so a code left
  // like this is valid always.
  newCode.start({ code: '', name: '', cat: 'S', rate: 0, from: '', to: '' })
  openModal('New tax code', () => newCode.draw(), { footer: mainButton('Add tax code', onClick(taxCodeAdd)) })
})

const taxCodeDel = action('taxCodeDel', EDIT, (code: string) => deleteTaxCode(CO(), code))

/**
 * The row fixes the first argument and the day field brings the second. An empty day opens the end
 * again, because `codeLive` then sees no limit.
 */
const taxCodeEnd = action('taxCodeEnd', EDIT, (code: string, day: string) => endTaxCode(CO(), code, day))

const settings = settingsForm('taxes', [
  {
    key: 'gstState',
    label: 'Your state (GST)',
    width: 'wide',
    // Blanks the chosen state in a copy of the settings, so that the first choice names the state
    // from the tax number. With a number that starts with 27 it names the state of 27, even while
    // 29 is chosen.
    options: () => stateChoices(coState({ ...CO(), settings: { ...SET(), gstState: '' } }), 'From GSTIN'),
    when: () => isIndian(CO()),
  },
  {
    key: 'taxRound',
    label: 'Rounding',
    width: 'wide',
    options: () => [
      ['invoice', 'Round tax per invoice (recommended)'],
      ['line', 'Round tax on each line'],
      ['none', 'No rounding (old behaviour)'],
    ],
  },
])

/**
 * Compares objects, not the text of the code. This works because `taxCodes` spreads the stored
 * objects themselves into its list; a copied code would pass for one of the country. The text
 * would not do: a company can add its own R5 and later move to a country that brings an R5 too.
 */
const isOwn = (code: TaxCode) => SET().taxCodes.includes(code as OwnTaxCode)

function drawCode(code: TaxCode): Html {
  const { name, note, cat, to } = code
  const end = dayField(taxCodeEnd, [code.code], html`aria-label="Valid until" title="Valid until"`)
  return html`
    <tr id="taxcode-${code.code}" data-rid="${code.code}" class="${!codeLive(code, today()) && 'muted'}">
      <td><b>${code.code}</b></td>
      <td>${isOwn(code) ? typed(name) : name}${note && html`<div class="muted small">${note}</div>`}</td>
      <td>${TAX_CATS[cat as TaxCat].name}</td>
      <td class="n">${code.rate === 'std' && html`<span class="muted">by date</span> `}${codeRate(CO(), code, today())}%</td>
      <td>${codeTimes(CO(), code) || 'always'}</td>
      <td>${
        isOwn(code)
          ? html`<span class="row">${end(`taxcode-${code.code}-to`, to ?? '')} ${drawButton('Del', 'trash-2', onClick(taxCodeDel, ROW))}</span>`
          : html`<span class="muted">country pack</span>`
      }</td>
    </tr>`
}

function drawCodes(): Html {
  const home = coState(CO())
  const split = isIndian(CO())
  return html`
    <section class="topic" id="taxcodes">
      <div>
        <h2>${taxName(CO())} codes</h2>
        <p class="muted">Each invoice line gets a code from its category and rate. Codes from the country pack follow the rate by date; add your own codes with “from / until” dates. Zero-rated, exempt and out-of-scope lines cannot carry tax.</p>
      </div>
      <div class="row">
        <button class="btn" ${onClick(taxCodeModal)}>Add tax code</button>
        <button class="btn" ${onReport('taxsum')}>Tax summary report</button>
      </div>
      ${settings()}
      <p class="muted">
        ${split && html`Same-state sales get CGST + SGST${isTerritory(home) && ' (UTGST in your union territory)'}, other states IGST.`}
        Tax is rounded to the currency's smallest unit (${curDec(CO())} decimals).
      </p>
      ${lockable(html`
        <div class="tbl"><table class="typed">
          <thead><tr><th>Code</th><th>Name</th><th>Category</th><th class="n">Rate today</th><th>Valid</th><th><span class="said">Actions</span></th></tr></thead>
          <tbody>${taxCodes(CO()).map(drawCode)}</tbody>
        </table></div>`)}
      <p class="muted">Not covered: compound taxes, withholding tax on invoices, cess${split && ', GSTR filing, e-way bill'}.</p>
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'region', draw: drawCodes })
  docChecks.push(checkTaxes)
  docNews.push((company, doc) => {
    // Only the first warning is shown in full. An Indian sale at 12% on 22 Sep 2025 without a
    // place of supply has two, so the old slab is told, followed by "(+1 more)". These never stop
    // the saving, unlike a Refusal from `checkTaxes`.
    const [first, ...others] = taxWarnings(company, doc)
    return first ? { text: others.length ? `${first} (+${others.length} more)` : first, kind: 'bad' } : undefined
  })
}
