import { drafts } from '../core/ui/forms/unfinished'
import { S } from '../core/ui/state'
import { newSale, type PosSale } from './cart'

/** A sale that was parked, and when. */
interface HeldSale extends PosSale {
  t: string
}

/** The counter, for as long as the window is open. */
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
    pos?: Till
  }
}

/** As many tiles as fill the window, and some to scroll to. */
export const firstTiles = () => 8 + Math.ceil((innerWidth * innerHeight) / 40_000)

export function till(): Till {
  S.pos ??= { ...newSale(), cat: '', q: '', drawn: firstTiles(), held: [] }
  return S.pos
}

/** Takes a sale that was begun out of the way of the next one. */
export function park() {
  const { cart, cust, disc, held } = till()
  if (!cart.length) return
  held.push({ cart, cust, disc, t: new Date().toLocaleTimeString('en-GB', { timeStyle: 'short' }) })
  Object.assign(till(), { cart: [], disc: 0 })
}

export function install() {
  drafts.push(() => {
    const { cart = [], held = [] } = S.pos ?? {}
    return (cart.length > 0 || held.length > 0) && 'the sales at the counter'
  })
}
