import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

/**
 * Runs a script of Windows and answers what it writes. What it works with comes as variables, never inside the script:
 * so no name is taken for a command.
 */
export async function powershell(script: string, values: Record<string, string> = {}): Promise<string> {
  const exe = join(process.env.SystemRoot ?? '', 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
  const whole = `$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false; ${script}`
  const { stdout } = await run(exe, ['-NoProfile', '-STA', '-Command', whole], {
    env: { ...process.env, ...values },
    windowsHide: true,
  })
  return stdout.trim()
}
