import { can } from '../core/access/access'
import { UIP } from '../core/ui/prefs'
import { windowWidth } from '../core/ui/width'
import type { Html } from '../core/values/html'
import { LAYOUTS } from './menu/order'

/** What stands around the screens. */
export interface Layout {
  /** The menu at their side. Without one, the top bar and the home page lead everywhere. */
  side?: () => Html
  /** How wide that is, where it isn't as wide as usual. */
  width?: string
  /** Rows of ways above them. What else stands in the side panel is a menu at the end of the first one then. */
  top?: () => readonly Html[]
  /** Takes the place of the dashboard's figures. */
  home?: { title: string; draw: () => Html }
}

/** By the keys of `LAYOUTS`. */
export const layouts: Record<string, Layout> = {}

/** The arrangement of the screens: what this computer's user chose, as far as the window has room for it. */
export function LAY(): string {
  // Counts may outlive the page of a test.
  if (windowWidth() < 900) return 'classic'
  const { layout } = UIP()
  const key = LAYOUTS.find(({ key }) => key === layout)?.key ?? 'eb'
  const { home, side } = layouts[key] ?? {}
  // Whoever may not open the home page would have no way to most screens.
  return home && !side && !can('dash', 'view') ? 'classic' : key
}

export const layoutNow = (): Layout => layouts[LAY()] ?? {}

/** Whether the Tools Box is shown: tiles beside the screen, menus and tools above it. */
export const ebOn = () => LAY() === 'eb'
