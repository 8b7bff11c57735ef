import type { DesktopBridge } from '../host'
import { renderSoon } from './page'

/** How long an answer is shown before the host is asked again, in ms. */
const FRESH = 60_000

/** What the host knows, for cards that show it: asked for when it is drawn, and by `load` after a change. */
export function fromHost<Answer>(ask: (desktop: DesktopBridge) => Promise<Answer>) {
  let heard: { answer?: Answer; problem?: string } | undefined
  let asked = Number.NEGATIVE_INFINITY
  async function load() {
    if (!globalThis.desktop) return
    asked = performance.now()
    heard = await ask(globalThis.desktop).then(
      answer => ({ answer }),
      ({ message }) => ({ problem: message }),
    )
    renderSoon()
  }
  return {
    load,
    heard() {
      if (performance.now() - asked > FRESH) load()
      return heard ?? {}
    },
  }
}
