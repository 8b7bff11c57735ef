// Installs the packages that the lock file names, unless it did so before.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'

const wanted = 'package-lock.json'
const installed = 'node_modules/.installed.json'

if (!existsSync(installed) || readFileSync(installed, 'utf8') !== readFileSync(wanted, 'utf8')) {
  console.log('Installing what the program needs. That takes a minute, and happens only once…')
  execSync('npm ci --no-audit --no-fund --loglevel=error --no-update-notifier', { stdio: 'inherit' })
  copyFileSync(wanted, installed)
}
