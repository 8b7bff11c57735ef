import type { DesktopBridge } from '../host'
import { renderSoon } from './page'

/** What the host knows, for cards that show it: asked for when it is first drawn, and again after `load`. */
export function fromHost<Answer>(ask: (desktop: DesktopBridge) => Promise<Answer>) {
  let heard: { answer?: Answer; problem?: string } | undefined
  async function load() {
    if (!globalThis.desktop) return
    heard ??= {}
    heard = await ask(globalThis.desktop).then(
      answer => ({ answer }),
      ({ message }) => ({ problem: message }),
    )
    renderSoon()
  }
  return {
    load,
    heard() {
      if (!heard) load()
      return heard ?? {}
    },
  }
}
