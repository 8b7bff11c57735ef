import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
const documents = join(home, 'Documents')
const shown = join(home, 'shown')
mkdirSync(documents)
process.env.HOME = home
// A file manager that writes down what it is asked to show.
writeFileSync(join(home, 'dbus-send'), `#!/bin/sh\necho "$@" >> "${shown}"`, { mode: 0o755 })
process.env.PATH = `${home}:${process.env.PATH}`
afterAll(() => rmSync(home, { recursive: true }))

const { chooseNewFile } = vi.hoisted(() => ({ chooseNewFile: vi.fn(async (path: string) => path) }))
vi.mock('./dialogs', () => ({ chooseNewFile }))
const { saveFile } = await import('./exports')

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
  await expect.poll(() => existsSync(shown) && readFileSync(shown, 'utf8')).toContain('/Documents/a%2C%20b.txt string:')
})

test('a file that can’t be saved leaves nothing behind', async () => {
  const before = readdirSync(documents)
  chooseNewFile.mockResolvedValueOnce('')
  expect(await saveFile('never.txt', Buffer.from('x'))).toBe('')
  chooseNewFile.mockResolvedValueOnce(documents)
  await expect(saveFile('never.txt', Buffer.from('x'))).rejects.toThrow('EISDIR')
  expect(readdirSync(documents)).toEqual(before)
  expect(existsSync(`${documents}.tmp`)).toBe(false)
})
