import { execFile } from 'node:child_process'
import { join, resolve } from 'node:path'
import { powershell } from '../powershell'

/** What the user shall choose. */
export interface Wish {
  what: 'folder' | 'file' | 'new file'
  title: string
  /** The folder to start in. */
  folder: string
  /** Of a new file. */
  name?: string
  /** Of the files to choose from, ".json" for one. */
  ending?: string
}

/** The system's dialogs. Each answers a path, or an empty text when the user changed his mind, and fails when it can't be shown. */
const SYSTEMS: Partial<Record<NodeJS.Platform, ((wish: Wish) => Promise<string>)[]>> = {
  linux: [zenity, kdialog],
  darwin: [appleScript],
  win32: [windowsForms],
}

/** Asks with a dialog of the system. Answers nothing when there is none. */
export async function askSystem(wish: Wish): Promise<string | undefined> {
  for (const show of SYSTEMS[process.platform] ?? []) {
    try {
      const path = await show(wish)
      return path && resolve(path)
    } catch (error) {
      // Many computers have only one of them, or none.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.error('No dialog of the system:', error)
    }
  }
}

/** Runs a program without a shell: nothing in a name is taken for a command. */
const run = (exe: string, args: string[]) =>
  new Promise<string>((done, failed) => {
    const dialog = execFile(exe, args, (error, stdout, stderr) => {
      process.off('exit', close)
      // The user's "Cancel" and a missing screen end the programs of Linux alike.
      if (!error) done(stdout.replace(/\n$/, ''))
      else if (error.code === 1 && process.platform === 'linux' && !stderr.includes('open display')) done('')
      else failed(error)
    })
    const close = () => dialog.kill()
    process.on('exit', close)
  })

function zenity({ what, title, folder, name = '', ending }: Wish) {
  const kind = {
    folder: ['--directory'],
    file: [`--file-filter=*${ending}`],
    'new file': ['--save', '--confirm-overwrite'],
  }
  return run('zenity', ['--file-selection', ...kind[what], `--title=${title}`, `--filename=${join(folder, '/', name)}`])
}

function kdialog({ what, title, folder, name = '', ending }: Wish) {
  const kind = {
    folder: ['--getexistingdirectory', folder],
    file: ['--getopenfilename', folder, `*${ending}`],
    'new file': ['--getsavefilename', join(folder, name)],
  }
  return run('kdialog', ['--title', title, ...kind[what]])
}

function appleScript({ what, title, folder, name = '', ending = '' }: Wish) {
  const kind = {
    folder: 'choose folder with prompt title',
    file: 'choose file with prompt title of type {detail}',
    'new file': 'choose file name with prompt title default name detail',
  }
  const script = `on run {title, place, detail}
    activate
    try
      return POSIX path of (${kind[what]} default location POSIX file place)
    on error number -128
      return ""
    end try
  end run`
  return run('osascript', ['-e', script, title, folder, name || ending.slice(1)])
}

function windowsForms({ what, title, folder, name = '', ending }: Wish) {
  const kind = {
    folder: 'FolderBrowserDialog -Property @{ Description = $env:TITLE; SelectedPath = $env:FOLDER }',
    file: 'OpenFileDialog -Property @{ Title = $env:TITLE; InitialDirectory = $env:FOLDER; Filter = $env:FILTER }',
    'new file':
      'SaveFileDialog -Property @{ Title = $env:TITLE; InitialDirectory = $env:FOLDER; FileName = $env:NAME }',
  }
  // The first window of a hidden program stays hidden, and the dialog needs one to be in front of.
  const script = `Add-Type -AssemblyName System.Windows.Forms;
    $front = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 };
    $front.Show();
    $dialog = New-Object Windows.Forms.${kind[what]};
    if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Write($dialog.${what === 'folder' ? 'SelectedPath' : 'FileName'}) }`
  return powershell(script, { TITLE: title, FOLDER: folder, NAME: name, FILTER: `*${ending}|*${ending}` })
}
