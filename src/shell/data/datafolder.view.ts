/*
 * Shows where the desktop app keeps its data file and lets the user open that folder or choose
 * another; the host does both. Choosing needs the right to edit settings once data has been read,
 * but is open to someone signed out before that, as nobody could sign in then.
 */
import { isDesktop } from '../../core/host'
import { action, onClick } from '../../core/ui/actions'
import { fromHost } from '../../core/ui/fromhost'
import { html } from '../../core/values/html'
import { hasData } from '../boot.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { SET_CARDS } from '../settings.view'

/**
 * Asked from the host, so the card may be drawn before the path is there.
 */
const path = fromHost(desktop => desktop.dataPath())

/** The page is loaded again with what is in the folder. While no data could be read, there are no users either. */
export const chooseFolder = action(
  'chooseFolder',
  () => (hasData() ? { all: true, edit: 'set' } : { signedOut: true }),
  () => globalThis.desktop?.chooseFolder(),
)

/**
 * Also used by the card of automatic backups and by the File menu.
 */
export const openFolder = action('openFolder', { all: true }, () => globalThis.desktop?.openFolder())

const drawFolder = () => html`
  <section class="topic" id="dataFolder">
    <div>
      <h2>Data folder</h2>
      <p><bdi class="path">${path.heard().answer}</bdi></p>
      <p class="muted">Put it on a shared or network drive so other computers can open the same data. A backup copy is kept every time you close the app.</p>
    </div>
    <div class="row">
      <button class="btn" ${onClick(chooseFolder)}>Change folder</button>
      <button class="btn" ${onClick(openFolder)}>Open folder</button>
    </div>
  </section>`

export function install() {
  if (isDesktop()) MENU_ITEMS.push({ key: 'folder', label: 'Open data folder', on: onClick(openFolder) })
  // Tested at drawing, while the menu item is decided once at the start.
  SET_CARDS.push({ tab: 'data', draw: () => isDesktop() && drawFolder() })
}
