/*
 * Opens the developer console and keeps its dialog in step with the server session. devOpen()
 * chooses the step: the panel if there is a session, the sign-in if a server is known, otherwise
 * the form for the server's address; saving the server leads back to devOpen(), signing in leads
 * on to devPanel(). The panel shows one of DEV_TABS, which other modules fill, and keeps the
 * chosen key in `open` and its drawing in `content`, which the dialog reads whenever it is drawn.
 * Work on the server goes through asOperator(), which sends the user back to signing in when the
 * session has ended.
 */
import { userSignedOut } from '../../core/access/signin'
import { audit } from '../../core/audit'
import { chooseMeta, ST } from '../../core/store'
import { action, onClick } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { cancelButton, closeAllModals, finish, mainButton, openDialogs, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, ftime } from '../../core/ui/state'
import { drawTabs } from '../../core/ui/tabs'
import { type Html, html } from '../../core/values/html'
import { SHORTCUTS } from '../../shell/menu/keys.view'
import { devServer, devSession, devSignin, devSignout, EXAMPLE, endSession, keepServer, readServer } from './operator'

declare module '../../core/store' {
  interface StoreMeta {
    /** The developer's password of older versions. */
    readonly devPw?: unknown
  }
}

/** A part of the console: what it asks the server for when it is opened, and how that is drawn. */
export interface DevTab {
  key: string
  title: string
  /**
   * Answers with a function that draws, not with Html, so that the loaded part can be drawn again
   * without asking the server again.
   */
  load?: () => Promise<() => Html>
  draw?: () => Html
}
export const DEV_TABS: DevTab[] = []

const serverForm = form<{ url: string; key: string }>('devSrv', [
  { key: 'url', label: 'Server address', width: 'full', hint: EXAMPLE },
  { key: 'key', label: 'Anon public key', width: 'full', hint: 'Supabase → Project Settings → API → anon public' },
])

const signForm = form<{ name: string; password: string; code: string }>('devSign', [
  { key: 'name', label: 'Developer name', width: 'full' },
  { key: 'password', label: 'Password', kind: 'password', width: 'full' },
  { key: 'code', label: '6-digit code from the authenticator app', width: 'full' },
])

/** Older versions had a password for developers in the data itself. */
function dropOldPassword() {
  // Any other value counts as a password, even an empty one. After the first removal this returns
  // early, so the audit gets one note and not one per opening.
  if (ST.meta.devPw === undefined) return
  chooseMeta({ devPw: undefined })
  audit(CO(), 'Local developer password removed (developer access is on the server now)')
}

export const devOpen = action('devOpen', {}, (): unknown => {
  dropOldPassword()
  if (devSession()) return devPanel()
  if (devServer()) return openSignin()
  // The draft has to be started before the dialog opens, as drawServer() draws from it.
  serverForm.start({ url: '', key: '' })
  openModal('Developer access', drawServer, { nofocus: true, footer: () => cancelButton('Close') })
})

const drawServer = () => html`
  <p>Developer access works only through the Quarlo server, with the developer's own account and a 6-digit authenticator code. There is no developer password inside this app.</p>
  <details id="dev-server">
    <summary>I am the Quarlo developer – connect to the server</summary>
    <div class="stack">
      ${serverForm.draw()}
      <p class="muted">Only the public key – never the service_role / secret key. Saved on this computer only; the company's data is not sent anywhere.</p>
      <div><button class="btn pri" ${onClick(devSrvSave)}>Continue to developer sign-in</button></div>
    </div>
  </details>`

const devSrvSave = action('devSrvSave', {}, async () => {
  const { url, key } = serverForm.read()
  const server = readServer(url, key)
  // Only an explicit false stops here. Without the desktop app the answer is undefined and the
  // address is kept.
  if ((await globalThis.desktop?.allowHost(server.url, 'console')) === false) return
  keepServer(server)
  closeAllModals()
  // Decides anew from what is stored now, rather than opening the sign-in directly.
  devOpen()
})

const devSrvForget = action('devSrvForget', {}, () => {
  keepServer()
  // The session was with the server that has just been forgotten, so it goes too.
  endSession()
  closeAllModals()
  toast('Developer server details removed from this computer')
})

function openSignin() {
  signForm.start({ name: '', password: '', code: '' })
  // Offered only for a server marked `apart`.
  const forget = () =>
    devServer()?.apart ? html`<button class="btn out" ${onClick(devSrvForget)}>Forget server</button>` : ''
  const body = () => html`
    <p>For the Quarlo developer / platform team only. Company Admins do not need this.</p>
    ${signForm.draw()}`
  openModal('Developer sign-in', body, {
    start: signForm.idOf('name'),
    footer: () => mainButton('Sign in', onClick(devLogin), forget())(),
  })
}

const devLogin = action('devLogin', {}, async () => {
  const { name, password, code } = signForm.read()
  await finish(devSignin(name, password, code))
  // Names the tab, since without a key devPanel() would go back to the one that was open before,
  // perhaps in an earlier session.
  return devPanel('cos')
})

/**
 * Marks the console's dialog, so that devPanel() can tell whether it is already open and merely
 * has to change what it shows.
 */
const KEY = 'developer'

let open = ''
let content: () => Html = () => html``

/** Shows a part of the console as it is on the server now. */
export const devPanel = action('devPanel', {}, async (key = open || 'cos'): Promise<unknown> => {
  // Checked on every change of tab, as the session may have run out while the console stood open.
  if (!devSession()) {
    closeAllModals()
    return devOpen()
  }
  const tab = DEV_TABS.find(tab => tab.key === key)
  if (!tab) return
  // Both are set before openConsole(), whose dialog draws from them. A tab without a drawing of
  // its own shows that it is loading.
  open = key
  content = tab.draw ?? (() => html`<p class="muted">Loading…</p>`)
  if (!openDialogs().some(({ key }) => key === KEY)) openConsole()
  if (!tab.load) return
  // With a live session the failure is shown inside the tab. Without one, asOperator() has already
  // closed the console and begun the sign-in, so the error is passed on instead of being drawn.
  const draw = await asOperator(tab.load).catch(error => {
    if (!devSession()) throw error
    return () => html`<p class="bad">${reason(error)}</p>`
  })
  // Another tab may have been chosen meanwhile. If 'cos' answers after 'lay' was opened, its
  // drawing is dropped.
  if (open === key) content = draw
})

/** Does what only operators may. Whoever's session is over meanwhile signs in again. */
export async function asOperator<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  try {
    // The await matters: a bare return would let a rejection pass by the catch.
    return await work()
  } catch (error) {
    if (!devSession()) {
      closeAllModals()
      devOpen()
    }
    // Thrown on in either case, so that callers don't go on as if the work had been done, for
    // example with a message that it was saved.
    throw error
  }
}

export const timeOf = (moment: string | number) => ftime(moment).split(' ').at(-1) ?? ''

function openConsole() {
  // Read once on opening, so title and end time stay those of the session the dialog was opened
  // with.
  const { name, exp } = devSession() ?? { name: '', exp: 0 }
  const body = () => html`
    <div class="row">
      ${drawTabs(DEV_TABS, open, devPanel)}
      <span class="muted push">Session ends ${timeOf(exp)} · every action is logged</span>
    </div>
    <div class="stack" role="tabpanel">${content()}</div>`
  openModal(`Developer panel · ${name}`, body, {
    key: KEY,
    wide: true,
    nofocus: true,
    footer: () => html`<button class="btn out" ${onClick(devLock)}>Sign out</button>${cancelButton('Close')}`,
  })
}

const devLock = action('devLock', {}, async () => {
  // The dialogs close after this has finished; if it fails, they stay open and no message claims a
  // sign-out.
  await devSignout()
  closeAllModals()
  toast('Developer signed out')
})

export function install() {
  SHORTCUTS.push({ keys: 'Ctrl+Alt+D', run: () => devOpen() })
  // Nobody goes on in the name of an operator who was here before.
  userSignedOut.push(endSession)
}
