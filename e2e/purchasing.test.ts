/*
 * Drives one purchase through the screens of the started program, from a requisition through
 * quotes, order, receipts, bill and freight to the sale of some goods and the supplier's payment.
 * After a step that moves money or stock, the data file is read back and its amounts are worked
 * out three times: from the records, from the ledgers and from the reports. All three must equal
 * one expected set, which is carried from step to step, so the steps depend on their order. The
 * whole run is done once with average cost and once with first in, first out.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { accBalance, ledgerBal } from '../src/books/balances'
import { journal } from '../src/books/journal'
import { bsFigures, plFigures } from '../src/books/statements'
import type { Company } from '../src/core/company'
import { stockSummary } from '../src/core/stock/costing'
import { openStore, storeWith } from '../src/core/store'
import { suppBalance } from '../src/core/trade/parties'
import { turnover } from '../src/core/trade/turnover'
import { addDays, today } from '../src/core/values/dates'
import { r2 } from '../src/core/values/values'
import { install as cash } from '../src/reports/books/cash'
import { buildReport } from '../src/reports/reports'
import { install as stock } from '../src/reports/stock/stock'
import { install as partyBalances } from '../src/reports/trade/balances'
import { install as profitReports } from '../src/reports/trade/profit'
import { newHome, start, storeOf } from './desktop'
import { openScreen } from './screens'

/**
 * One set of amounts at a moment, all rounded to two decimals before they are compared. Profit is
 * counted from the start of the test, so it can be negative, as it is while the freight is still
 * an expense.
 */
interface Standing {
  stock: number
  freight: number
  /** What is owed for the goods. */
  owed: number
  bank: number
  profit: number
}

/**
 * Wide enough to take in whatever the test enters, on whichever day it runs.
 */
const ALWAYS = { from: '2000-01-01', to: '2099-12-31' }

// Has to come before the first buildReport call, as told asks for reports by their keys.
for (const install of [cash, stock, partyBalances, profitReports]) install()

/** What a report says under a head: in the row with this name, or altogether. */
function told(company: Company, key: string, head: string, row?: string): number {
  // The test enters everything under the current date, so the last 30 days take in all its
  // documents; the opening amounts lie outside the entries.
  const { cols, rows, foot } = buildReport(company, key, {
    from: addDays(today(), -30),
    to: today(),
    account: 'acBank',
  })
  // Rows are found by the exact text of their first cell, leading spaces included, which is why
  // the expense rows are asked for with two spaces in front.
  const cells = row ? rows.find(({ cells }) => cells[0] === row)?.cells : foot
  // A row or head that isn't found counts as 0, just like an empty cell. An expected 0 therefore
  // doesn't prove that the row is there; the other steps, with amounts other than 0, do that.
  return Number(cells?.[cols.findIndex(({ label }) => label === head)] ?? 0)
}

/** The same amounts from the records, from the ledgers and from the reports. */
function standings(company: Company): Standing[] {
  // The company comes fresh from the file, so it's made the open store before anything is worked
  // out from it.
  openStore(storeWith(company))
  // Costs stand as negative amounts in this report, so the freight is turned round below. Once 60
  // is added to the cost of stock, that row offsets the expense row and the sum is 0.
  const pl = (row: string) => told(company, 'pl', 'Total', row)
  // The first two sets share this figure; the third takes the bank from the cash report.
  const bank = r2(accBalance(company, 'acBank'))
  // What was spent less what went into the cost of stock is the freight still borne as an expense:
  // 60 − 0 before the landed cost is entered, 60 − 60 after it.
  const { landed, spent } = turnover(company, ALWAYS)
  return [
    {
      stock: r2(stockSummary(company).reduce((total, { value }) => total + value, 0)),
      freight: r2(spent - landed),
      owed: r2(company.suppliers.reduce((total, { id }) => total + suppBalance(company, id), 0)),
      bank,
      // Whatever the company is worth more than in the beginning.
      profit: r2(told(company, 'fin', 'Amount', 'NET WORTH (assets − liabilities)') - 2096),
    },
    {
      stock: r2(ledgerBal(company, 'STOCK')),
      freight: r2(ledgerBal(company, 'X:Fuel & transport')),
      owed: r2(0 - company.suppliers.reduce((total, { id }) => total + ledgerBal(company, `S:${id}`), 0)),
      bank,
      profit: r2(plFigures(company).net),
    },
    {
      stock: r2(told(company, 'stock', 'Value')),
      freight: r2(0 - pl('  Fuel & transport') - pl('  Added to the cost of stock')),
      owed: r2(told(company, 'payb', 'You owe')),
      bank: r2(told(company, 'cash', 'Balance')),
      profit: r2(pl('NET PROFIT / (LOSS)')),
    },
  ]
}

// All 60 helmets cost 96 + 504 + 60 = 660. On average that's 11 each, so 40 of them are worth 440.
// First in, first out takes 12 at 9 and 8 at 11.50, which is 200, and leaves 460.
test.each([
  // Twelve helmets at 8 and 48 at 10.50 lie there, each of which took one dirham of freight. Twenty are sold.
  { costMethod: 'avg', left: 440 },
  { costMethod: 'fifo', left: 460 },
])(
  'what somebody asks for is quoted, ordered in cartons, received, billed and paid: $costMethod',
  async ({ costMethod, left }) => {
    const { home, dataFile, write } = newHome()
    const helmet = { id: 'it1', code: 'H-1', name: 'Helmet', unit: 'pcs', price: 20, cost: 8, track: true, openQty: 12 }
    write(
      dataFile,
      storeOf(
        ['Sidra Trading'],
        {},
        {
          settings: { name: 'Sidra Trading', costMethod },
          accounts: [{ id: 'acBank', name: 'Main bank account', type: 'bank', opening: 2000 }],
          items: [{ ...helmet, uoms: [{ u: 'carton', f: 12 }] }],
          suppliers: ['Alfa', 'Beta', 'Gama'].map((name, at) => ({ id: `su${at}`, name })),
          customers: [{ id: 'cu1', name: 'Marina Builders' }],
        },
      ),
    )
    const { page } = await start(home)
    // Takes the first match, so where a name occurs more than once the caller narrows the search
    // to a row, a dialog or its footer.
    const press = (name: string, inside: Pick<Page, 'getByRole'> = page) =>
      inside.getByRole('button', { name, exact: true }).first().click()
    const field = (label: string) => page.getByLabel(label, { exact: true })
    const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
    // Looked up anew at each use, so it's the last dialog in the page at that moment and not the
    // one there was at the start.
    const dialog = page.locator('dialog').last()
    const said = (text: string | RegExp) => page.locator('.toast').getByText(text).waitFor()
    const tab = async (name: string) => {
      await openScreen(page, 'Purchase Requests & RFQ')
      await page.getByRole('tab', { name, exact: true }).click()
    }
    const choose = async (label: string, name: string) => {
      await dialog.getByLabel(label, { exact: true }).fill(name)
      await page.keyboard.press('Enter')
    }

    // The opening position: 12 helmets at 8 are 96, and the bank holds 2000. Together they are the
    // 2096 that standings takes off the net worth.
    const standing: Standing = { stock: 96, freight: 0, owed: 0, bank: 2000, profit: 0 }
    /** Compares the data file with what is to be there after a step. */
    async function expectStanding(changes: Partial<Standing> = {}) {
      // Changes stay for the following steps, so a call names just what is different since the
      // last one.
      Object.assign(standing, changes)
      // The file is written some time after the click. Until it is, the comparison fails, or the
      // parsing throws, and both are tried again for up to 20 seconds.
      await vi.waitFor(() => {
        const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
        const company: Company = cos[meta.current]
        expect(standings(company)).toEqual([standing, standing, standing])
        // Besides the totals, the debits and credits of each journal entry have to cancel out, and
        // so do the two sides of the balance sheet below.
        for (const { lines } of journal(company))
          expect(lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0)).toBeCloseTo(0)
        expect(bsFigures(company).diff).toBeCloseTo(0)
      }, 20_000)
    }

    await tab('Settings')
    // Without this setting the higher bill price further down might pass without the question that
    // is answered by "Save anyway".
    await page.getByLabel('Warn when a bill').check()
    await tab('Requisitions')
    await press('+ Requisition')
    await choose('Item or description', 'Helmet')
    await dialog.getByLabel('Qty').fill('48')
    await press('Send for approval', dialog)
    await said(/^REQ-.* sent for approval/)
    // As they cost before.
    await row('REQ-').getByText('384.00').waitFor()
    await press('Approve', row('REQ-'))
    await press('Ask for quotes', row('REQ-'))
    // The order matters: Beta is entered second, and its button is found by that position below.
    for (const [name, price] of Object.entries({ Alfa: '11', Beta: '10', Gama: '10.5' })) {
      await choose('Supplier', name)
      await dialog.getByLabel('Unit price').fill(price)
      await press('Save quote', dialog)
      // The quote has to be in the table before the fields are filled for the next supplier.
      await dialog.getByRole('columnheader', { name }).waitFor()
    }
    // The star goes to the lowest price, 10 against 11 and 10.50.
    await dialog.getByRole('columnheader', { name: 'Beta ★' }).waitFor()
    await dialog.getByRole('button', { name: 'Order from this one' }).nth(1).click()
    await said(/^PO-.* made/)
    await press('Close', dialog.locator('footer'))

    await openScreen(page, 'Purchase Documents list')
    await press('Edit', row('PO-'))
    // Leaving the field makes the unit count before the quantity is typed. Four cartons of 12 are
    // 48 pieces at 10, so 480, and with 5 % tax 504.00.
    await field('Unit').fill('carton')
    await field('Unit').blur()
    await field('Qty').fill('4')
    await page.locator('.totals .total').getByText('504.00').waitFor()
    await press('Save')

    await tab('Goods received')
    // Two part deliveries, 1 + 3 = 4 cartons, fill the order. The index gives the number of the
    // note, -0001 and then -0002.
    for (const [at, cartons] of ['1', '3'].entries()) {
      await press('+ Goods received note')
      await dialog.getByLabel('Received now').fill(cartons)
      await press('Save', dialog)
      await row(`-000${at + 1}`)
        .getByText(`${cartons} carton × Helmet`)
        .waitFor()
    }
    // Receiving goods moves no amounts yet: stock and debt change with the bill.
    await expectStanding()

    await openScreen(page, 'Purchase Documents list')
    await row('PO-').click({ button: 'right' })
    await page.locator('.rowmenu').getByText('Convert', { exact: true }).click()
    await dialog.getByText('Purchase Bill').click()
    // The price is per carton: 126 is 10.50 a piece, against the 120 that was ordered.
    await field('Price').fill('126')
    await press('Save')
    await dialog.getByText('Helmet: price 126.00 is above the order price 120.00').waitFor()
    await press('Save anyway', dialog)
    // 4 × 126 = 504 goes into stock, 96 + 504 = 600, while the supplier is owed the tax as well:
    // 504 × 1.05 = 529.20.
    await expectStanding({ stock: 600, owed: 529.2 })
    await tab('Three-way matching')
    await row('bill price 126.00 above order price 120.00').getByText('Problem').waitFor()

    await openScreen(page, 'Expenses')
    await press('+ Add expense')
    await dialog.getByLabel('Category').selectOption('Fuel & transport')
    await dialog.getByLabel('Item / service').fill('Truck from the port')
    await dialog.getByLabel('Price').fill('60')
    await press('Save expense', dialog)
    // The bank pays 63 with the tax, 2000 − 63 = 1937, but just the 60 without it lowers the
    // profit.
    await expectStanding({ freight: 60, bank: 1937, profit: -60 })
    await tab('Landed cost')
    await press('+ Landed cost')
    await dialog.getByLabel('Amount to add to the stock cost').fill('60')
    await choose('Expense ledger where the freight / duty was booked', 'Fuel')
    await press('Add to stock cost', dialog)
    // The 60 moves from the expenses into the stock, so the loss disappears and the bank stays as
    // it was.
    await expectStanding({ stock: 660, freight: 0, profit: 0 })

    await openScreen(page, 'Customer List')
    await press('Invoice', row('Marina Builders'))
    await page.locator('#scanBox').focus()
    await page.keyboard.type('H-1\n')
    await field('Qty').first().fill('20')
    await press('Save')
    // Twenty are sold at 20, so 400 without tax, less the cost of what left the stock: a profit of
    // 180 on average cost and 200 with first in, first out.
    await expectStanding({ stock: left, profit: 400 - 660 + left })

    await openScreen(page, 'Supplier List')
    await press('Pay', row('Beta'))
    await press('Save', dialog)
    await said('Payment saved')
    // The form offers the whole debt, so it's saved as it stands: 1937 − 529.20 = 1407.80. Paying
    // a debt leaves the profit alone.
    await expectStanding({ owed: 0, bank: 1407.8 })
  },
)
