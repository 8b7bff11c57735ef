import { userSignedIn, userSignedOut } from '../core/access/signin'
import { ST } from '../core/store'
import { waiting } from '../core/ui/forms/unfinished'
import { KEPT, S, SHARED } from '../core/ui/state'
import { newSale, type PosSale } from './cart'

/** A sale that was parked, and when. */
interface HeldSale extends PosSale {
  t: string
}

/** The counter of a company, for as long as the window is open. */
interface Till extends PosSale {
  /** The category whose items are shown, and what was typed to find some. */
  cat: string
  q: string
  /** How many of them are drawn. */
  drawn: number
  held: HeldSale[]
  /** The line that changed last: it stays in sight. */
  touched?: { id: string }
}

declare module '../core/ui/state' {
  interface ScreenState {
    /** By company. */
    tills?: Record<string, Till>
  }
}

/** As many tiles as fill the window, and some to scroll to. */
export const firstTiles = () => 8 + Math.ceil((innerWidth * innerHeight) / 40_000)

const atRest = () => ({ ...newSale(), cat: '', q: '', drawn: firstTiles() })

export function till(): Till {
  S.tills ??= {}
  const { current } = ST.meta
  const own = S.tills[current] ?? { ...atRest(), held: [] }
  S.tills[current] = own
  return own
}

/** Takes a sale that was begun out of the way of the next one. */
export function park(at = till()) {
  const { cart, cust, disc, held } = at
  if (!cart.length) return
  held.push({ cart, cust, disc, t: new Date().toLocaleTimeString('en-GB', { timeStyle: 'short' }) })
  Object.assign(at, { cart: [], disc: 0 })
}

/** Whoever comes to the counter next finds it free, and the sales of the one before him held. */
function leave() {
  for (const own of Object.values(S.tills ?? {})) {
    park(own)
    Object.assign(own, atRest())
  }
}

export function install() {
  KEPT.push('tills')
  SHARED.push('tills')
  userSignedIn.push(leave)
  userSignedOut.push(leave)
  waiting.push(() => {
    const tills = Object.values(S.tills ?? {})
    return tills.some(({ cart, held }) => cart.length > 0 || held.length > 0) && 'the sales at the counter'
  })
}
