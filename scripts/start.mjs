// Opens the built program in its window; in a browser where that is wished, or where there is no display for a window.
import { spawnSync } from 'node:child_process'

const { argv, env, execPath, platform } = process
const hasDisplay = platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)

async function openWindow() {
  const { status } = spawnSync(execPath, ['scripts/setup.mjs', 'browser'], { stdio: 'inherit' })
  if (status !== 0) process.exit(1)
  await import('../dist/quarlo.mjs')
}

async function openBrowser() {
  const { preview } = await import('vite')
  const { resolvedUrls } = await preview({ preview: { open: hasDisplay } })
  if (!hasDisplay) console.log('There is no display here for the program’s own window.')
  console.log(`Open ${resolvedUrls.local[0]} in a browser. What you enter there stays in that browser.`)
}

try {
  await (hasDisplay && argv[2] !== 'web' ? openWindow() : openBrowser())
} catch (error) {
  console.error(error.message)
  process.exit(1)
}
