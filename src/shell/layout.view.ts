import { UIP } from '../core/ui/prefs'
import { windowWidth } from '../core/ui/width'
import { LAYOUTS } from './menu/order'

/** The arrangement of the screens: what this computer's user chose, as far as the window has room for it. */
export function LAY(): string {
  // Counts may outlive the page of a test.
  if (windowWidth() < 900) return 'classic'
  const { layout } = UIP()
  return LAYOUTS.find(({ key }) => key === layout)?.key ?? 'eb'
}

/** Whether the Tools Box is shown: tiles beside the screen, menus and tools above it. */
export const ebOn = () => LAY() === 'eb'
