/*
 * Checks how the dialogs start the programs of a Linux desktop, by putting shell scripts named
 * zenity and kdialog where the real ones would be found. Each script writes its arguments to a
 * note, one per line, and then answers, cancels or fails as the test wants.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'

const home = mkdtempSync(join(tmpdir(), 'quarlo-'))
const folder = join(home, 'Documents')
const strange = join(folder, '--x $(touch y); "z"')
const note = join(home, 'note')
mkdirSync(strange, { recursive: true })
afterAll(() => rmSync(home, { recursive: true }))

vi.stubEnv('HOME', home)
// Only the scripts written here can be found, so no real dialog opens.
vi.stubEnv('PATH', home)
const { chooseFile, chooseFolder, chooseNewFile } = await import('./dialogs')

/** A dialog program that notes what it is asked, and does what a user would make it do. */
const program = (name: string, does: string) =>
  writeFileSync(join(home, name), `#!/bin/sh\nprintf '%s\\n' "$@" > '${note}'\n${does}\n`, { mode: 0o755 })

/**
 * Ends with code 1 just as a cancelled dialog does; the words on stderr alone tell the two apart.
 */
const NO_SCREEN = 'echo "Gtk-WARNING **: cannot open display:" >&2; exit 1'

/**
 * The folder "gone" doesn't exist, so the last wish is expected to start one level up, in
 * Documents.
 */
const wishes: [() => Promise<string>, zenity: string[], kdialog: string[]][] = [
  [
    () => chooseFolder('Data'),
    ['--file-selection', '--directory', '--title=Data', `--filename=${folder}/`],
    ['--title', 'Data', '--getexistingdirectory', folder],
  ],
  [
    () => chooseFile('Restore', strange, '.json'),
    ['--file-selection', '--file-filter=*.json', '--title=Restore', `--filename=${strange}/`],
    ['--title', 'Restore', '--getopenfilename', strange, '*.json'],
  ],
  [
    () => chooseNewFile(join(folder, 'gone', '$(x).pdf')),
    ['--file-selection', '--save', '--confirm-overwrite', '--title=Save as', `--filename=${folder}/$(x).pdf`],
    ['--title', 'Save as', '--getsavefilename', `${folder}/$(x).pdf`],
  ],
]

test('the user chooses in a dialog of the system, and no name is taken for a command', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  program('kdialog', `echo '${strange}'`)
  for (const [choose, zenity, kdialog] of wishes) {
    const asked = () => readFileSync(note, 'utf8').trimEnd().split('\n')
    program('zenity', `echo '${strange}'`)
    expect([await choose(), asked()]).toEqual([strange, zenity])
    program('zenity', 'exit 1')
    // Had kdialog been asked after the cancel, its arguments would have replaced zenity's in the
    // note.
    expect([await choose(), asked()]).toEqual(['', zenity])
    program('zenity', NO_SCREEN)
    expect([await choose(), asked()]).toEqual([strange, kdialog])
  }
})
