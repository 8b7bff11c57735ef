/*
 * Lists the balance of each customer and supplier at a day, and works out that of a single party
 * for its letter. Ledger ids carry the side: `C:` or `S:` stands before the party's own id in the
 * choice of a party, in the links of the rows and in `confirmed`. What a party owes the company is
 * positive in the ledgers, so the balances of suppliers change their sign here.
 */
import { balances, ledgerBal } from '../../books/balances'
import { everyLedger } from '../../books/years'
import { refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { inCoins, isOwed } from '../../core/money/money'
import { byId } from '../../core/records/records'
import { partyList, type Side } from '../../core/trade/doctypes'
import { fdate } from '../../core/values/dates'
import type { ReportFilter, ReportPick } from '../filter'
import { REPORT_GROUPS } from '../groups'
import { amounts, type Report, type ReportRow, texts, words } from '../report'
import type { ReportKind } from '../reports'

/** For suppliers: those who may see what they are owed. */
const view = REPORT_GROUPS.find(({ title }) => title === 'Purchases & payables')?.view

/**
 * Supplier ledgers need access to `view`, customer ledgers don't. Ledgers with another prefix fit
 * neither test and can't be chosen.
 */
const mayAsk = ({ id }: { id: string }) => id.startsWith('C:') || (id.startsWith('S:') && !refusal({ view }))

const PARTY: ReportPick = {
  key: 'acc',
  label: 'Customer or supplier for the letter',
  options: company =>
    everyLedger(company)
      .filter(mayAsk)
      .map(({ id, name }) => [id, name]),
  sought: 'ledger',
  only: mayAsk,
}

/** Whose ledger it is, and what he owes the company, or it owes a supplier. */
export function confirmed(company: Company, ledger: string, day: string) {
  // Everything without `S:` is looked up among the customers, even an empty id, so the caller has
  // to handle a missing `party`. `S:dana` finds the supplier `dana`.
  const side: Side = ledger.startsWith('S:') ? 's' : 'c'
  const balance = inCoins(company, ledgerBal(company, ledger, day))
  return { side, party: byId(company[partyList(side)], ledger.slice(2)), owed: side === 'c' ? balance : -balance }
}

function confirmations(company: Company, { to }: ReportFilter): Report {
  const found = balances(company, undefined, to)
  const rowsOf = (side: Side) =>
    company[partyList(side)].flatMap(({ id, name }): ReportRow | [] => {
      const acc = `${side.toUpperCase()}:${id}`
      const owed = (side === 'c' ? 1 : -1) * (found.get(acc) ?? 0)
      if (!isOwed(company, Math.abs(owed))) return []
      const link = { rep: 'balconf', acc }
      // Supplier rows carry `view`, so they are not shown to users without access to it.
      return side === 'c' ? { cells: ['Customer', name, owed], link } : { cells: ['Supplier', name, owed], link, view }
    })
  return {
    title: `Balance confirmation at ${fdate(company, to)}`,
    cols: [...words('Kind'), ...texts('Name'), ...amounts('Balance (customer owes us / we owe supplier)')],
    rows: [...rowsOf('c'), ...rowsOf('s')],
    note:
      'Choose a name above the report and press “Confirmation letter (PDF)”. Balances are from the ledgers at the date ' +
      'chosen. The letter asks the other side to confirm or state their balance – usual at year end for auditors.',
  }
}

/**
 * Not registered here: the view adds the button for the letter first.
 */
export const balconf: ReportKind = {
  key: 'balconf',
  group: 'Receivables',
  title: 'Balance confirmation letters',
  description: 'Balances with a confirmation letter for each customer and supplier',
  picks: [PARTY],
  asOf: true,
  build: confirmations,
}
