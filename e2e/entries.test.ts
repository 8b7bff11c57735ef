/*
 * Takes one company through a chain of trade steps and checks after each that all ways of
 * reckoning agree. Every step is done on the screen and ends in expectStanding, which reads the
 * saved file, works out the amounts once from the records and once from the ledger, and compares
 * both with the expected ones. It then looks for the changed amounts on the screens. The steps
 * build on each other: the average cost set by the purchase runs through all later figures, so a
 * changed quantity or price shifts everything after it.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { accBalance, ledgerBal } from '../src/books/balances'
import { journal } from '../src/books/journal'
import { bsFigures } from '../src/books/statements'
import type { Company } from '../src/core/company'
import { type Sheet, xlsxBlob } from '../src/core/output/sheets'
import { stockSummary } from '../src/core/stock/costing'
import { custBalance, suppBalance } from '../src/core/trade/parties'
import { r2 } from '../src/core/values/values'
import { newHome, start, storeOf } from './desktop'
import { openScreen } from './screens'

/** What everybody owes and what there is, in dirhams. */
interface Standing {
  /**
   * What customers owe the company, less what they have paid or been credited.
   */
  customers: number
  /**
   * What the company owes, as a positive number.
   */
  suppliers: number
  bank: number
  cash: number
  stock: number
}

/**
 * Fixed width keeps a search by text exact: 1 becomes 0001, which is not part of 0010 or 0100.
 */
const code = (n: number) => String(n).padStart(4, '0')

/** 2,000 items with ten pieces of each, which cost from 1 to 100; one more has a price that is no number. */
const items: Sheet[1] = [
  ['Code', 'Name', 'Price', 'Cost', 'Tax', 'OpeningStock'],
  ...Array.from({ length: 2000 }, (_, i) => [`I-${code(i + 1)}`, `Item ${code(i + 1)}`, 60, (i % 100) + 1, 5, 10]),
].toSpliced(1201, 0, ['I-9999', 'Unpriced', 'ask Omar', 1, 5, 10])

/**
 * The numbers have 15 digits and differ for each customer: eight fixed ones, four that count from
 * 0000, and 003.
 */
const customers: Sheet[1] = [
  ['Name', 'TRN', 'Terms'],
  ...Array.from({ length: 500 }, (_, i) => [`Customer ${code(i + 1)}`, `10009990${code(i)}003`, 30]),
]

/** Amounts by the rules, each in two ways: as the party, the account or the goods have it, and as the ledger has it. */
function standings(company: Company): Standing[] {
  // The amounts are added first and r2 is applied once to the total, not to each of them.
  const sum = (records: readonly { id: string }[], amount: (id: string) => number) =>
    r2(records.reduce((total, { id }) => total + amount(id), 0))
  const ledgers = (prefix: string) => (id: string) => ledgerBal(company, prefix + id)
  // Bank and cash are worked out in one way only, so both standings share them.
  const money = { bank: r2(accBalance(company, 'acBank')), cash: r2(accBalance(company, 'acCash')) }
  // Suppliers stand on the credit side of the ledger, so the second standing turns their sign. It
  // subtracts from 0 because a plain minus would make -0 of an empty balance, and toEqual tells
  // that from 0.
  return [
    {
      customers: sum(company.customers, id => custBalance(company, id)),
      suppliers: sum(company.suppliers, id => suppBalance(company, id)),
      ...money,
      stock: r2(stockSummary(company).reduce((total, { value }) => total + value, 0)),
    },
    {
      customers: sum(company.customers, ledgers('C:')),
      suppliers: 0 - sum(company.suppliers, ledgers('S:')),
      ...money,
      stock: r2(ledgerBal(company, 'STOCK')),
    },
  ]
}

test('what is imported, bought, sold, paid, credited, moved, counted and assembled stands the same everywhere', async () => {
  const { home, dataFile, write } = newHome()
  const accounts = [
    { id: 'acCash', name: 'Cash in hand', type: 'cash', opening: 5000 },
    { id: 'acBank', name: 'Main bank account', type: 'bank', opening: 20000 },
  ]
  write(dataFile, storeOf(['Sidra Trading'], {}, { accounts }))
  const { page } = await start(home)
  const open = (screen: string) => openScreen(page, screen)
  // The first match counts. A dialog is passed as the place to look when the page behind it may
  // have a button of the same name.
  const press = (name: string, inside: Pick<Page, 'getByRole'> = page) =>
    inside.getByRole('button', { name, exact: true }).first().click()
  const field = (label: string) => page.getByLabel(label, { exact: true })
  const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
  const inRow = async (text: string, name: string) => {
    await row(text).first().click({ button: 'right' })
    await page.locator('.rowmenu').getByText(name, { exact: true }).click()
  }
  // Looked up anew at each use, so it means the dialog that is last in the page at that moment.
  const dialog = page.locator('dialog').last()
  const said = (text: string | RegExp) => page.locator('.toast').getByText(text).waitFor()

  // Starts with the opening balances of the two accounts and is carried on from step to step.
  const standing: Standing = { customers: 0, suppliers: 0, bank: 20000, cash: 5000, stock: 0 }
  const screens = {
    customers: 'Customer List',
    suppliers: 'Supplier List',
    bank: 'Cash & Bank',
    cash: 'Cash & Bank',
    stock: 'Stock',
  }

  /** Compares the data file with what is to be there after a step, and the screens with what that changed. */
  async function expectStanding(changes: Partial<Standing>) {
    // A step names only what it changes. All other amounts keep their last value and are compared
    // too, so an unwanted side effect shows up.
    Object.assign(standing, changes)
    // The file is saved some time after the click. Whatever throws in here, a failed comparison or
    // a failed parse, leads to another try.
    await vi.waitFor(() => {
      const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
      const company: Company = cos[meta.current]
      expect(standings(company)).toEqual([standing, standing])
      for (const { lines } of journal(company))
        expect(lines.reduce((sum, { dr, cr }) => sum + dr - cr, 0)).toBeCloseTo(0)
      expect(bsFigures(company).diff).toBeCloseTo(0)
    }, 30_000)
    for (const [name, amount] of Object.entries(changes)) {
      await open(screens[name as keyof Standing])
      // Written as on the screens: 1542.45 becomes AED 1,542.45, and 2205 becomes AED 2,205.00.
      const text = `AED ${amount.toLocaleString('en', { minimumFractionDigits: 2 })}`
      await page.locator('#main').getByText(text, { exact: true }).first().waitFor()
    }
  }

  async function importSheet(name: string, rows: Sheet[1]) {
    await press('Import Excel / CSV')
    const buffer = Buffer.from(await (await xlsxBlob([[name, rows]])).arrayBuffer())
    // The wait begins before the file is handed over, because the bar may be gone again by the
    // time that call returns.
    const progress = dialog.locator('.progress').waitFor()
    await dialog.locator('input[type=file]').setInputFiles({ name: `${name}.xlsx`, mimeType: '', buffer })
    await progress
    await said('Import finished')
  }

  await open('Item List')
  await importSheet('items', items)
  await dialog.getByText('2,000 added · 0 updated · 1 skipped').waitFor()
  // The heading is row 1, so the entry at index 1201 is row 1,202. Had it been taken in, its ten
  // pieces at 1 would raise the stock to 1,010,010.
  await dialog.getByRole('row', { name: /^1,?202 Unpriced Sale price: not a number \(“ask Omar”\)/ }).waitFor()
  await page.keyboard.press('Escape')
  await open('Customer List')
  await importSheet('customers', customers)
  await dialog.getByText('500 added · 0 updated · 0 skipped').waitFor()
  await page.keyboard.press('Escape')
  // Twenty times 1 + 2 + … + 100, and ten pieces of each.
  await expectStanding({ stock: 1010000 })

  /** Scans an item into the open document. */
  async function scan(item: string, qty: number) {
    await page.locator('#scanBox').focus()
    // Typed with a line end, as a scanner does it. Each document here gets a single line, so the
    // first quantity field is the right one.
    await page.keyboard.type(`${item}\n`)
    await field('Qty').first().fill(String(qty))
  }

  await open('Supplier List')
  await press('+ Add supplier')
  await dialog.getByLabel('Name', { exact: true }).fill('Shenzhen Tools')
  await press('Save', dialog)
  await row('Shenzhen Tools').getByRole('button', { name: 'Bill' }).click()
  await field('Currency').selectOption('USD')
  await field('1 USD = ? AED').fill('3.6725')
  await scan('I-0001', 40)
  // 40 pieces at 10 dollars are 420 with tax, and times 3.6725 that is 1,542.45 owed. Stock grows
  // by 1,469, without the tax, so the 50 pieces are worth 1,479, or 29.58 each.
  await field('Price').first().fill('10')
  await press('Save')
  // 400 dollars and 5 % tax. The ten pieces that were there cost a dirham each.
  await expectStanding({ suppliers: 1542.45, stock: 1011469 })

  // Three invoices of 630, 315 and 1,260, so that one payment has to be spread over them.
  for (const qty of [10, 5, 20]) {
    await open('Customer List')
    await row('Customer 0001').getByRole('button', { name: 'Invoice' }).click()
    await scan('I-0001', qty)
    await press('Save')
  }
  // 35 pieces at 60 and 5 % tax; each of the 50 cost 29.58.
  await expectStanding({ customers: 2205, stock: 1010433.7 })

  await open('Customer List')
  await row('Customer 0001').getByRole('button', { name: 'Receive' }).click()
  // No account is chosen, and the money arrives in the bank.
  await field('Amount received / paid (AED)').fill('2000')
  await press('Save', dialog)
  await said('Payment saved')
  // 630, 315, and 1,055 of 1,260.
  await expectStanding({ customers: 205, bank: 22000 })
  await open('Sales Documents list')
  await row('Receipt').getByText('2,000.00').waitFor()

  await inRow('-0003', 'Convert')
  await dialog.getByText('Credit Note').click()
  // Two pieces at 60 with tax are the 126 to apply: 205 less 126 leaves 79. They return to stock
  // at cost, 2 × 29.58 = 59.16.
  await field('Qty').first().fill('2')
  await press('Save')
  await press('Apply AED 126.00', dialog)
  await expectStanding({ customers: 79, stock: 1010492.86 })
  await open('Sales Documents list')
  await row('-0003').getByText('79.00').waitFor()

  await open('Expenses')
  await press('+ Add expense')
  await dialog.getByLabel('Item / service').fill('Repair of the door')
  await dialog.getByLabel('Price').fill('200')
  // Left unpaid at first, so that the payment is a step of its own. 200 and 5 % tax take 210 from
  // the bank.
  await dialog.getByLabel('Paid now').uncheck()
  await press('Save expense', dialog)
  await row('EXP-').getByRole('button', { name: 'Pay' }).click()
  await dialog.getByLabel('Account').selectOption('Main bank account')
  await press('Save payment', dialog)
  await expectStanding({ bank: 21790 })

  await open('Cash & Bank')
  await press('Transfer money')
  await dialog.getByLabel('From').selectOption('Main bank account')
  await dialog.getByLabel('To').selectOption('Cash in hand')
  await dialog.getByLabel('Amount').fill('500')
  await press('Save transfer', dialog)
  await expectStanding({ bank: 21290, cash: 5500 })

  await open('Stock')
  await page.locator('#main [type=search]').fill('item 0100')
  await row('Item 0100').getByRole('button', { name: 'In' }).click()
  await dialog.getByLabel('Change').selectOption('Set to counted quantity')
  // The number is the new quantity, not a difference: 7 instead of 10.
  await dialog.getByLabel('Quantity').fill('7')
  await press('Save', dialog)
  // Three of the ten are missing, at 100 each.
  await expectStanding({ stock: 1010192.86 })

  await open('Item List')
  await press('+ Add item')
  await dialog.getByLabel('Name', { exact: true }).fill('Tool bag')
  for (const [at, part] of ['Item 0001', 'Item 0003'].entries()) {
    await press('+ Component', dialog)
    await dialog.getByLabel('Component').nth(at).fill(part)
    await page.keyboard.press('Enter')
    await dialog.getByLabel('Quantity').nth(at).fill('2')
  }
  await press('Save item', dialog)
  await open('Stock')
  await press('More ▾')
  await press('Assemble kits')
  await dialog.getByLabel('How many').fill('4')
  await press('Assemble', dialog)
  // Assembling only moves value from the parts to the kit, so no amount changes. No other screen
  // is opened either, and the search below still meets the stock list.
  await expectStanding({})
  await page.locator('#main [type=search]').fill('tool bag')
  // Four times two of 29.58 and two of 3.
  await row('Tool bag').getByText('260.64').first().waitFor()
})
