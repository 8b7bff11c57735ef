/*
 * Offers to install the page as an app. The listeners set in `install` keep the browser's install
 * event in `offer`, which `installHint` reads to choose what to draw and `installApp` uses up.
 * Without such an event, `installApp` opens a list of ways to do it by hand. On the desktop host
 * `install`, `installHint` and `drawInstall` do nothing.
 */
import { isDesktop } from '../../core/host'
import { APP_NAME } from '../../core/settings/features'
import { action, onClick } from '../../core/ui/actions'
import { openModal, toast } from '../../core/ui/dialogs'
import { renderSoon } from '../../core/ui/page'
import { type Html, html } from '../../core/values/html'
import { userButtons } from '../../shell/users/signin.view'

/** The browser's offer to install the page. Only some make one. */
interface InstallOffer extends Event {
  prompt(): Promise<unknown>
  readonly userChoice: Promise<unknown>
}

/**
 * Undefined until the browser makes an offer, and again once it was answered or the app is
 * installed.
 */
let offer: InstallOffer | undefined

const isApple = () => /iPhone|iPad|iPod/.test(navigator.userAgent)

const drawWays = () => html`
  <ol>
    <li><b>Windows / Mac (Chrome or Edge):</b> the install icon ⊕ at the right of the address bar, or the browser menu ⋮ and “Install ${APP_NAME}”. It then opens in its own window.</li>
    <li><b>Android:</b> the menu ⋮ and “Install app” / “Add to Home screen”.</li>
    <li><b>iPhone / iPad (Safari):</b> Share and “Add to Home Screen”.</li>
    <li><b>Windows offline software:</b> the desktop setup from your provider. It installs with Start-menu and desktop shortcuts.</li>
  </ol>
  ${!isApple() && html`<p class="muted">If you do not see the install option, the page must be opened from its https:// web address (not from a file or inside another app).</p>`}`

const installApp = action('installApp', { signedOut: true }, async () => {
  if (!offer) return openModal(`Install ${APP_NAME}`, drawWays, { signedOut: true })
  // `prompt` is a browser method that needs its event as `this`, so a plain call of the detached
  // function would throw; hence `prompt.call(offer)`.
  const { prompt, userChoice } = offer
  await prompt.call(offer)
  await userChoice
  // Dropped whatever the answer was, as an event can prompt just once. The next click opens the
  // list instead.
  offer = undefined
})

/** Stands where nobody has signed in yet, if this browser can install the page. */
export function installHint(): Html | false {
  if (isDesktop()) return false
  if (offer) return html`<button class="btn full" ${onClick(installApp)}>⬇ Install ${APP_NAME} on this device</button>`
  return (
    isApple() && html`<p class="small">📱 iPhone / iPad: tap <b>Share</b> → <b>Add to Home Screen</b> to install.</p>`
  )
}

export const drawInstall = () =>
  !isDesktop() && html`<button class="btn quiet" ${onClick(installApp)}>Install as app</button>`

export function install() {
  if (isDesktop()) return
  addEventListener('beforeinstallprompt', event => {
    // Holds back the browser's own prompt, so that the button decides when it appears.
    event.preventDefault()
    offer = event as InstallOffer
    // `installHint` depends on `offer`, so its button appears with the next drawing.
    renderSoon()
  })
  addEventListener('appinstalled', () => {
    offer = undefined
    toast(`Installed – open ${APP_NAME} from your desktop / home screen`, 'ok')
  })
  // It comes with the address where the page lies, and lets it start without a network.
  if (location.protocol === 'https:' && !globalThis.pageHost) navigator.serviceWorker?.register('sw.js').catch(() => {})
  userButtons.push(
    () =>
      html`<button class="btn quiet icon low" title="Install as app" aria-label="Install as app" ${onClick(installApp)}>⬇</button>`,
  )
}
