/*
 * Moves the data of a running program to another folder through the file dialog, then has its
 * copies kept in a second one. A script answers for the dialog with the path in the file `choice`,
 * so each step writes that path before it calls the program. After the move, `shared` is the data
 * folder that the later steps build on.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { asked, newHome, start, storeOf } from './desktop'

const currentIn = (folder: string) => JSON.parse(readFileSync(join(folder, 'quarlo-data.json'), 'utf8')).meta.current

test('the data moves to another folder, and its copies to a second one', async () => {
  const { home, path, folder, dataFile, write, replace } = newHome()
  const [shared, torn, stick] = ['shared', 'torn', 'stick'].map(name => path(name)) as [string, string, string]
  for (const folder of [shared, stick]) mkdirSync(folder)
  write(join(torn, 'quarlo-data.json'), '{"torn')
  write(dataFile, storeOf(['Amal', 'Bashir']))

  // The system's dialog, in which somebody chooses what stands in a file.
  replace('zenity', 'cat "$HOME/choice"')
  const { page } = await start(home)
  const told = async () => {
    await asked(page)
    await page.keyboard.press('Enter')
  }

  await page.locator('#wsSel').selectOption('Bashir')
  write(path('choice'), shared)
  // Not awaited, as the call can't finish before `told` has answered the question.
  page.evaluate(() => globalThis.desktop?.chooseFolder()).catch(() => {})
  await told()
  await expect.poll(() => currentIn(shared)).toBe('Bashir')
  await page.locator('#wsSel').selectOption('Amal')
  await expect.poll(() => currentIn(shared)).toBe('Amal')
  // The old folder keeps its state from the move, and later changes go only to the new one.
  expect(currentIn(folder)).toBe('Bashir')

  // With a folder that can't be opened, the program would never start again.
  write(path('choice'), torn)
  const damaged = page.evaluate(() => globalThis.desktop?.chooseFolder())
  await told()
  expect(await damaged).toBe('')

  write(path('choice'), join(shared, 'backups'))
  const inside = page.evaluate(() => globalThis.desktop?.backupMirror(false))
  await told()
  // An empty answer means that the folder was refused, here because it lies inside the data
  // folder.
  expect(await inside).toBe('')
  write(path('choice'), stick)
  expect(await page.evaluate(() => globalThis.desktop?.backupMirror(false))).toBe(stick)
  expect(readdirSync(stick)).toEqual([expect.stringMatching(/-manual\.json$/)])
})
