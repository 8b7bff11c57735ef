/*
 * Puts the data file and the settings into the states that can go wrong in use: very large, on a
 * full disk, read-only, shared, out of reach or torn. Each test prepares a home, starts the built
 * program and compares what the window shows with what is on the disk. The company that is open
 * serves as the smallest change: choosing another one must end up as `meta.current` in the file.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { draftOf } from '../src/host/files'
import { asked, newHome, type Program, start, storeOf } from './desktop'
import { openScreen } from './screens'

const names = ['Amal', 'Bashir']
/** A store with two companies, of which one is open. */
const storeWith = (current: string, docs: object[] = []) => storeOf(names, { current }, { docs })

/** The company that was open when a file was written. */
const currentIn = (file: string) => JSON.parse(readFileSync(file, 'utf8')).meta.current

/**
 * `storeOf` uses a company's name as its id too, so the name also works as the value of the list.
 */
const open = ({ page }: Program, name: string) => page.locator('#wsSel').selectOption(name)
const shown = ({ page }: Program) => page.locator('#wsSel').inputValue()

test('a change in a large company is in the file when the window is closed at once, and nothing else has changed', async () => {
  const { home, dataFile, write } = newHome()
  const line = { desc: 'Cement 50 kg – أسمنت', qty: 12, price: 14.75, tax: 5 }
  const documents = Array.from({ length: 50_000 }, (_, at) => ({
    id: `doc${at}`,
    type: 'tax_invoice',
    number: `INV-${at}`,
    date: '2026-03-14',
    lines: [line, line, line],
  }))
  write(dataFile, storeWith('Amal', documents))
  const program = await start(home)
  // Each of these changes is awaited in the file. The next one, to Bashir, is not: the window
  // closes right behind it, and the save must still be finished.
  for (const name of ['Bashir', 'Amal']) {
    await open(program, name)
    await expect.poll(() => currentIn(dataFile), { timeout: 60_000 }).toBe(name)
  }
  await open(program, 'Bashir')
  // With `runBeforeUnload` the page may object to being closed, and the call returns before the
  // page is gone. So the end of the host is what counts.
  await program.page.close({ runBeforeUnload: true })
  expect(await program.ended).toBe(0)
  const { meta, cos } = JSON.parse(readFileSync(dataFile, 'utf8'))
  expect([meta.current, cos.Amal.docs.length, cos.Bashir.docs]).toEqual(['Bashir', 50_000, cos.Amal.docs])
  // `toMatchObject` lets the program add fields of its own, but each field that was written must
  // be unchanged.
  expect(cos.Amal.docs[49_999]).toMatchObject(documents[49_999] as object)
}, 180_000)

test('a full disk loses nothing: the file stays as it was, and whoever closes the window is asked', async () => {
  const { home, settings, dataFile, write } = newHome()
  write(dataFile, storeWith('Amal'))
  const program = await start(home)
  await program.page.locator('#wsSel').waitFor()
  // The program clears away what it couldn't finish.
  const draft = draftOf(dataFile, settings)
  // Every write to `/dev/full` fails for want of space. The link stands where the program writes
  // its draft, and is put back within about 10 ms whenever it has been cleared away.
  const full = setInterval(() => existsSync(draft) || symlinkSync('/dev/full', draft), 10)
  await open(program, 'Bashir')
  await program.page.locator('#unsaved', { hasText: 'The disk is full' }).waitFor()
  await program.page.close({ runBeforeUnload: true })
  await new Promise(goOn => setTimeout(goOn, 1000))
  // An exit code of null means that the host still runs: the window was not simply closed with a
  // change unsaved.
  expect([program.host.exitCode, currentIn(dataFile)]).toEqual([null, 'Amal'])
  await program.page.keyboard.press('Enter')
  // The timer has to stop first, or it would put the link back. Then the disk has room again, and
  // the change to Bashir must reach the file without being made anew.
  clearInterval(full)
  rmSync(draft, { force: true })
  await expect.poll(() => currentIn(dataFile), { timeout: 20_000 }).toBe('Bashir')
  await program.end()
})

test('a folder that can only be read keeps nothing, and the program says so', async () => {
  const { home, settings, write } = newHome()
  // The kernel takes no new files in this folder, not even from root, so the test also holds where
  // it runs as root.
  write(join(settings, 'config.json'), JSON.stringify({ dataDir: '/sys/kernel' }))
  const { page, host, end } = await start(home)
  await page.locator('#unsaved', { hasText: 'Could not save data file: This user may not do that' }).waitFor()
  await page.close({ runBeforeUnload: true })
  await asked(page)
  expect(host.exitCode).toBeNull()
  // Nothing can be saved here and a question is still open, so it ends with a signal that the
  // program can't put off.
  await end('SIGKILL')
})

test('two computers work with one folder: who comes back to his window goes on with what the other saved', async () => {
  const [amal, bashir] = [newHome(), newHome()]
  const folder = amal.path('shared')
  amal.write(join(folder, 'quarlo-data.json'), storeOf(names, {}, { customers: [] }))
  for (const { settings, write } of [amal, bashir])
    write(join(settings, 'config.json'), JSON.stringify({ dataDir: folder }))
  const [first, second] = [await start(amal.home), await start(bashir.home)]
  const customers = () => {
    const { cos } = JSON.parse(readFileSync(join(folder, 'quarlo-data.json'), 'utf8'))
    return cos.Amal.customers.map(({ name }: { name: string }) => name)
  }
  // Adds a customer as somebody who just came back to his window. The `focus` event is sent by
  // hand, as nobody really changes windows here. Before adding, it waits until the list shows
  // everyone in the file: at the third call Chand and Dawud, of whom the other computer added the
  // second.
  async function add({ page }: Program, name: string) {
    await openScreen(page, 'Customer List')
    await page.evaluate(() => dispatchEvent(new Event('focus')))
    for (const other of customers()) await page.locator('td', { hasText: other }).waitFor()
    await page.getByRole('button', { name: '+ Add customer' }).first().click()
    await page.getByRole('dialog').getByLabel('Name', { exact: true }).fill(name)
    await page.keyboard.press('Control+S')
    await expect.poll(customers).toContain(name)
  }
  await add(first, 'Chand')
  await add(second, 'Dawud')
  await add(first, 'Eman')
  // If a window saved over the other's work, a name would be missing here.
  expect(customers()).toEqual(['Chand', 'Dawud', 'Eman'])
  await Promise.all([first.end(), second.end()])
})

test('where the data can’t be reached, the program waits and writes nothing', async () => {
  const { home, path, settings, write } = newHome()
  const folder = path('drive', 'books')
  write(join(settings, 'config.json'), JSON.stringify({ dataDir: folder, lastBackup: 1 }))
  const program = await start(home)
  await program.page.getByText('isn’t there').waitFor()
  await program.page.getByText('Choose folder').waitFor()
  // Creating the folder would be wrong: the data would seem to be gone and a new, empty store
  // would begin in their place.
  expect(existsSync(folder)).toBe(false)
  // The place of a drive that isn't connected.
  mkdirSync(folder, { recursive: true })
  await program.page.getByText('Try again').click()
  await program.page.getByText('holds no data any more').waitFor()
  // An empty folder isn't taken for a new beginning either. Not even a draft may be left in it.
  expect(readdirSync(folder)).toEqual([])
  write(join(folder, 'quarlo-data.json'), storeWith('Bashir'))
  await program.page.getByText('Try again').click()
  expect(await shown(program)).toBe('Bashir')
  await program.end()
})

test('damaged data are recovered in the folder of an earlier version, and stay there', async () => {
  const { home, path, folder, write } = newHome()
  // Not the folder that `newHome` names as the usual one. The check at the end shows that the
  // usual one wasn't even created.
  const earlier = path('Documents', 'Quarlo Books')
  write(join(earlier, 'quarlo-data.json'), '{"torn')
  write(join(earlier, 'backups', 'backup-2020-01-01-00-00-00.json'), storeWith('Bashir'))
  const program = await start(home)
  // The program asks before it takes the backup, and Enter agrees.
  await asked(program.page)
  await program.page.keyboard.press('Enter')
  expect(await shown(program)).toBe('Bashir')
  await program.end()
  expect([currentIn(join(earlier, 'quarlo-data.json')), existsSync(folder)]).toEqual(['Bashir', false])
})

test('damaged settings fall back to the ones before, and without any the program leaves all as it is', async () => {
  const { home, path, settings, write } = newHome()
  const [config, before] = ['config.json', 'config.prev.json'].map(name => join(settings, name)) as [string, string]
  write(join(path('books'), 'quarlo-data.json'), storeWith('Bashir'))
  write(before, JSON.stringify({ dataDir: path('books') }))
  write(config, '{"dataDir":')
  const program = await start(home)
  expect(await shown(program)).toBe('Bashir')
  await program.end()
  // Both are damaged only after the first run has ended, so that nothing of that run can write
  // over them.
  for (const file of [config, before]) write(file, '{"dataDir":')
  const { page, ended } = await start(home)
  await new Promise(goOn => setTimeout(goOn, 1000))
  await page.keyboard.press('Enter')
  // It ends with code 1, and the damaged text is still there as it was, to be repaired by hand.
  expect([await ended, readFileSync(config, 'utf8')]).toEqual([1, '{"dataDir":'])
})
