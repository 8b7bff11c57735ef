// Installs what isn't there yet: the packages that the lock file names, and what else a command says that it needs.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'

const wanted = 'package-lock.json'
const installed = 'node_modules/.installed.json'

const works = command => spawnSync(command, { shell: true, stdio: 'ignore' }).status === 0

function run(command) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit', env })
  if (status !== 0) process.exit(status ?? 1)
}

if (!existsSync(installed) || readFileSync(installed, 'utf8') !== readFileSync(wanted, 'utf8')) {
  console.log('Installing what the program needs. That takes a minute, and happens only once…')
  run('npm ci --no-audit --no-fund --loglevel=error --no-update-notifier')
  copyFileSync(wanted, installed)
}

/** The program itself knows which browsers it can use. */
async function hasBrowser() {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport('./src/host/window/browser.ts')
  try {
    return module.findBrowser()
  } catch {
    return false
  }
}

/** Debian's packages for each need, and whether it is met. */
const needs = {
  browser: { packages: 'chromium', isMet: hasBrowser },
  keyring: {
    packages: 'gnome-keyring dbus',
    isMet: () => works('command -v gnome-keyring-daemon && command -v dbus-daemon'),
  },
  fonts: { packages: 'fontconfig fonts-noto-core', isMet: () => works('fc-list | grep NotoNaskhArabic') },
}

const missing = []
for (const need of process.platform === 'linux' ? process.argv.slice(2) : [])
  if (!(await needs[need].isMet())) missing.push(needs[need].packages)

if (missing.length) {
  const install = `apt-get install --no-install-recommends ${missing.join(' ')}`
  if (process.getuid() !== 0 || !works('command -v apt-get')) {
    console.error(`Some programs are missing. On Debian and Ubuntu, this installs them:\n\n  sudo ${install}\n`)
    process.exit(1)
  }
  console.log(`Installing ${missing.join(' ')}…`)
  run(`apt-get update -qq && ${install} -qq -y >/dev/null`)
}
