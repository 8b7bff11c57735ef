/*
 * Runs saving and exporting against a throwaway home folder, where two shell scripts answer in
 * place of the file dialog and the file manager's message bus. The tests share the Documents
 * folder, the saved choices and the folders chosen so far, so their order matters.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
const documents = join(home, 'Documents')
const shown = join(home, 'shown')
mkdirSync(documents)
process.env.HOME = home
const program = (name: string, script: string) =>
  writeFileSync(join(home, name), `#!/bin/sh\n${script}`, { mode: 0o755 })
// A user who takes the name that the dialog offers, unless he doesn't want the file.
program('zenity', `for last; do :; done; case "$last" in *unwanted*) exit 1;; esac; echo "\${last#--filename=}"`)
program('dbus-send', `echo "$@" >> "${shown}"`)
process.env.PATH = `${home}:${process.env.PATH}`
afterAll(() => rmSync(home, { recursive: true }))

/**
 * folders.ts asks for the home folder while it loads. A static import would run before the lines
 * above and find the real one.
 */
const { chooseExportFolder, exportFile, quickExport, saveFile } = await import('./exports')

// Each of `<`, `>` and `?` becomes one underscore. `con` gets one only when a dot or the end
// follows, so `Contract.pdf` stays as it is.
test.each([
  ['Q1 <draft>?.pdf', 'Q1 _draft__.pdf'],
  ['../up\\down/price list.xlsx', 'price list.xlsx'],
  ['Al Noor Co. ', 'Al Noor Co'],
  ['con.2026.pdf', 'con_.2026.pdf'],
  ['Contract.pdf', 'Contract.pdf'],
  ['..', 'file'],
  ['', 'file'],
])('%o is saved as %s', async (name, saved) => {
  expect(await saveFile(name, Buffer.from(name))).toBe(saved)
  expect(readFileSync(join(documents, saved), 'utf8')).toBe(name)
})

test('a saved file is shown in its folder', async () => {
  await saveFile('a, b.txt', Buffer.from('x'))
  // saveFile answers without waiting for showFile, so the script may write its note later.
  await expect.poll(() => existsSync(shown) && readFileSync(shown, 'utf8')).toContain('/Documents/a%2C%20b.txt string:')
})

test('a file that isn’t saved leaves nothing behind', async () => {
  mkdirSync(join(documents, 'folder'))
  const before = readdirSync(documents)
  expect(await saveFile('unwanted.txt', Buffer.from('x'))).toBe('')
  // A file can't take the place of a folder. EISDIR counts as lasting, so this fails at once
  // instead of after five seconds of retries, and the draft is removed.
  await expect(saveFile('folder', Buffer.from('x'))).rejects.toThrow('EISDIR')
  expect(readdirSync(documents)).toEqual(before)
})

test('PDFs go without a question only into a folder that the user chose', async () => {
  const choose = (dir: string) => quickExport({ dir, overwrite: true, onPrint: false })
  await expect(choose(home)).rejects.toThrow('Choose the folder again')
  expect(await exportFile('Invoice 7', Buffer.from('x'))).toBe('')
  const folder = await chooseExportFolder()
  await choose(folder)
  expect(await exportFile('Invoice 7', Buffer.from('x'))).toBe(join(documents, 'Invoice 7.pdf'))
  await expect(choose(home)).rejects.toThrow('Choose the folder again')
  await choose('')
  expect(await exportFile('Invoice 8', Buffer.from('x'))).toBe('')
})

test('each user has a folder and choices of his own', async () => {
  const folder = await chooseExportFolder()
  const usual = { dir: folder, overwrite: true, onPrint: true }
  await quickExport(usual)
  expect(await quickExport(undefined, 'admin')).toEqual({ ...usual, onPrint: false })
  await quickExport({ dir: '', overwrite: false, onPrint: true }, 'cashier')
  // The cashier's own entry replaces the usual one as a whole, and saving it leaves the usual one
  // as it was.
  expect([await quickExport(), await exportFile('Invoice 9', Buffer.from('x'), 'cashier')]).toEqual([usual, ''])
  expect(await exportFile('Invoice 9', Buffer.from('x'), 'admin')).toBe(join(documents, 'Invoice 9.pdf'))
})
