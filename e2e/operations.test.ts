/*
 * Plays a building job through the program's screens and checks the books after each step that
 * changes a debt. The screens only enter data. The figures come from the saved file, which
 * expectOwed loads into the program's own bookkeeping functions within the test. Each step builds
 * on the totals before it, so the order can't be changed without new numbers.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { ledgerBal } from '../src/books/balances'
import { journal } from '../src/books/journal'
import { bsFigures } from '../src/books/statements'
import type { Company } from '../src/core/company'
import { openStore, storeWith } from '../src/core/store'
import { custBalance, suppBalance } from '../src/core/trade/parties'
import { addDays, today } from '../src/core/values/dates'
import { r2 } from '../src/core/values/values'
import { ageing } from '../src/finance/payments/dues'
import { openItems } from '../src/finance/payments/openitems'
import { install as progress } from '../src/operations/contracts/progress'
import { install as subcontracts } from '../src/operations/contracts/subcontracts'
import { newHome, start, storeOf } from './desktop'
import { openScreen } from './screens'

// The books are worked out in this process, apart from the page, so these modules have to be
// installed here too.
for (const install of [progress, subcontracts]) install()

test('a villa is built and billed in four claims, one of them twice, with retention on both sides; a mixer comes back late and bent', async () => {
  const { home, dataFile, write } = newHome()
  write(
    dataFile,
    storeOf(
      ['Sidra Contracting'],
      {},
      {
        settings: { name: 'Sidra Contracting', taxRate: 5 },
        accounts: [{ id: 'acBank', name: 'Main bank account', type: 'bank', opening: 0 }],
        suppliers: [{ id: 'su1', name: 'Wiring Works' }],
        customers: [{ id: 'cu1', name: 'Amal Homes' }],
      },
    ),
  )
  const { page } = await start(home)
  const press = (name: string, inside: Pick<Page, 'getByRole'> = page) =>
    inside.getByRole('button', { name, exact: true }).first().click()
  const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
  // Found anew at each use, so it means whichever dialog was opened last.
  const dialog = page.locator('dialog').last()
  const type = (label: string | RegExp, text: string, at = 0) => dialog.getByLabel(label).nth(at).fill(text)
  const choose = async (label: string, name: string) => {
    await dialog.getByLabel(label, { exact: true }).fill(name)
    await page.keyboard.press('Enter')
  }
  const tab = async (name: string) => {
    await openScreen(page, 'Operations')
    await page.getByRole('tab', { name, exact: true }).click()
  }

  /** What the customer owes, what the subcontractor gets, and what is held back of both: the same wherever it is asked. */
  const expectOwed = (customer: number, supplier: number, receivable: number, payable: number) =>
    vi.waitFor(() => {
      const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
      const company: Company = cos[meta.current]
      openStore(storeWith(company))
      const sum = (amounts: readonly number[]) => r2(amounts.reduce((total, amount) => total + amount, 0))
      const open = (side: 'c' | 's', id: string) => sum(openItems(company, side, id).map(({ worth }) => worth))
      // Suppliers and withheld payables stand in credit, so their sign is turned. Subtracting from
      // 0 gives 0 for an empty account, where a minus sign would give -0, which toEqual tells
      // apart from 0.
      expect({
        balance: [r2(custBalance(company, 'cu1')), r2(suppBalance(company, 'su1'))],
        ledger: [r2(ledgerBal(company, 'C:cu1')), r2(0 - ledgerBal(company, 'S:su1'))],
        items: [open('c', 'cu1'), open('s', 'su1')],
        ages: sum(ageing(company, today())),
        held: [r2(ledgerBal(company, 'RET_REC')), r2(0 - ledgerBal(company, 'RET_PAY'))],
      }).toEqual({
        balance: [customer, supplier],
        ledger: [customer, supplier],
        items: [customer, supplier],
        ages: customer,
        held: [receivable, payable],
      })
      // Each entry must balance by itself, as errors in two entries could cancel out in a total.
      for (const { lines } of journal(company))
        expect(lines.reduce((total, { dr, cr }) => total + dr - cr, 0)).toBeCloseTo(0)
      expect(bsFigures(company).diff).toBeCloseTo(0)
    }, 20_000)

  await tab('Subcontractors')
  await press('+ Subcontract')
  await type('Work', 'Wiring')
  await choose('Subcontractor', 'Wiring')
  await type('Contract value', '50000')
  await press('Save', dialog)
  await press('Claim', row('Wiring'))
  await type(/^Certified amount/, '20000')
  await press('Make bill', dialog)
  // 20,000 and 5% tax are 21,000, less 10% held back, 2,000, leaves 19,000.
  await expectOwed(0, 19_000, 0, 2000)

  await tab('Progress billing')
  await press('+ Contract')
  await type('Contract name', 'Villa 9')
  await choose('Customer', 'Amal')
  await type('Work item', 'Foundations')
  await type('Value', '60000')
  await press('+ Line', dialog)
  await type('Work item', 'Walls', 1)
  await type('Value', '40000', 1)
  await press('Save', dialog)
  // The percentages are totals to date, and a claim bills only what was added since the last one
  // that counts.
  const claim = async (foundations: string, walls: string) => {
    await tab('Progress billing')
    await press('Claim', row('Villa 9'))
    await type('% complete now', foundations)
    await type('% complete now', walls, 1)
    await press('Make invoice', dialog)
  }
  await claim('50', '25')
  // Half of 60,000 and a quarter of 40,000 are 40,000. The tax of 2,000 and the 5% held back
  // cancel out.
  await expectOwed(40_000, 19_000, 2000, 2000)
  await claim('100', '25')
  // Only the foundations went on, by 30,000, so the debt grows by that and the retention by 1,500.
  await expectOwed(70_000, 19_000, 3500, 2000)
  await claim('100', '50')
  await expectOwed(80_000, 19_000, 4000, 2000)

  // The third one was wrong: its work is billed with the fourth.
  await openScreen(page, 'Sales Documents list')
  // The third claim is found by its total: 10,000 of walls and 5% tax.
  await press('Edit', row('10,500.00'))
  await page.getByLabel('Status', { exact: true }).selectOption('cancelled')
  await press('Save')
  await expectOwed(70_000, 19_000, 3500, 2000)
  await claim('100', '100')
  // With the third claim cancelled, the walls go from 25% to 100%, which is 30,000 and not 20,000.
  await expectOwed(100_000, 19_000, 5000, 2000)
  await press('Release retention', row('Villa 9'))
  await press('Release', dialog)
  // Release moves the 5,000 held back into what is owed now, with no new income or tax.
  await expectOwed(105_000, 19_000, 0, 2000)
  await tab('Subcontractors')
  await press('Release retention', row('Wiring'))
  await press('Release', dialog)
  await expectOwed(105_000, 21_000, 0, 0)

  await tab('Equipment rental')
  await press('+ Equipment')
  await type('Name', 'Mixer')
  await type('Rate', '100')
  await press('Save', dialog)
  await press('+ Rent out')
  await choose('Customer', 'Amal')
  await type(/^From$/, addDays(today(), -9))
  await type(/^To$/, addDays(today(), -7))
  await press('Rent out', dialog.locator('footer'))
  // Both end days count: 3 days at 100 are 300, and 315 with tax.
  await expectOwed(105_315, 21_000, 0, 0)
  // Seven days late, and the damage.
  await press('Return', row('Mixer'))
  await type('Damage charge', '50')
  await press('Save', dialog)
  // 7 late days at 100 and 50 for damage are 750, and 787.50 with tax.
  await expectOwed(106_102.5, 21_000, 0, 0)
})
