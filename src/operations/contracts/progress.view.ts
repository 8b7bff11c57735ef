/*
 * Lists the contracts billed in stages, with a dialog to edit them and another to certify work.
 * While somebody enters percentages, the claim dialog works out the sums with the same `pbCalc`
 * that the claim itself uses, so the preview and the invoice follow one calculation. Saving,
 * claiming and releasing are left to `./progress`, which also refuses what a contract doesn't
 * allow.
 */
import { writing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { rateOn, taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { action, onClick } from '../../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form, tableOf } from '../../core/ui/forms/form'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { CO, money } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { offeredRates } from '../../tax/rates.view'
import { contractActions, PROJECT, projectColumn } from './contract.view'
import {
  type Certificate,
  type ContractLine,
  newContract,
  newLine,
  type ProgressContract,
  pbCalc,
  pbClaim,
  pbDone,
  pbHeld,
  pbPct,
  pbRelease,
  pbSave,
} from './progress'

const dialog = recordDialog('progBills', {
  key: 'pb',
  wide: true,
  blank: newContract,
  // A blank contract has an id too, so only a look among the stored ones tells whether it is new.
  title: ({ id }) => (byId(CO().progBills, id) ? 'Edit contract' : 'New contract (progress billing)'),
  store(company, draft, changes) {
    // Stored fields go over the draft, then the changes over both. `pbSave` takes claims and
    // releases from the stored contract anyway, so a claim made while the dialog was open isn't
    // lost.
    pbSave(company, { ...draft, ...byId(company.progBills, draft.id), ...changes })
    return undefined
  },
  fields: [
    { key: 'title', label: 'Contract name', width: 'wide' },
    { key: 'customerId', label: 'Customer', of: ['customers'], width: 'wide' },
    { key: 'retPct', label: 'Retention %', kind: 'number' },
    { key: 'tax', label: () => `${taxName(CO())} %`, kind: 'number', suggested: offeredRates },
    { key: 'varPct', label: 'Allowed variation %', kind: 'number' },
    PROJECT,
    {
      key: 'lines',
      label: 'Bill of quantities',
      table: tableOf<ContractLine, ProgressContract>(() => ({
        blank: newLine,
        add: '+ Line',
        fields: [
          { key: 'desc', label: 'Work item', hint: 'Work item (e.g. Foundations)' },
          { key: 'value', label: 'Value', kind: 'money', letters: 14 },
        ],
      })),
    },
  ],
  draw: form => html`
    ${form.draw()}
    ${form.draft().claims.length > 0 && html`<p class="note">Claims exist: you can add lines or raise values (variations), not remove certified work.</p>`}`,
})

const contract = (id: string) => stored(CO(), 'progBills', id)

/** A line of the contract while somebody certifies it. */
interface Measured extends ContractLine {
  /**
   * Percent certified by the last claim that counts, shown for comparison only.
   */
  before: number
  now: Figure
}
/**
 * Carries the id of the contract, which is how the action behind “Make invoice” knows what to
 * claim without an argument.
 */
interface Measuring {
  id: string
  date: string
  note: string
  lines: Measured[]
}

/**
 * `bdi` keeps the number and its sign together where the text around them runs from right to left.
 */
const percent = (share: number) => html`<bdi>${share}%</bdi>`

/**
 * The first three columns draw fixed text; only `now`, the date and the note are filled in.
 */
const claimForm = form<Measuring>('pbClaim', [
  {
    key: 'lines',
    label: 'Work done',
    table: tableOf<Measured, Measuring>(() => ({
      fields: [
        { key: 'desc', label: 'Work item', draw: ({ desc }) => html`<bdi>${typed(desc)}</bdi>` },
        { key: 'value', label: 'Value', kind: 'money', letters: 14, draw: ({ value }) => html`${money(value)}` },
        { key: 'before', label: '% before', kind: 'number', letters: 9, draw: ({ before }) => percent(before) },
        { key: 'now', label: '% complete now', kind: 'number', letters: 14 },
      ],
    })),
  },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'note', label: 'Note (certificate no.)', width: 'wide' },
])

/**
 * Hands over just the percentages by line id. Values come from the stored contract, not from the
 * copies in the form.
 */
const certificate = ({ lines, date, note }: Measuring): Certificate => ({
  ...{ date, note },
  pct: Object.fromEntries(lines.map(({ id, now }) => [id, now])),
})

/** What the claim will come to. */
function drawSums() {
  const draft = claimForm.draft()
  const found = contract(draft.id)
  // Nothing is stored here, so it can run at each drawing, also for percentages that the claim
  // would refuse.
  const { cum, before, gross, ret } = pbCalc(CO(), found, certificate(draft).pct)
  // The rate depends on the date of the claim. Retention is taken from the amount before tax:
  // 40,000 at 5% tax and 5% retention gives 42,000 - 2,000 = 40,000 due now.
  const tax = num(rateOn(CO(), found.tax, draft.date)) / 100
  return html`
    <p>
      Done to date <b>${money(cum)}</b> · previous claims ${money(before)} · <b>this claim ${money(gross)}</b> ·
      retention ${num(found.retPct)}% ${money(ret)} · due now ${money(gross * (1 + tax) - ret)} (with ${taxName(CO())})
    </p>`
}

const claim = action('pbClaim', writing('progBills'), () => {
  const draft = claimForm.read()
  // A refusal throws here, before the dialog is closed, so what was entered stays for another try.
  const { gross, ret } = pbClaim(CO(), draft.id, certificate(draft))
  closeModal(true)
  toast(`Invoice made for ${money(gross)} (retention ${money(ret)})`, 'ok')
})

const claimModal = action('pbClaimModal', writing('progBills'), (id: string) => {
  const { title, claims, lines } = contract(id)
  const measured = lines.map(line => {
    // `now` starts at what was certified before, because a lower figure is refused and lines
    // without progress then need no entry.
    const before = pbPct(CO(), contract(id), line.id)
    return { ...line, before, now: before }
  })
  // Has to come before the dialog opens, since its body draws the form and the sums from this
  // draft.
  claimForm.start({ id, date: today(), note: '', lines: measured })
  openModal(html`Progress claim ${claims.length + 1} · ${typed(title)}`, () => html`${claimForm.draw()}${drawSums()}`, {
    wide: true,
    footer: mainButton('Make invoice', onClick(claim)),
  })
})

const release = action('pbRelease', writing('progBills'), async (id: string) => {
  const held = money(pbHeld(CO(), contract(id)))
  const question = `Release the retention of ${held} for ${contract(id).title}? The customer then owes it.`
  if (await askConfirm(question, 'Release')) {
    // The amount in the question is only text. The release gets just the id and works from the
    // contract as it is once the user has agreed.
    pbRelease(CO(), id)
    toast('Retention released', 'ok')
  }
})

export const contracts = list<ProgressContract>({
  key: 'progBills',
  title: 'Progress billing',
  of: 'progBills',
  rows: () => CO().progBills,
  columns: [
    { key: 'title', label: 'Contract', value: ({ title }) => title, draw: text => html`<b>${text}</b>`, room: 2 },
    projectColumn,
    { key: 'customer', label: 'Customer', value: ({ customerId }) => byId(CO().customers, customerId)?.name ?? '?' },
    { key: 'value', label: 'Value', kind: 'money', value: ({ value }) => value, total: true },
    { key: 'done', label: 'Certified', kind: 'money', value: contract => pbDone(CO(), contract), total: true },
    {
      key: 'share',
      label: '% done',
      kind: 'number',
      // `pbSave` demands at least one line worth more than zero, so a contract saved through it
      // has a value to divide by. With 40,000 of 100,000 certified this is 40, shown as 40.0%.
      value: contract => (pbDone(CO(), contract) / num(contract.value)) * 100,
      text: contract => `${((pbDone(CO(), contract) / num(contract.value)) * 100).toFixed(1)}%`,
    },
    { key: 'held', label: 'Retention held', kind: 'money', value: contract => pbHeld(CO(), contract), total: true },
  ],
  actions: contractActions(claimModal, release, contract => pbHeld(CO(), contract)),
  buttons: ['claim', 'release', 'edit'],
  open: 'edit',
  foot: 'Each claim invoices the work done since the last claim. Retention is held in “Retention receivable” – the customer’s balance shows what is due now.',
  add: () => ({ label: '+ Contract', on: onClick(dialog.open) }),
  empty: 'No contracts yet. Add one with its bill-of-quantities lines, then claim the % done each month.',
})
