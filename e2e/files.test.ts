/*
 * Checks what the program does with files, links and hosts outside its own page, and the summary
 * it gives to AI assistants. All tests share one home and one running page, so settings, folders
 * and approvals last from one test to the next, and a test clears away what would disturb a later
 * one. Commands of the system are replaced by small scripts before the start, which lets the tests
 * see what was opened and answer dialogs without a desktop. Most calls go through the bridge in
 * the page, and the results are compared with the files on disk.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { expect, test } from 'vitest'
import type { DesktopBridge } from '../src/core/host'
import { asked, newHome, start, TAKE_OFFERED } from './desktop'
import { openScreen } from './screens'

/**
 * Only a type for the compiler. The callbacks of evaluate run in the page, where this global
 * exists.
 */
declare const desktop: DesktopBridge

const { home, path, settings, write, replace } = newHome()
const opened = path('opened')
// What the user opens links with here writes them down.
replace('xdg-open', `echo "$1" >> "${opened}"`)
// There is no file manager that could show a file.
replace('dbus-send', 'exit 1')
replace('zenity', TAKE_OFFERED)
const exports = path('USB stick')
const inbox = path('Invoices')
// Written before the start, so that the program finds both folders in its settings. The one for
// exports does not exist yet.
write(`${settings}/config.json`, JSON.stringify({ inboxDir: inbox, quickExport: { dir: exports } }))
const { page } = await start(home)
await page.locator('#wsSel').waitFor()

test('a list is saved where the user wants it, and shown there', async () => {
  await openScreen(page, 'Customer List')
  await page.getByRole('button', { name: 'Export Excel' }).click()
  await page.getByText(/^Saved customers\.xlsx/).waitFor()
  expect(readdirSync(path('Documents'))).toContain('customers.xlsx')
  // As the file manager can't be asked to show the file, the folder that holds it is opened
  // instead. The script runs as a process of its own, so its output is polled.
  await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toBe(`${path('Documents')}\n`)
  // The test of the links compares this whole file and must not find the folder in it.
  rmSync(opened)
})

test('PDFs go into the folder for exports', async () => {
  const save = (...names: string[]) =>
    page.evaluate(
      names => Promise.all(names.map(name => desktop.exportFile(name, new TextEncoder().encode(name)))),
      names,
    )
  // Without the folder nothing is saved and the answer is empty. The folder isn't made either, or
  // mkdirSync would throw.
  expect(await save('Invoice 7')).toEqual([''])
  mkdirSync(exports)
  // The names are handed over at once. Leading folders are dropped, the ending becomes .pdf, and a
  // name with nothing before the ending becomes file. The first two therefore mean the same file.
  expect(await save('Invoice 7', '../Invoice 7.PDF', '.pdf')).toEqual([
    `${exports}/Invoice 7.pdf`,
    `${exports}/Invoice 7.pdf`,
    `${exports}/file.pdf`,
  ])
  // Each file holds the name it was asked for, so this shows that the second call wrote last.
  expect(readFileSync(`${exports}/Invoice 7.pdf`, 'utf8')).toBe('../Invoice 7.PDF')
  const wishes = { dir: exports, overwrite: false, onPrint: true }
  expect(await page.evaluate(wishes => desktop.quickExport(wishes), wishes)).toEqual(wishes)
  expect(await page.evaluate(() => desktop.quickExport())).toEqual(wishes)
  // With overwriting off, even two calls at the same time get numbers of their own, (1) and (2).
  await save('Invoice 7', 'Invoice 7')
  expect(readdirSync(exports).sort()).toEqual(['Invoice 7 (1).pdf', 'Invoice 7 (2).pdf', 'Invoice 7.pdf', 'file.pdf'])
})

test('invoices are read from the inbox and put aside', async () => {
  const scan = () => page.evaluate(dir => desktop.scanInbox(dir), inbox)
  // Answers whether the file was moved. The size has to match the one that was scanned, so that a
  // newer file of the same name stays where it is.
  const done = (name: string, size: number, dir = inbox) =>
    page.evaluate(([dir, name, size]) => desktop.inboxDone(dir, name, size), [dir, name, size] as const)
  expect(await scan()).toEqual({ dir: inbox, files: [], large: [] })
  write(`${inbox}/a.PDF`, 'فاتورة')
  write(`${inbox}/notes.txt`, 'x')
  // A file of this size is only named, not read. The text file and the folder with a PDF name
  // don't appear at all.
  write(`${inbox}/large.pdf`, Buffer.alloc(15_000_001))
  mkdirSync(`${inbox}/folder.pdf`)
  const b64 = Buffer.from('فاتورة').toString('base64')
  // Six Arabic letters take two bytes each in UTF-8, which makes the size 12.
  expect(await scan()).toEqual({ dir: inbox, files: [{ name: 'a.PDF', size: 12, b64 }], large: ['large.pdf'] })
  // Neither one that another has replaced, nor what lies where nobody has chosen a folder.
  expect([await done('a.PDF', 11), await done('a.PDF', 12, home)]).toEqual([false, false])
  expect(await page.evaluate(dir => desktop.scanInbox(dir), home)).toEqual({ dir: '', files: [], large: [] })
  // The second argument names files to leave out.
  expect((await page.evaluate(dir => desktop.scanInbox(dir, ['a.PDF']), inbox)).files).toEqual([])
  const sizes = { 'a.PDF': 12, '..': 0, 'folder.pdf': 0 }
  const moved = [await done('a.PDF', 12)]
  // The first file has already gone, and neither the parent folder nor a folder with a fitting
  // name may be moved.
  for (const [name, size] of Object.entries(sizes)) moved.push(await done(name, size))
  expect(moved).toEqual([true, false, false, false])
  write(`${inbox}/a.PDF`, 'another')
  // The name is taken among the processed ones by now, so this file gets thirteen digits in front
  // and the older one stays.
  expect(await done('a.PDF', 7)).toBe(true)
  expect(readdirSync(`${inbox}/Processed`).sort()).toEqual([expect.stringMatching(/^\d{13}-a\.PDF$/), 'a.PDF'])

  for (let number = 0; number < 41; number++) write(`${inbox}/${number}.xml`, 'x')
  const { files } = await scan()
  // The folder and the large file may be among the forty.
  expect([38, 39, 40]).toContain(files.length)
  for (const { name, size } of files) await done(name, size)

  // Many large ones come one after the other.
  for (const name of ['1.png', '2.png']) write(`${inbox}/${name}`, Buffer.alloc(11_000_000))
  // Only the names leave the page, not the contents. Two files of 11 million bytes would each pass
  // alone, but one scan brings just one of them.
  const some = await page.evaluate(async dir => (await desktop.scanInbox(dir)).files.map(({ name }) => name), inbox)
  expect(some.filter(name => name.endsWith('.png'))).toHaveLength(1)
})

test('links open outside, and nothing else does', async () => {
  const links = [
    'https://shop.example/?q="فاتورة 7"',
    'MAILTO:a@b.example?body=a b',
    'tel:+92',
    'whatsapp://send?text=a&b',
  ]
  for (const link of links) expect(await page.evaluate(link => desktop.openLink(link), link)).toBe(true)
  for (const link of ['file:///etc/passwd', 'javascript:alert(1)', '/usr/bin/true', '--help', ''])
    expect(await page.evaluate(link => desktop.openLink(link), link)).toBe(false)
  // A window opened by a script also ends up outside. Void keeps evaluate from handing back the
  // window. The list is sorted because each link starts its own process, and their order isn't
  // fixed.
  await page.evaluate(() => void window.open('https://new.example/'))
  await expect
    .poll(() => readFileSync(opened, 'utf8').trim().split('\n').sort())
    .toEqual([
      'https://new.example/',
      'https://shop.example/?q=%22%D9%81%D8%A7%D8%AA%D9%88%D8%B1%D8%A9%207%22',
      'mailto:a@b.example?body=a%20b',
      'tel:+92',
      'whatsapp://send?text=a&b',
    ])
})

test('only the user allows the program to call a host', async () => {
  const allow = (address: string) => page.evaluate(address => desktop.allowHost(address), address)
  const answered = async (...keys: string[]) => {
    // Not awaited here, because the call returns only after the keys below have answered.
    const allowed = allow('https://ASP.example/invoices')
    await asked(page)
    for (const key of keys) await page.keyboard.press(key)
    return allowed
  }
  const approved = () => JSON.parse(readFileSync(`${settings}/config.json`, 'utf8')).approvedHosts
  // Enter alone refuses, just like Escape, and a refusal leaves nothing in the settings.
  expect([await answered('Enter'), await answered('Escape'), approved()]).toEqual([false, false, undefined])
  // What is kept is the host alone, in small letters and without the path. The next call for it
  // therefore needs no answer.
  expect([await answered('Tab', 'Enter'), approved()]).toEqual([true, ['asp.example']])
  expect(await allow('https://asp.example')).toBe(true)
  await expect(allow('https://192.168.0.10')).rejects.toThrow('This address is not allowed')
  await expect(allow('asp.example')).rejects.toThrow('Use an https:// address')
})

test('AI assistants read a summary of the company as long as the user wants it', async () => {
  const { snap, on } = await page.evaluate(() => desktop.aiConnection())
  expect([snap, on]).toEqual([`${settings}/ai-snapshot.json`, false])
  await openScreen(page, 'Settings')
  await page.getByRole('tab', { name: 'Backup & data' }).click()
  await page.locator('#ai-on').check()
  await page.getByText('AI connection on – summary file written').waitFor()
  await page.getByRole('button', { name: 'How to connect' }).click()
  // The user copies it into the settings of the assistant's program, which starts what stands there.
  const config = JSON.parse(await page.locator('#ai-config').inputValue())
  const assistant = new Client({ name: 'assistant', version: '1' })
  // Starts the server with the command from the settings and talks to it over its standard input
  // and output, as an assistant would.
  await assistant.connect(new StdioClientTransport(config.mcpServers['quarlo-erp']))
  const ask = async (name: string) => {
    const { content } = await assistant.callTool({ name, arguments: {} })
    return (content as [{ text: string }])[0].text
  }
  // No data file was written in this home, so the name to expect is taken from the screen.
  const company = await page.locator('#wsSel option:checked').textContent()
  expect(JSON.parse(await ask('company_summary'))).toMatchObject({ company, currency: 'AED' })
  expect(JSON.parse(await ask('overdue_invoices'))).not.toEqual([])
  await page.getByRole('button', { name: 'Close' }).last().click()
  // A moment after each save, it hears what is new.
  await page.getByRole('tab', { name: 'Company', exact: true }).click()
  await page.getByLabel('Company name').fill('Noor Trading')
  await page.getByLabel('Company name').blur()
  // The assistant stays connected throughout, so the server has to read the file again for each
  // request.
  await expect.poll(async () => JSON.parse(await ask('company_summary')).company).toBe('Noor Trading')
  await page.getByRole('tab', { name: 'Backup & data' }).click()
  await page.locator('#ai-on').uncheck()
  await page.getByText('AI connection off – summary file deleted').waitFor()
  expect([existsSync(snap), await ask('company_summary')]).toEqual([
    false,
    expect.stringMatching('ENOENT|no AI summary'),
  ])
  await assistant.close()
})
