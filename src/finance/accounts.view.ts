/*
 * Shows the Cash & Bank screen: the total, a card for each account with its balance and newest
 * payments, and the list of transfers. Balances are no field of an account but are asked of the
 * books on drawing. The dialog for a new transfer and the editor for an old one share
 * transferFields, and their writes go through storeTransfer and changeTransfer, which check them.
 * The install function registers the menu entry, the view and the editor, and the screen can't be
 * reached before it has run.
 */
import { accBalance, amountIn, entriesOf } from '../books/balances'
import type { JournalEntry } from '../books/entries'
import { bookDay } from '../books/journal'
import { payments } from '../books/money'
import { documents } from '../books/trade'
import { shortFor } from '../core/language/language'
import type { CashAccount, MoneyTransfer } from '../core/money/accounts'
import { accountNumber } from '../core/money/iban'
import { inCoins } from '../core/money/money'
import { ahead } from '../core/records/ahead'
import { byId } from '../core/records/records'
import { costTimeline } from '../core/stock/costing'
import { action, onClick, ROW } from '../core/ui/actions'
import { askForGood, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { drawFigures } from '../core/ui/figures'
import { type Field, form } from '../core/ui/forms/form'
import { shownName } from '../core/ui/forms/options'
import { recordDialog } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { drawButton } from '../core/ui/list/table'
import { CO, counted, fdate, money } from '../core/ui/state'
import { today } from '../core/values/dates'
import { called, isGiven } from '../core/values/given'
import { type Html, html, typed } from '../core/values/html'
import { NAV, VIEWS } from '../shell/menu/menu.view'
import { repAbout, reportAct, reports } from '../shell/reportlinks.view'
import { changeTransfer, deleteTransfer, newAccount, newTransfer, storeTransfer } from './accounts'
import { editRec, entryEditor } from './entries.view'
import { isBic } from './payments/payfile'
import { accountOptions } from './payments/payment.view'

export const TYPES = { cash: 'Cash', bank: 'Bank', wallet: 'Wallet / card' }
const MARKS = { cash: ['₵', '#15803d'], bank: ['B', '#2563eb'], wallet: ['W', '#7c3aed'] } as const

/** Tells the type of an account at a glance. */
export function drawMark({ type }: CashAccount): Html {
  // A type without a mark of its own is drawn as a bank.
  const [mark, color] = MARKS[type] ?? MARKS.bank
  return html`<span class="mark" style="--c: ${color}" aria-hidden="true">${mark}</span>`
}

/** In whole coins: what is less isn't below zero. */
export const shownBalance = ({ id }: CashAccount) => inCoins(CO(), accBalance(CO(), id))

/** What is in all accounts together. */
export function cashFigure() {
  const { accounts } = CO()
  // Adds the balances as the books give them, not those of shownBalance, so that what rounding
  // changes in each account doesn't pile up in the total.
  const total = accounts.reduce((sum, { id }) => sum + accBalance(CO(), id), 0)
  return { value: money(total), note: counted(accounts.length, 'account'), color: '#4d7c0f' }
}

/**
 * Gives the cards their open and del. With an id open edits that account; the button for adding
 * passes none, which starts from newAccount.
 */
const dialog = recordDialog('accounts', {
  key: 'acc',
  blank: newAccount,
  fields: [
    { key: 'name', label: 'Name', width: 'wide', shown: shownName },
    { key: 'type', label: 'Type', options: () => Object.entries(TYPES) },
    { key: 'number', label: 'Account no. / IBAN', width: 'wide' },
    {
      key: 'bic',
      label: 'BIC / SWIFT code',
      // Cash has no bank behind it, so the code is asked for only with the other types.
      when: ({ type }) => type !== 'cash',
      changed(account) {
        // The code is written back into the draft as accountNumber returns it, so the draft
        // doesn't keep it just as it was typed.
        account.bic = accountNumber(account.bic)
      },
      // The code may stay empty. Only one that was entered has to pass isBic.
      missing: ({ bic }) => (bic && !isBic(bic) ? 'A BIC has 8 or 11 letters and digits' : undefined),
    },
    { key: 'opening', label: 'Opening balance', kind: 'money' },
  ],
})

/**
 * Used by the form for new transfers and by the editor registered in install, so a change here
 * shows in both.
 */
const transferFields: Field<MoneyTransfer>[] = [
  { key: 'from', label: 'From', options: accountOptions },
  { key: 'to', label: () => shortFor('To', 'Into'), options: accountOptions },
  { key: 'amount', label: 'Amount', kind: 'money' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'note', label: 'Note', width: 'wide', hint: 'e.g. Cash deposited to bank' },
]
const transferForm = form('tr', transferFields)

const saveTrf = action('saveTrf', { edit: 'acc' }, () => {
  // A refused transfer throws here, so the dialog stays open with what was entered and no message
  // claims that it was saved.
  storeTransfer(CO(), transferForm.read())
  closeModal(true)
  toast('Transfer saved', 'ok')
})

const trfModal = action('trfModal', { edit: 'acc' }, () => {
  // Starts from a new draft at each opening, so nothing is left over from a transfer that was
  // given up.
  transferForm.start(newTransfer(CO()))
  openModal('Transfer money', () => transferForm.draw(), {
    footer: mainButton('Save transfer', onClick(saveTrf)),
  })
})

const delTrf = action('delTrf', { right: 'del', edit: 'acc' }, async (id: string) => {
  // Taken before the question is asked: after the wait CO() could give another company, and the id
  // belongs to this one.
  const company = CO()
  const transfer = byId(company.transfers, id)
  if (!transfer) return
  const [from, to] = [transfer.from, transfer.to].map(nameOf)
  if (await askForGood('Delete this transfer?', money(transfer.amount), `${from} → ${to}`, fdate(transfer.date)))
    deleteTransfer(company, id)
})

/**
 * Gives undefined for an account that is no longer there. It may stand below delTrf, which calls
 * it only on a click, when the module has long been loaded.
 */
const nameOf = (account: string) => byId(CO().accounts, account)?.name

const transfers = list<MoneyTransfer>({
  key: 'transfers',
  title: 'Transfers',
  view: 'acc',
  heading: true,
  rows: () => CO().transfers,
  order: () => ({ by: 'date', down: true }),
  columns: [
    { key: 'date', label: 'Date', kind: 'date', value: ({ date }) => date },
    { key: 'from', label: 'From', value: ({ from }) => nameOf(from), words: ({ from }) => isGiven(nameOf(from)) },
    {
      key: 'to',
      // A function, so the word is chosen when the label is needed and not fixed while the module
      // loads.
      label: () => shortFor('To', 'Into'),
      value: ({ to }) => nameOf(to),
      words: ({ to }) => isGiven(nameOf(to)),
    },
    { key: 'note', label: 'Note', value: ({ note }) => note, extra: true },
    { key: 'amount', label: 'Amount', kind: 'money', value: ({ amount }) => amount },
  ],
  actions: [
    { key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(editRec, 'transfers', ROW) },
    { key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(delTrf, ROW) },
  ],
  empty: 'No transfers yet',
})

const NEWEST = 4

/** The last payments in the balance of an account, the newest first. */
function newestPayments(ledger: string): JournalEntry[] {
  const entries = entriesOf(CO(), ledger)
  const found: JournalEntry[] = []
  const day = today()
  // Walks back from the end, where the latest entries stand, and stops at four, so a long ledger
  // isn't read through. The index starts one past the last entry and is lowered before each read;
  // an empty ledger never enters the loop.
  for (let at = entries.length; at > 0 && found.length < NEWEST; ) {
    const entry = entries[--at] as JournalEntry
    // Entries that aren't payments, or are dated after today, are passed over without ending the
    // walk. With payments on days 1, 2 and 3, a transfer on 4 and a payment for tomorrow, the
    // result is 3, 2, 1.
    if (entry.src?.k === 'pay' && entry.date <= day) found.push(entry)
  }
  return found
}

function drawPayments(ledger: string): Html {
  const rows = newestPayments(ledger).map(entry => {
    // The amount is signed as seen from this account: what comes in gets a plus, and what goes out
    // is below zero and marked as bad.
    const amount = amountIn(entry, ledger)
    return html`
      <li>
        <span class="muted"><bdi>${fdate(entry.date)} · ${byId(CO().payments, entry.src?.id)?.method}</bdi></span>
        <bdi dir="ltr" class="n ${amount < 0 && 'bad'}">${amount > 0 && '+ '}${money(amount)}</bdi>
      </li>`
  })
  return rows.length ? html`<ul class="rows low">${rows}</ul>` : html`<p class="muted">No payments yet</p>`
}

function drawAccount(account: CashAccount): Html {
  const { id, name, type, number } = account
  // The rounded balance decides the colour as well as the text, so a remainder such as −0.001
  // isn't shown as a zero in the colour of a debt.
  const balance = shownBalance(account)
  return html`
    <section class="card" id="account-${id}">
      <header>
        ${drawMark(account)}
        <h2 dir="auto" title="${called(name)}">${called(name)}</h2>
        <b class="push ${balance < 0 && 'bad'}">${money(balance)}</b>
      </header>
      <div class="in">
        <div class="row">
          <span class="muted small">${TYPES[type]}${number && html` · ${typed(number)}`}</span>
          <span class="push near">
            ${reports.has('cash') && drawButton(shortFor('Book', 'Ledger'), 'notebook-text', onClick(repAbout, 'cash', 'account', id))}
            ${drawButton('Edit', 'pencil', onClick(dialog.open, id))}${drawButton('Delete', 'trash-2', onClick(dialog.del, id))}
          </span>
        </div>
        ${drawPayments(`A:${id}`)}
      </div>
    </section>`
}

export function install() {
  // Else the first document would wait for the costs of all.
  ahead('items', (company, { id }) => costTimeline(company, id))
  // Documents and payments are booked ahead too, each in its own way, so that balances needn't
  // wait for them at first use.
  ahead('docs', (company, doc) => bookDay(documents, company, doc))
  ahead('payments', (company, payment) => bookDay(payments, company, payment))
  // The key acc ties this entry to VIEWS.acc, to the view of the transfers list, to the edit right
  // of its actions and to the module of the editor. They have to change together.
  NAV.push({ k: 'acc', n: 'Cash & Bank', ic: '▤', c: '#4d7c0f', sub: 'Cash, bank and wallet balances and transfers' })
  // A function, so the accounts are those of the company that is current when the screen is drawn,
  // not when install ran.
  VIEWS.acc = () => ({
    acts: [
      { label: '+ Add account', look: 'pri', on: onClick(dialog.open) },
      { label: 'Transfer money', on: onClick(trfModal) },
      reportAct('Cash book', 'cash'),
    ],
    html: html`
      ${drawFigures([{ label: 'Total cash & bank', ...cashFigure() }])}
      <div class="cards fit">${CO().accounts.map(drawAccount)}</div>
      ${transfers.draw()}`,
  })
  // The pencil in the list calls editRec with the same kind, transfers. What is edited goes
  // through changeTransfer, so the rules for new transfers hold for old ones too.
  entryEditor('transfers', {
    module: 'acc',
    title: () => 'Edit money transfer',
    fields: transferFields,
    change: changeTransfer,
  })
}
