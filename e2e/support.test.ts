/*
 * Follows support tickets through their whole life in the program's window, beginning with an
 * empty company. The steps build on each other: the first ticket is answered, solved, reopened,
 * rated and closed, the second is deleted, and the third shows which number comes next. The report
 * at the end counts what these steps left behind, so a changed step changes its numbers.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { newHome, start } from './desktop'
import { openScreen } from './screens'

test('from an empty company on, a call for help is answered, solved, reopened and rated, and its number isn’t given again', async () => {
  const { page } = await start(newHome().home)
  // Takes the first button with exactly this name, so a part of the screen has to be given where
  // several share it, as with Close in the footer below.
  const press = (name: string, inside: Pick<Page, 'getByRole'> = page) =>
    inside.getByRole('button', { name, exact: true }).first().click()
  // Locators look again at each use, so this means whichever dialog is the last one at that
  // moment.
  const dialog = page.locator('dialog').last()
  const row = (text: string) => page.locator('tr[data-rid]').filter({ hasText: text })
  const say = async (text: string, button: string) => {
    await dialog.getByLabel('Message').fill(text)
    await press(button, dialog)
    await dialog.locator('.talk').getByText(text).waitFor()
  }
  const begin = async (subject: string) => {
    await press('+ New ticket')
    await dialog.getByLabel('Subject').fill(subject)
    await dialog.getByLabel('Contact').fill('Rashid 050 123 4567')
    await press('Save', dialog)
  }

  await press('Make my company')
  await page.keyboard.type('Sidra Cooling\n')
  await openScreen(page, 'Support tickets')
  await begin('Loud compressor')
  await say('We come tomorrow', 'Reply sent to customer')
  await dialog.locator('.pill').getByText('Waiting for customer').waitFor()
  await say('Please call before', 'Customer wrote')
  await press('Mark solved…', dialog)
  // With nothing typed, the ticket can't be marked as solved; the program asks for the solution
  // instead.
  await dialog.getByText('Write how it was solved in the message box first').waitFor()
  await say('New bearing', 'Mark solved…')
  await dialog.getByLabel('Message').fill('New compressor')
  await press('2 ★', dialog)
  await press('Reopen', dialog)
  // What was typed before the rating is still there.
  await press('Mark solved…', dialog)
  await dialog.locator('.talk').getByText('Resolved: New compressor').waitFor()
  await dialog.getByLabel('Comment').fill('Quiet now')
  await press('5 ★', dialog)
  await dialog.getByText('★★★★★ Quiet now').waitFor()
  await press('Close', dialog.locator('footer'))
  // A closed ticket takes no more messages, so its field goes away. Waiting for that also keeps
  // Done from being pressed too early.
  await dialog.getByLabel('Message').waitFor({ state: 'detached' })
  await press('Done', dialog)
  await page.getByText('No tickets').or(page.getByText('Nothing here matches.')).waitFor()

  await begin('Spare filter')
  await press('Done', dialog)
  await row('TCK-1002').click({ button: 'right' })
  await page.locator('.rowmenu').getByText('Delete', { exact: true }).click()
  await press('Delete', dialog)
  // TCK-1002 has just been deleted. Counting the tickets that are left would give its number out
  // again, but this one must become TCK-1003.
  await begin('Price of a filter')
  await press('Done', dialog)
  await row('TCK-1003').getByText('Price of a filter').waitFor()

  await openScreen(page, 'Reports')
  await page.getByText('Support tickets & satisfaction').first().click()
  // Only the last rating counts: with the 2 stars from before the reopening, it would not be 100%.
  await page.getByText('1 rated · 100% gave 4 or 5 stars (CSAT).').waitFor()
  const total = await page.locator('#main tfoot').last().innerText()
  expect(total.split(/\s+/).slice(0, 4)).toEqual(['Total', '2', '1', '0'])
})
