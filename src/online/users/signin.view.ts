/*
 * Joins signing in on this computer with the company server, and signs out whoever leaves the
 * computer alone. `install` wraps `verifyPassword`, so that a password goes to the server first
 * and is checked here when there is no link or no network. The hooks for users who sign in, are
 * saved or are deleted pass the news on to the server. A second way in, by typed name, serves
 * users whom this computer doesn't know yet. Input events set `used`, which the idle job compares
 * with the allowed minutes.
 */
import { currentUser, isAdmin, Refusal } from '../../core/access/access'
import { pwHash } from '../../core/access/passwords'
import { signOut, userSignedIn, verifyPassword } from '../../core/access/signin'
import { putUser, type User, userDeleted, userSaved } from '../../core/access/users'
import { JOBS } from '../../core/jobs'
import { byId } from '../../core/records/records'
import { CLOUD } from '../../core/serverlink'
import { chooseMeta, ST } from '../../core/store'
import { action, onChange, onClick, VALUE } from '../../core/ui/actions'
import { finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { keepers } from '../../core/ui/forms/unfinished'
import { CO } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { type Figure, num } from '../../core/values/values'
import { SET_CARDS } from '../../shell/settings.view'
import { myPwModal, signInCard } from '../../shell/users/signin.view'
import { CS, cloudSignin, type ServerError, setTok } from '../link/link'
import { syncSoon } from '../sync/sync.view'
import { askCode } from './codes.view'
import { installHint } from './install.view'
import { enterAs } from './joining'
import { cloudUserSave, cloudUsers, renewRights } from './users'

declare module '../../core/store' {
  interface StoreMeta {
    /** After how many minutes without use its user is signed out; 0 for never. */
    readonly idleMin?: Figure
  }
}

const UNKNOWN = 'Signed in, but your user was not found – try again'
const NO_PASSWORD = 'The company server has no password for you yet. Ask an Admin to set one.'

/** Asks the company server, which alone knows whether a password is still good. */
async function verifyOnline(user: User, password: string, verifyHere: typeof verifyPassword) {
  // Without a server that is switched on, the check on this computer decides alone.
  const link = CLOUD()
  if (!link?.on) return verifyHere(user, password)
  try {
    const { token, uid, view } = await cloudSignin(link, user.name, password, askCode)
    setTok(token, view)
    CS.pw = null
    await cloudUsers()
    const known = byId(ST.meta.users, uid)
    // The server may have let in another user than the one chosen here. The throw lands in the
    // catch below, which takes the token away again.
    if (!known || uid !== user.id) throw new Refusal(UNKNOWN)
    // The server's word counts. If the password was changed elsewhere, the old hash here refuses
    // it and is replaced, so that the new password also works offline.
    if ((await verifyHere(known, password)) === 'refused') putUser({ ...known, pw: await pwHash(password) })
    return 'ok'
  } catch (error) {
    // Nobody goes on in the name of somebody whose sign-in was cut off.
    setTok(null)
    // Just a failed connection leads to the check on this computer. When the server itself says
    // no, the hash here can't overrule it.
    if (!(error as ServerError).net) throw user.needsPw ? new Refusal(NO_PASSWORD) : error
    if ((await verifyHere(user, password)) === 'refused') return 'refused'
    CS.pw = password
    toast('Server not reachable – logged in on this device, will sync when online', 'ok')
    return 'offline'
  }
}

/** After somebody signed in: the server hears what is new of the users, and the computer what others did. */
async function meetServer() {
  // After an offline sign-in there is no token, so the rights are not renewed, but a sync is still
  // asked for.
  if (!CLOUD()?.on) return
  if (CS.token) await renewRights()
  syncSoon(0)
}

function askBetterPassword() {
  if (!currentUser()?.mustChange) return
  toast('Please choose a stronger password (8+ characters)', 'bad')
  myPwModal()
}

// Users who are changed -------------------------------------------------------------------------------------------------

async function send(id: string, password?: string, old?: string) {
  // Silent while no server is switched on, since saving here is then all there is to do.
  if (!(await cloudUserSave(id, password, old)) && CLOUD()?.on)
    toast('Saved on this device. Log in again online to send the user to the company server.', 'bad')
}

// Signing in with a name that this computer doesn't know yet ------------------------------------------------------------

const nameForm = form<{ name: string; password: string }>(
  'loginName',
  [
    { key: 'name', label: 'Your user name' },
    { key: 'password', label: 'Password', kind: 'password' },
  ],
  { signedOut: true },
)

const loginName = action('loginName', { signedOut: true }, async () => {
  const { name, password } = nameForm.read()
  const link = CLOUD()
  if (!link?.on || !name.trim() || !password) throw new Refusal('Type your name and password')
  // The order matters: the token is set before the users are fetched, and `enterAs` then looks for
  // `uid` among them and refuses if it isn't there.
  const enter = async () => {
    const { token, uid, view } = await cloudSignin(link, name.trim(), password, askCode)
    setTok(token, view)
    await cloudUsers()
    toast(`Welcome ${await enterAs(CO, uid, password)}`, 'ok')
  }
  await finish(enter())
})

export const loginNameModal = action('loginNameModal', { signedOut: true }, () => {
  nameForm.start({ name: '', password: '' })
  openModal('Sign in with my name', nameForm.draw, {
    signedOut: true,
    footer: mainButton('Sign in', onClick(loginName)),
  })
})

// Whoever leaves the computer alone -------------------------------------------------------------------------------------

const IDLE = 30

/**
 * When the computer was last used, in milliseconds. Loading the page counts as use.
 */
let used = Date.now()

async function leaveIdle() {
  // `??` and not `||`, because a stored 0 means never and must not turn into 30.
  const minutes = num(ST.meta.idleMin ?? IDLE)
  // With 30 minutes, more than 1,800,000 ms must have passed since the last input.
  if (!currentUser() || minutes <= 0 || Date.now() - used <= minutes * 60_000) return
  // What is unfinished in forms is kept before signing out, while there is still a user. If that
  // fails, the error is logged and the user is signed out all the same.
  await Promise.all(keepers.map(keep => keep())).catch(console.error)
  signOut(CO(), 'Auto log-out')
  toast(`Logged out after ${minutes} minutes without use`, 'ok')
}

/**
 * The value comes as text: '0' is not empty and stays 0, '' becomes 30, and '-5' is raised to 0.
 */
const setIdle = action('setIdle', { admin: 'Only an Admin can manage users.' }, (minutes: string) =>
  // An emptied field doesn't mean never.
  chooseMeta({ idleMin: minutes ? Math.max(0, num(minutes)) : IDLE }),
)

const drawIdle = () =>
  isAdmin() &&
  ST.meta.users.length > 0 &&
  html`
    <label class="row">Log out automatically after
      <input id="idleMin" class="n" type="number" min="0" style="width: 9ch" value="${ST.meta.idleMin ?? IDLE}" ${onChange(setIdle, VALUE)}>
      minutes without use (0 = never)
    </label>`

const drawPlace = () => html`
  <p class="small"><span dir="auto">${typed(CO().settings.name)}</span>${CLOUD()?.on && html` · <b class="good">● online company data</b>`}</p>
  ${installHint()}`

export function install() {
  // `inner` is the check as it was before wrapping. It goes in as the last argument, so that
  // `verifyOnline` can fall back on it without calling itself.
  verifyPassword.wrap(
    inner =>
      (...args) =>
        verifyOnline(...args, inner as typeof verifyPassword),
  )
  userSignedIn.push(() => {
    void meetServer()
    // `askBetterPassword` looks up the current user when it runs, so it does nothing if he has
    // left by then.
    setTimeout(askBetterPassword, 400)
  })
  userSaved.push(({ id }, password, old) => void send(id, password, old))
  userDeleted.push(({ id }) => void send(id))
  // Capturing on the window notices input even where a handler further in stops the event. Passive
  // fits, as the listener never prevents anything.
  for (const event of ['pointermove', 'keydown', 'click', 'touchstart'])
    addEventListener(
      event,
      () => {
        used = Date.now()
      },
      { capture: true, passive: true },
    )
  // `IDLE` serves twice, as the default minutes and as this job's interval; changing it changes
  // both.
  JOBS.push({ key: 'idle', every: IDLE, run: leaveIdle })
  SET_CARDS.push({ tab: 'users', draw: drawIdle })
  signInCard.foot.push(drawPlace)
}
