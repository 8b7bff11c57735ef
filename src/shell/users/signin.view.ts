/*
 * Decides whether the page shows the sign-in card, a notice that there are no screens, or the
 * normal screen, and runs logging in and out. The decision is made in a gate that install
 * registers. login and logout only call signIn and signOut, while clearing the screen and opening
 * the start screen hang on the lists userSignedIn and userSignedOut. The module also holds the
 * dialog for one's own password and the box with the user's name.
 */
import { coAllowed, currentUser, signedOut, signInAs } from '../../core/access/access'
import { roleTitle } from '../../core/access/roles'
import { firstCompany, signIn, signOut, userSignedIn, userSignedOut } from '../../core/access/signin'
import { changePassword } from '../../core/access/users'
import { isDesktop } from '../../core/host'
import { byId } from '../../core/records/records'
import { ST } from '../../core/store'
import { action, onChange, onClick, onEnter, VALUE } from '../../core/ui/actions'
import { reason } from '../../core/ui/attempt'
import { closeAllModals, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { keepers, mayDrop } from '../../core/ui/forms/unfinished'
import { icon } from '../../core/ui/icons'
import { drawnSteps, gates } from '../../core/ui/page'
import { CO, forgetScreen, openCompany, S, SET, SHARED } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { initials } from '../../core/values/values'
import { startScreen } from '../menu/menu.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { brand, sideFoot } from '../window.view'

/** What others put on the sign-in card. */
export const signInCard = {
  /** Lines under the program's name. */
  lines: [] as (() => Html | false)[],
  note: (): string =>
    isDesktop()
      ? 'Every user logs in with their own password. What they can see and do is set by the Admin.'
      : 'Each user logs in with their own password; the Admin decides what every role can see and do.',
  /** What stands below everything else. */
  foot: [] as (() => Html | false)[],
}

/**
 * Id of the user picked on the card. He may since have been removed or switched off, and then
 * chosen takes the first user on offer.
 */
let picked = ''
/** Why the last try failed. */
let refused = ''
const pickUser = action('pickUser', { signedOut: true }, (id: string) => {
  picked = id
  // The message was about the user picked before.
  refused = ''
})

const offered = () => ST.meta.users.filter(({ off }) => !off)
/**
 * Both the selected option and login rely on this, so the password is checked for the name that is
 * shown.
 */
const chosen = () => byId(offered(), picked) ?? offered()[0]

/** Only the field itself holds the password. */
const passwordBox = () => document.querySelector<HTMLInputElement>('#lgP')

export const login = action('login', { signedOut: true }, async () => {
  // Kept from before the wait, to tell afterwards whether the field still holds the password that
  // was checked.
  const password = passwordBox()?.value ?? ''
  refused = ''
  try {
    await signIn(CO(), chosen()?.id ?? '', password)
  } catch (error) {
    refused = reason(error)
  } finally {
    // The field is looked up again, because it may be gone or drawn anew after the wait. After a
    // successful login there may be none, hence the optional access.
    const box = passwordBox()
    // While one was checked, he may have begun to type another.
    if (box?.value === password) box.value = ''
    box?.focus()
  }
})

export const logout = action('logout', {}, async () => {
  try {
    // Unfinished work has to be kept before signOut, which clears the screen. If one keeper fails,
    // the user decides whether to drop it, and on a no he stays signed in.
    await Promise.all(keepers.map(keep => keep()))
  } catch (error) {
    console.error(error)
    if (!(await mayDrop())) return
  }
  signOut(CO())
})

/**
 * The password field is drawn without a value, so that nothing typed gets into the markup. A
 * refusal takes the place of the note under the form.
 */
const drawSignIn = () => html`
  <section class="card" id="signIn">
    <div class="in stack">
      <h1>${brand()}</h1>
      ${signInCard.lines.map(draw => draw())}
      <div class="form">
        <label class="full">User
          <select id="lgU" ${onChange(pickUser, VALUE)}>
            ${offered().map(({ id, name, role }) => html`<option value="${id}" ${id === chosen()?.id && 'selected'}>${typed(name)} · ${roleTitle(role)}</option>`)}
          </select>
        </label>
        <label class="full">Password / PIN
          <input id="lgP" type="password" data-own autocomplete="current-password" ${onEnter(login)}>
        </label>
        <button class="btn pri full" ${onClick(login)}>Log in</button>
      </div>
      <p class="small ${refused ? 'bad' : 'muted'}" role="status">${refused || signInCard.note()}</p>
      ${signInCard.foot.map(draw => draw())}
    </div>
  </section>`

const drawNoScreens = () => html`
  <section class="card" id="noScreens">
    <div class="empty">
      <p>There are no screens for you yet. Ask an Admin.</p>
      <button class="btn" ${onClick(logout)}>Log out</button>
    </div>
  </section>`

interface OwnPassword {
  current: string
  password: string
  again: string
}
const passwordFields: Field<OwnPassword>[] = [
  { key: 'current', label: 'Current password', kind: 'password' },
  { key: 'password', label: 'New password', kind: 'password' },
  { key: 'again', label: 'New password again', kind: 'password' },
]
const passwordForm = form('myPw', passwordFields)

const myPw = action('myPw', {}, async () => {
  // The message waits for this, so a change that makes finish reject is not reported as done.
  await finish(changePassword(CO(), passwordForm.read()))
  toast('Password changed', 'ok')
})

export const myPwModal = action('myPwModal', {}, () => {
  // Begins empty each time, so passwords typed at an earlier opening do not return.
  passwordForm.start({ current: '', password: '', again: '' })
  openModal('Change my password', passwordForm.draw, {
    key: 'myPw',
    footer: mainButton('Change password', onClick(myPw)),
  })
})

/** Small buttons beside the user's name. */
export const userButtons: (() => Html | false)[] = []

function drawUserBox() {
  const user = currentUser()
  return (
    user !== undefined &&
    html`
      <div class="user row" id="userBox">
        <span class="mark" aria-hidden="true">${initials(user.name)}</span>
        <span dir="auto" title="${typed(user.name)} · ${roleTitle(user.role)}">${typed(user.name)}<br><span class="muted small">${roleTitle(user.role)}</span></span>
        ${userButtons.map(draw => draw())}
        <button class="btn quiet icon low" title="Change my password" aria-label="Change my password" ${onClick(myPwModal)}>${icon('key-round')}</button>
        <button class="btn quiet low" title="Log out of Quarlo ERP" ${onClick(logout)}>Log out</button>
      </div>`
  )
}

/** Nobody meets what the user before him left on the screen. */
function clearScreen() {
  closeAllModals()
  forgetScreen(SHARED)
}

function openStartScreen() {
  clearScreen()
  // Opens another company only if the first one allowed to this user is not the current one.
  const company = firstCompany()
  if (company !== ST.meta.current) openCompany(company)
  // Set last, because forgetScreen would wipe it.
  S.view = startScreen()
}

export function install() {
  MENU_ITEMS.push({ key: 'logout', label: 'Log out', on: onClick(logout), when: () => currentUser() !== undefined })
  // The order matters: first whether anybody is signed in, then whether the company is open to
  // him, and last whether he has a screen. Returning undefined lets the normal screen through.
  gates.push(() => {
    if (signedOut()) {
      // Whoever was blocked while he worked needs his password again, even if the Admin changes his mind.
      signInAs('')
      return drawSignIn()
    }
    // An Admin may have closed the company to him while he worked in it.
    if (!coAllowed(ST.meta.current) && coAllowed(firstCompany())) {
      // Reached only if there is another company he may open, otherwise the notice below is shown.
      openStartScreen()
      toast(`Opened ${SET().name}`)
    }
    return startScreen() && coAllowed(ST.meta.current) ? undefined : drawNoScreens()
  })
  // Remembers whether the password field was there at the last draw. It gets the focus only when
  // it newly appears, so a redraw does not pull the user away from the list of names. Once the
  // card is gone this is reset for the next time.
  let asked = false
  drawnSteps.push(() => {
    const box = passwordBox()
    if (box && !asked) box.focus()
    asked = box !== null
  })
  sideFoot.push(drawUserBox)
  // These run on every sign-in and sign-out that goes through signIn and signOut, so login and
  // logout need not clear anything themselves.
  userSignedIn.push(openStartScreen)
  userSignedOut.push(clearScreen)
}
