/*
 * Runs the dialogs for petty cash: setting up a fund, entering a voucher with its receipt, and
 * topping a fund up. In each, an opening action starts a form with a fresh draft and shows it in a
 * modal, and a save action reads that draft and hands it to the storing functions of the petty
 * module. Funds are ordinary accounts of the company, so balances and choices come from the same
 * account list. The id of the fund last opened is kept in the screen state, where the petty list
 * can find it.
 */
import { accBalance } from '../../books/balances'
import { Refusal } from '../../core/access/access'
import type { CashAccount } from '../../core/money/accounts'
import { taxName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { askConfirm, closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { choicesOf, shownName, typedNames } from '../../core/ui/forms/options'
import { showList } from '../../core/ui/list/tabs'
import { shrink } from '../../core/ui/output/pictures'
import { CO, money, S, SET } from '../../core/ui/state'
import { _b64 } from '../../core/values/base64'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { offeredRates } from '../../tax/rates.view'
import {
  doubtsAboutPetty,
  funds,
  needed,
  newFund,
  newPettyVoucher,
  type PettyVoucher,
  storeFund,
  storePettyVoucher,
  type TopUp,
  topUp,
  voucherTotal,
} from './petty'

interface FundDraft extends CashAccount {
  /** Where its first cash comes from. */
  source: string
}

/** Opens a list of a fund. */
export const openFund = action('pcOpen', {}, (fund: string, tab = 'book') => {
  S.pcFund = fund
  showList('petty', tab)
})

/**
 * A draft counts as new until an account with its id is stored, so the question about first cash
 * goes away once the fund exists.
 */
const isNew = ({ id }: CashAccount) => !byId(CO().accounts, id)

const fundForm = form<FundDraft>('pcf', [
  { key: 'name', label: 'Name', shown: shownName },
  { key: 'custodian', label: 'Kept by (custodian)' },
  { key: 'float', label: 'Fixed float (top-up back to)', kind: 'money' },
  {
    key: 'source',
    label: 'First cash from',
    // Petty funds are left out, so first cash comes from another kind of account. The empty choice
    // stands for an opening of 0.
    options: () => [['', '— nothing now (opening 0)'], ...choicesOf(CO().accounts.filter(({ petty }) => !petty))],
    when: isNew,
  },
])

const pcFundSave = action('pcFundSave', { edit: 'exp' }, () => {
  // The source isn't part of the account, so it is split off and passed separately, which keeps it
  // out of the stored fund.
  const { source, ...fund } = fundForm.read()
  storeFund(CO(), fund, source)
  closeModal(true)
  openFund(fund.id, 'funds')
  toast('Saved', 'ok')
})

export const pcFundModal = action('pcFundModal', { edit: 'exp' }, (id = '') => {
  const fund = byId(CO().accounts, id)
  fundForm.start({ ...(fund ?? newFund()), source: '' })
  openModal(fund ? 'Edit petty cash fund' : 'New petty cash fund', () => fundForm.draw(), {
    footer: mainButton('Save', onClick(pcFundSave)),
  })
})

/**
 * Measured on the file as chosen, before a picture is shrunk. Exactly 2,097,152 bytes still pass;
 * one more is refused.
 */
const LARGEST = 2 * 1024 * 1024
const PDF = 'application/pdf'

const pcReceipt = action('pcReceipt', {}, async ([file]: File[]) => {
  // Taken before anything is awaited, so the receipt goes to the draft that was open when the file
  // was picked.
  const draft = voucherForm.draft()
  // Closing the file picker without a choice leaves an earlier receipt as it was.
  if (!file) return
  if (file.size > LARGEST) throw new Refusal('Receipt file is over 2 MB')
  if (file.type.startsWith('image/')) draft.receipt = await shrink(file, 900, 'image/jpeg', 0.7)
  else if (file.type === PDF) draft.receipt = `data:${PDF};base64,${_b64(new Uint8Array(await file.arrayBuffer()))}`
  else throw new Refusal('Only a picture or a PDF can be a receipt')
})

const voucherForm = form<PettyVoucher>('pcv', [
  {
    key: 'fund',
    label: 'Fund',
    // Each fund is shown with its present balance, so whoever enters a voucher sees what is left
    // in the box.
    options: () =>
      funds(CO()).map(({ id, name }) => [id, typed(`${shownName(name)} (${money(accBalance(CO(), id))})`)] as const),
  },
  { key: 'date', label: 'Date', kind: 'date', next: 'payee' },
  {
    key: 'payee',
    label: 'Paid to',
    hint: 'Shop, person or supplier',
    suggested: () => CO().suppliers.map(({ name }) => [name, ''] as const),
    next: 'desc',
  },
  { key: 'category', label: 'Category', options: () => typedNames(SET().expCats) },
  { key: 'desc', label: 'For (details)', width: 'wide', hint: 'e.g. Nails and glue for workshop', next: 'amount' },
  { key: 'amount', label: () => `Amount (before ${taxName(CO())})`, kind: 'money', next: 'tax' },
  {
    key: 'tax',
    label: () => `${taxName(CO())} %`,
    kind: 'number',
    suggested: offeredRates,
    hint: 'Only with a tax invoice from the shop',
    next: 'recNo',
  },
  { key: 'recNo', label: 'Shop receipt no.' },
  { key: 'signed', label: 'Received by (signature name)' },
  {
    key: 'receipt',
    label: 'Receipt photo / PDF (optional)',
    draw: ({ receipt }) => html`
      <div class="field">
        <span>Receipt photo / PDF (optional)</span>
        <div class="row">
          <label class="btn">${receipt ? 'Change' : 'Attach'}
            <input type="file" class="said" id="pcv-file" accept="image/*,.pdf" ${onFiles(pcReceipt, FILES)}>
          </label>
          ${receipt !== '' && html`<span class="good">✓ attached</span>`}
        </div>
      </div>`,
  },
])

const pcVoucherSave = action('pcVoucherSave', { edit: 'exp' }, async () => {
  const company = CO()
  const voucher = voucherForm.read()
  const doubt = doubtsAboutPetty(company, voucher)
  // A doubt only warns: declining stores nothing and leaves the dialog open with its draft, while
  // confirming goes on to save.
  if (doubt && !(await askConfirm(doubt, 'Save anyway'))) return
  const { number, held } = storePettyVoucher(company, voucher)
  closeModal(true)
  openFund(voucher.fund, 'vch')
  // Where storing reports that the voucher is held, that text is shown instead of the message with
  // its number.
  toast(held ?? `${number} saved`, 'ok')
})

export const pcVoucher = action('pcVoucher', { edit: 'exp' }, (fund = '') => {
  // An empty or unknown id falls back to the first fund. Without any fund there is nothing to pay
  // from, so the dialog for a new fund opens instead.
  const chosen = byId(funds(CO()), fund) ?? funds(CO())[0]
  if (!chosen) return pcFundModal()
  voucherForm.start(newPettyVoucher(CO(), chosen.id))
  // A function, so that the total is worked out from the current draft whenever the dialog is
  // drawn.
  const body = () => html`
    ${voucherForm.draw()}
    <p class="muted">Total <b>${money(voucherTotal(CO(), voucherForm.draft()))}</b></p>`
  openModal('Petty cash voucher', body, {
    start: 'pcv-date',
    footer: mainButton('Save voucher', onClick(pcVoucherSave)),
  })
})

const topUpForm = form<TopUp & { fund: string }>('pct', [
  {
    key: 'from',
    label: 'From',
    // A fund can't be topped up from itself.
    options: ({ fund }) => choicesOf(CO().accounts.filter(({ id }) => id !== fund)),
  },
  { key: 'amount', label: 'Amount', kind: 'money' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'ref', label: 'Cheque / ref' },
])

const pcTopupSave = action('pcTopupSave', { edit: 'exp' }, () => {
  // No field shows the fund: its id travels in the draft from where the dialog was opened and says
  // here which box gets the money.
  const { fund, ...entry } = topUpForm.read()
  topUp(CO(), fund, entry)
  closeModal(true)
  toast('Top-up saved', 'ok')
})

export const pcTopup = action('pcTopup', { edit: 'exp' }, (id: string) => {
  const fund = byId(funds(CO()), id)
  if (!fund) throw new Refusal('Choose the fund', { field: 'fund' })
  const need = needed(CO(), fund)
  const others = CO().accounts.filter(account => account.id !== id)
  // The first bank account is preferred, then whichever other account comes first. With no other
  // account the field starts empty.
  const from = (others.find(({ type }) => type === 'bank') ?? others[0])?.id ?? ''
  // A need of 0 leaves the amount blank rather than suggesting a top-up of nothing.
  topUpForm.start({ fund: id, from, amount: need || '', date: today(), ref: '' })
  const body = () => html`
    <p class="muted">
      Balance now <b>${money(accBalance(CO(), id))}</b> · float <b>${money(fund.float)}</b> → top-up needed <b>${money(need)}</b>
    </p>
    ${topUpForm.draw()}`
  openModal(`Top-up ${fund.name}`, body, {
    start: 'pct-amount',
    footer: mainButton('Save top-up', onClick(pcTopupSave)),
  })
})
