// Installs the packages that the lock file names, unless it did so before.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'

const wanted = 'package-lock.json'
const installed = 'node_modules/.installed.json'

if (!existsSync(installed) || readFileSync(installed, 'utf8') !== readFileSync(wanted, 'utf8')) {
  execSync('npm ci --no-audit --no-fund', { stdio: 'inherit' })
  copyFileSync(wanted, installed)
}
