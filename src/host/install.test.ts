/*
 * Tries the parts of installing that don't need Windows: making shortcuts with a shell script in
 * place of PowerShell, the text of the uninstall script, and reading an answer of the registry.
 * HOME is set before the modules load, because they work out their paths at that moment.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
const note = join(home, 'note')
afterAll(() => rmSync(home, { recursive: true }))

vi.stubEnv('HOME', home)
vi.stubEnv('SystemRoot', home)
const { folderIn } = await import('./folders')
const { shortcuts, uninstallScript } = await import('./install')

test('shortcuts start the program without a window for its output, whatever its folder is called', async () => {
  const tools = join(home, 'System32', 'WindowsPowerShell', 'v1.0')
  mkdirSync(tools, { recursive: true })
  // The shell fills these in from the environment that makeShortcut passes. Each run appends to
  // the note, so it ends up with both shortcuts.
  const values = '$LINK|$TARGET|$ARGUMENTS|$FOLDER|$ABOUT'
  writeFileSync(join(tools, 'powershell.exe'), `#!/bin/sh\nprintf '%s\\n' "${values}|$4" >> '${note}'\n`, {
    mode: 0o755,
  })
  // In a PowerShell script the apostrophe could end a quoted string and `$(x)` could be run, so
  // this name shows whether it arrives untouched.
  const folder = `C:\\Users\\Amal's $(x)\\Programs`
  const made = await shortcuts(`${folder}\\node.exe`, folder)
  expect(made.map(path => path.slice(home.length + 1))).toEqual([
    'Desktop/Quarlo ERP.lnk',
    '.config/Microsoft/Windows/Start Menu/Programs/Quarlo ERP.lnk',
  ])
  const launcher =
    "-e \"require('child_process').spawn(process.execPath,['dist/quarlo.mjs'],{detached:true,stdio:'ignore'}).unref()\""
  const about = 'Quarlo ERP – billing, accounts, stock & payroll'
  const asked = readFileSync(note, 'utf8')
  for (const path of made) expect(asked).toContain([path, `${folder}\\node.exe`, launcher, folder, about].join('|'))
  // The names come beside the script, never in it.
  expect(asked.split('|').at(-1)).not.toContain('Amal')
})

test('the uninstall script removes the program and its shortcuts, and nothing else', () => {
  // A batch file reads `%%` as one percent sign, so `100%` in the folder's name comes out doubled,
  // while `%TEMP%` stays single to be filled in.
  expect(uninstallScript(['D:\\سطح\\Quarlo ERP.lnk'], 'C:\\100% Amal\\Programs\\Quarlo ERP').split('\r\n')).toEqual([
    '@echo off',
    'chcp 65001 >nul',
    'echo Removing Quarlo ERP (your data in Documents\\Quarlo ERP is kept)...',
    'timeout /t 2 /nobreak >nul',
    'del "D:\\سطح\\Quarlo ERP.lnk" 2>nul',
    'cd /d "%TEMP%"',
    'rmdir /s /q "C:\\100%% Amal\\Programs\\Quarlo ERP" & exit',
    '',
  ])
})

test('Windows tells where the documents are', () => {
  vi.stubEnv('OneDrive', 'D:\\Amal & Co')
  const answer = (value: string) =>
    `\r\nHKEY_CURRENT_USER\\Software\r\n    Personal    REG_EXPAND_SZ    ${value}\r\n\r\n`
  // `%OneDrive%` gives way to the value set above. Its blanks and `&` stay, and the line breaks
  // after the answer are cut off.
  expect(folderIn(answer('%OneDrive%\\My documents'))).toBe('D:\\Amal & Co\\My documents')
  expect(folderIn(answer('\\\\server\\Amal'))).toBe('\\\\server\\Amal')
  expect(folderIn('')).toBeUndefined()
})
