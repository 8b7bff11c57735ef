/*
 * Supplies the sample company's bookkeeping: where its money is kept, the opening ledgers and two
 * vouchers. `books` has to be called rather than read as a constant, because its dates count from
 * today and its voucher numbers come from the function it is given. Other sample files take the
 * cost centres, bank name and IBAN from here, so that these agree.
 */
import type { Company } from '../company'
import { ibanFor } from '../money/iban'
import { addDays, today } from '../values/dates'

/** Cost centres. */
export const OFFICE = 'Head office'
export const PROJECT = 'Al Warqa villas'

export const BANK = 'Dirhamia Bank'
export const IBAN = ibanFor('099', '1010000000100')

/** Gives out the next number of a series. */
export type Numbers = (series: string, date: string) => string

type Books = Pick<Company, 'accounts' | 'transfers' | 'ledgers' | 'vouchers'>

/**
 * Amounts are signed, with debits positive: the ledgers open at -50000 + 85000 - 35000 + 0 = 0.
 * The lines of a voucher balance too, 2500 against 2500. In `acc`, `L:loan` is a ledger's whole
 * id, while `A:acBank` puts a prefix before an account's id.
 */
export const books = (number: Numbers): Books => ({
  accounts: [
    { id: 'acCash', name: 'Cash in hand', type: 'cash', number: '', opening: 8000 },
    { id: 'acBank', name: `${BANK} current account`, type: 'bank', number: IBAN, opening: 60000 },
    { id: 'acCard', name: 'Card machine (POS)', type: 'wallet', number: '', opening: 0 },
  ],
  transfers: [
    { id: 'tr0', date: addDays(today(), -35), from: 'acCash', to: 'acBank', amount: 5000, note: 'Cash deposit' },
  ],
  ledgers: [
    { id: 'L:cap', name: 'Owner capital', group: 'capital', opening: -50000, note: '' },
    { id: 'L:veh', name: 'Delivery truck', group: 'fixed', opening: 85000, note: '' },
    { id: 'L:loan', name: 'Truck loan', group: 'loans', opening: -35000, note: '' },
    { id: 'L:draw', name: 'Owner drawings', group: 'capital', opening: 0, note: '' },
  ],
  vouchers: [
    {
      id: 'v0',
      type: 'PAY',
      number: number('PAY', addDays(today(), -25)),
      date: addDays(today(), -25),
      narr: 'Truck loan instalment',
      cc: OFFICE,
      lines: [
        { acc: 'L:loan', dr: 2500, cr: 0 },
        { acc: 'A:acBank', dr: 0, cr: 2500 },
      ],
    },
    {
      id: 'v1',
      type: 'JV',
      number: number('JV', addDays(today(), -2)),
      date: addDays(today(), -2),
      narr: 'Truck depreciation for the month',
      cc: OFFICE,
      lines: [
        { acc: 'X:Depreciation', dr: 1400, cr: 0 },
        { acc: 'L:veh', dr: 0, cr: 1400 },
      ],
    },
  ],
})
