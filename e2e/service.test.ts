/*
 * Sells a pump, repairs it free of charge under warranty, then does a paid job whose invoice is
 * deleted and made again. After each movement the data file is read, and stock and debt are worked
 * out both from the records and from the ledgers, which must agree with the expected amounts. The
 * expected figures are absolute but build on the steps before, so the order has to stay.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { ledgerBal } from '../src/books/balances'
import type { Company } from '../src/core/company'
import { stockSummary } from '../src/core/stock/costing'
import { openStore, storeWith } from '../src/core/store'
import { custBalance } from '../src/core/trade/parties'
import { today } from '../src/core/values/dates'
import { install } from '../src/service/completing'
import { newHome, start, storeOf } from './desktop'
import { openScreen } from './screens'

// Has to run before the amounts are worked out in this process, which reads the file apart from
// the running program.
install()

/** What lies in stock, what the customer owes, and what was given away. */
interface Standing {
  stock: number
  owed: number
  /**
   * Kept at cost, not at the selling price, and checked in the ledger alone.
   */
  free: number
}

test('a pump that was sold is repaired under warranty, and a paid job is billed once, also when its invoice was deleted', async () => {
  const { home, dataFile, write } = newHome()
  // Cost, price and tax behind all figures below: 80, 200 and 5 %.
  const pump = { id: 'it1', code: 'P-1', name: 'Pump', unit: 'pcs', price: 200, tax: 5, cost: 80, track: true }
  write(
    dataFile,
    storeOf(
      ['Sidra Cooling'],
      {},
      {
        settings: { name: 'Sidra Cooling', features: { serial: true } },
        items: [{ ...pump, openQty: 5, openDate: '2020-01-01', serialTrack: true, warrantyM: 12 }],
        customers: [{ id: 'cu1', name: 'Marina Builders', disc: 10 }],
        employees: ['Ali', 'Ben'].map(name => ({ id: name, code: name, name, status: 'active' })),
      },
    ),
  )
  const { page } = await start(home)
  const press = (name: string, inside: Pick<Page, 'getByRole'> = page) =>
    inside.getByRole('button', { name, exact: true }).first().click()
  const dialog = page.locator('dialog').last()
  const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
  const said = (text: string | RegExp) => page.locator('.toast').getByText(text).waitFor()
  const tab = async (name: string) => {
    await openScreen(page, 'Service jobs')
    await page.getByRole('tab', { name, exact: true }).click()
  }
  const choose = async (label: string, name: string) => {
    await dialog.getByLabel(label, { exact: true }).fill(name)
    await page.keyboard.press('Enter')
  }
  // Fills in and completes the job in the open dialog: one pump and two hours. Both jobs use it,
  // so what differs in the amounts comes from the warranty.
  const finish = async () => {
    await choose('Part', 'Pump')
    await dialog.getByLabel('Quantity').fill('1')
    await press('+ Part', dialog)
    await dialog.getByLabel('What was done').fill('New pump')
    await dialog.getByLabel('Hours worked').fill('2')
    await press('Complete', dialog)
    await said(/completed/)
  }
  async function expectStanding(standing: Standing) {
    // The program writes the file after the click, so reading and comparing are repeated until
    // they succeed, for at most 20 seconds.
    await vi.waitFor(() => {
      const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
      const company: Company = cos[meta.current]
      openStore(storeWith(company))
      // The pump is the company's one item, so the first entry is the whole stock.
      const [stock] = stockSummary(company)
      expect({ stock: stock?.value, owed: custBalance(company, 'cu1') }).toMatchObject({
        stock: standing.stock,
        owed: standing.owed,
      })
      const books = ['STOCK', 'C:cu1', 'WARR_EXP'].map(ledger => ledgerBal(company, ledger))
      expect(books).toEqual([standing.stock, standing.owed, standing.free])
    }, 20_000)
  }

  await openScreen(page, 'Customer List')
  await press('Invoice', row('Marina Builders'))
  await page.locator('#scanBox').focus()
  await page.keyboard.type('P-1\n')
  // The serial number ties the sold pump to the equipment that is taken over from the sales
  // further down.
  await page.getByLabel('Serial').first().fill('SN-77')
  await press('Save')
  // One of five pumps leaves, 4 × 80 = 320. The customer has 10 % discount: 180, and with tax 189.
  await expectStanding({ stock: 320, owed: 189, free: 0 })

  await tab('Settings')
  await page.getByLabel('Service labour rate per hour').fill('150')
  // Leaving the field makes the rate count before another tab is opened; the paid job needs it.
  await page.getByLabel('Service labour rate per hour').blur()
  await tab('Equipment & warranty')
  await press('Add sold serial numbers')
  await said('1 sold item added as equipment')
  await press('Job for this', row('SN-77'))
  await dialog.getByLabel('Problem').fill('It leaks')
  await press('Save', dialog)
  // The pump was sold today with twelve months of warranty, so this job falls within it.
  await dialog.getByText('under warranty until').waitFor()
  await finish()
  await dialog.getByText('nothing is invoiced').waitFor()
  await press('Close', dialog.locator('footer'))
  // The part leaves the stock at its cost of 80, which becomes the warranty expense. The debt
  // stays, and the two hours of work don't show in these amounts.
  await expectStanding({ stock: 240, owed: 189, free: 80 })

  await tab('Dispatch board')
  await press('+ Job')
  // This job names no equipment, so no warranty covers it and it can be billed.
  await choose('Customer', 'Marina')
  await dialog.getByLabel('Date').fill(today())
  await press('Save', dialog)
  await press('Close', dialog.locator('footer'))
  await page.getByRole('button', { name: 'SJ-' }).focus()
  // The job has nobody yet. The first press moves it down to Ali and the second to Ben.
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Shift+ArrowDown')
  await page.getByRole('row', { name: /Ben.*Scheduled/ }).waitFor()
  await page.keyboard.press('Enter')
  await finish()
  // Expects the completed job in the open dialog. It's used twice with the same amounts, so the
  // second invoice has to bring the books exactly to where the first one had them.
  const bill = async () => {
    await press('Create invoice', dialog)
    await said(/ready – check and save/)
    // (180 + 300) × 1.05
    await page.locator('.totals .total').getByText('504.00').waitFor()
    await press('Save')
    // The part is 200 less 10 %, the work 2 × 150 without discount. The debt grows by 504 to 693,
    // and another 80 leaves the stock.
    await expectStanding({ stock: 160, owed: 693, free: 80 })
  }
  await bill()

  await row('504.00').click({ button: 'right' })
  await page.locator('.rowmenu').getByText('Delete', { exact: true }).click()
  await press('Move to bin', dialog)
  // With the invoice in the bin its 504 is no longer owed, and the pump counts as stock again
  // until the job is billed anew.
  await expectStanding({ stock: 240, owed: 189, free: 80 })
  await tab('Jobs')
  // The job is still done after its invoice was deleted, so it's found under that choice and can
  // be billed without completing it again.
  await page.getByLabel('Show').selectOption('Done')
  await press('Open', row('Ben'))
  await bill()
})
