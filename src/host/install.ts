import { spawn } from 'node:child_process'
import { cp, mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { changeConfig, readConfig } from './config'
import { ask, tell } from './dialogs/dialogs'
import { APPS, PROGRAM, windowsFolder } from './folders'
import { powershell } from './powershell'
import { closeWindow, leavePage } from './window/window'

declare module './config' {
  interface DesktopConfig {
    /** Whether the installed program has made its shortcuts. */
    shortcutsMade?: boolean
    /** The user doesn't want to be asked again. */
    noInstall?: boolean
  }
}

const NAME = 'Quarlo ERP'
const HERE = resolve(PROGRAM, '..')
const INSTALLED = join(process.env.LOCALAPPDATA || APPS, 'Programs', NAME)
const START_MENU = join(APPS, 'Microsoft', 'Windows', 'Start Menu', 'Programs')

/** What Node.js is told to start the program, in its folder. */
const START = ['dist/quarlo.mjs']

/**
 * Offers to install the program, unless it is or the user doesn't want it. Answers whether the installed one takes
 * over: this one closes then.
 */
export async function maybeInstall(): Promise<boolean> {
  if (process.platform !== 'win32') return false
  const { shortcutsMade, noInstall } = await readConfig()
  if (HERE.toLowerCase() === INSTALLED.toLowerCase()) {
    if (!shortcutsMade) await shortcuts(process.execPath, HERE)
    if (!shortcutsMade) await changeConfig({ shortcutsMade: true })
    return false
  }
  if (noInstall) return false
  const answer = await ask({
    title: `Install ${NAME}`,
    message: `Install ${NAME} on this computer?`,
    detail: `It will be copied to your Programs folder with a Desktop and Start-menu shortcut. Your data stays in Documents\\${NAME}.`,
    buttons: ['Install', 'Don’t ask again', 'Run without installing'],
  })
  if (answer === 1) await changeConfig({ noInstall: true })
  if (answer !== 0) return false
  try {
    await install()
  } catch (error) {
    await ask({ title: 'Install failed', message: (error as Error).message, buttons: ['OK'], warning: true })
    return false
  }
  await ask({
    title: 'Installed',
    message: `${NAME} is installed.`,
    detail: 'Open it any time from the Desktop or Start menu. You can delete the downloaded folder.',
    buttons: ['OK'],
  })
  if (!(await leavePage())) return false
  // Two can't work with the same data.
  process.on('exit', () =>
    spawn(join(INSTALLED, 'node.exe'), START, { cwd: INSTALLED, detached: true, stdio: 'ignore' }),
  )
  closeWindow()
  return true
}

async function install() {
  await copyProgram(INSTALLED)
  const node = join(INSTALLED, 'node.exe')
  const made = await shortcuts(node, INSTALLED)
  // Nothing else starts it.
  if (!made.length) throw new Error('No shortcut could be made.')
  const script = join(INSTALLED, `Uninstall ${NAME}.cmd`)
  const uninstall = join(START_MENU, `Uninstall ${NAME}.lnk`)
  await writeFile(script, uninstallScript([...made, uninstall], INSTALLED))
  await makeShortcut(uninstall, script, INSTALLED).catch(console.error)
  await changeConfig({ shortcutsMade: true })
}

/** Copies what the program needs to run, with the Node.js that runs it now. */
export async function copyProgram(to: string, from = HERE) {
  // The rest is in the program's own files.
  for (const part of ['dist', join('node_modules', '@napi-rs')])
    await cp(join(from, part), join(to, part), { recursive: true })
  await cp(process.execPath, join(to, process.platform === 'win32' ? 'node.exe' : 'node'))
}

/** Puts the program on the Desktop and into the Start menu. Answers where it could. */
export async function shortcuts(node: string, folder: string): Promise<string[]> {
  const desktop = windowsFolder('Desktop', join(homedir(), 'Desktop'))
  const paths = [desktop, START_MENU].map(place => join(place, `${NAME}.lnk`))
  const made: string[] = []
  for (const path of paths) await makeShortcut(path, node, folder, LAUNCHER).then(() => made.push(path), console.error)
  return made
}

/**
 * Node.js writes into a window of its own. So it starts small, starts another one without that window, and is gone.
 */
export const LAUNCHER = `-e "require('child_process').spawn(process.execPath,['${START}'],{detached:true,stdio:'ignore'}).unref()"`

const SHORTCUT = `
  $link = (New-Object -ComObject WScript.Shell).CreateShortcut($env:LINK);
  $link.TargetPath = $env:TARGET;
  $link.Arguments = $env:ARGUMENTS;
  $link.WorkingDirectory = $env:FOLDER;
  $link.IconLocation = $env:TARGET + ',0';
  $link.Description = $env:ABOUT;
  if ($env:ARGUMENTS) { $link.WindowStyle = 7 }
  $link.Save()`

async function makeShortcut(path: string, target: string, folder: string, args = '') {
  await mkdir(dirname(path), { recursive: true })
  const about = `${NAME} – billing, accounts, stock & payroll`
  await powershell(SHORTCUT, { LINK: path, TARGET: target, FOLDER: folder, ARGUMENTS: args, ABOUT: about })
}

/** The File menu's way to a shortcut. */
export async function createShortcut() {
  const made = await shortcuts(process.execPath, HERE)
  await tell(made.length ? 'Shortcut created on your Desktop and Start menu.' : 'No shortcut could be made.')
}

/** The File menu's way to install: the user changed his mind. */
export async function installHere() {
  await changeConfig({ noInstall: undefined })
  await maybeInstall()
}

/** A script that removes shortcuts and the program. The data is elsewhere, and stays. */
export function uninstallScript(shortcuts: string[], folder: string): string {
  const quoted = (path: string) => `"${path.replaceAll('%', '%%')}"`
  return [
    '@echo off',
    // Names in other alphabets follow.
    'chcp 65001 >nul',
    `echo Removing ${NAME} (your data in Documents\\${NAME} is kept)...`,
    'timeout /t 2 /nobreak >nul',
    ...shortcuts.map(path => `del ${quoted(path)} 2>nul`),
    'cd /d "%TEMP%"',
    // The script goes with its folder: there is no next line to read.
    `rmdir /s /q ${quoted(folder)} & exit`,
    '',
  ].join('\r\n')
}
