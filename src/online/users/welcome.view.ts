/*
 * Shows the card that greets somebody on a computer without users, and carries out its two ways
 * in: founding a company here, or signing in to one on a company server. Each tab has a standing
 * form that keeps what was typed; the button's action reads it, refuses what is incomplete, and
 * passes it on to the founding, download or account-request code. `S.welcome` picks the tab, and
 * `isJoining` swaps the card for a loading screen. `install` ties both screens to the window as
 * gates, and each action demands again that there are still no users.
 */
import { currentUser, Refusal } from '../../core/access/access'
import { activeAdmins } from '../../core/access/users'
import { isSample } from '../../core/companies'
import { TABLES } from '../../core/kinds/collections'
import { COUNTRIES } from '../../core/money/countries'
import { packFor } from '../../core/money/packs'
import { storeLoaded } from '../../core/saving/loading'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { chooseMeta, ST } from '../../core/store'
import { action, onChange, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { standingForm } from '../../core/ui/forms/standing'
import { gates } from '../../core/ui/page'
import { CO, KEPT, openCompany, S, SET } from '../../core/ui/state'
import { drawTabs } from '../../core/ui/tabs'
import { type Html, html } from '../../core/values/html'
import { replaceStore } from '../../shell/boot.view'
import { keepSafetyCopy } from '../../shell/data/backup.view'
import { brand } from '../../shell/window.view'
import { connect, keepSession, setCloud } from '../link/link'
import { askCode } from './codes.view'
import { installHint } from './install.view'
import { demandFounding, download, enterAs, type Founding, found, type Start, usedCompanies } from './joining'
import { requestAccount } from './signup.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** How somebody begins who has no users yet: with a company of his own, or with one on the company server. */
    welcome?: 'join'
  }
}

/** Tests, and whatever else drives the window, start without users and go on at once. */
const QLTEST =
  /qltest/.test(`${globalThis.location?.search}${globalThis.location?.hash}`) || globalThis.navigator?.webdriver

// A new company ----------------------------------------------------------------------------------------------------------

const countries = COUNTRIES.map(
  ({ iso, n, code }) => [iso, `${n} – ${code}${packFor(iso).full ? '' : ' (basic)'}`] as const,
)

/**
 * The data choice begins at "keep" as soon as one used company is not a sample, so real records
 * are not dropped by merely pressing the button. With samples only, or no used company at all, it
 * begins at "empty".
 */
const newForm = standingForm<Founding>(
  'welcome',
  [
    { key: 'company', label: 'Company name', width: 'full' },
    {
      key: 'country',
      label: 'Country (sets currency, tax and tax-number rules – you can change them later)',
      options: () => countries,
      width: 'full',
      // Whoever keeps his data is not asked for a country; the field shows for the other two
      // starts.
      when: ({ start }) => start !== 'keep',
    },
    { key: 'name', label: 'Your name (Admin)', width: 'full' },
    { key: 'password', label: 'Password', kind: 'password' },
    { key: 'again', label: 'Password again', kind: 'password' },
    { key: 'start', label: 'Data', draw: drawStarts },
  ],
  () => ({
    company: '',
    country: SET().country,
    name: '',
    password: '',
    again: '',
    start: usedCompanies().every(isSample) ? 'empty' : 'keep',
  }),
)

/** What is on this computer, in words. */
function ownText(): string {
  const all = Object.values(ST.cos)
  // Adds up the rows of each table in each company. Two companies with 3 and 4 rows read "(2
  // companies, 7 records)", and a single one reads "1 company".
  const records = all.reduce((sum, company) => sum + TABLES.reduce((count, name) => count + company[name].length, 0), 0)
  return `(${all.length} compan${all.length === 1 ? 'y' : 'ies'}, ${records} records)`
}

function drawStarts({ start }: Founding): Html {
  // A way whose text is false is left out when drawn. Keeping needs at least one used company, and
  // sample data is offered only while the open company is a sample; an empty company can be chosen
  // regardless.
  const ways: [Start, Html | false][] = [
    ['keep', usedCompanies().length > 0 && html`<b>Keep the data already on this device</b> ${ownText()}`],
    ['empty', html`Empty company – I will enter my own data`],
    ['sample', isSample(CO()) && html`Start with sample data to learn`],
  ]
  return html`
    <div class="ticks full" role="radiogroup" aria-label="Data">
      ${ways.map(
        ([way, text]) =>
          text &&
          html`<label class="tick"><input type="radio" name="welcomeStart" id="start-${way}" ${way === start && 'checked'} ${onChange(newForm.set, 'start', way)}> <span>${text}</span></label>`,
      )}
    </div>`
}

/** What is here by then belongs to its users. */
function demandNobody() {
  if (ST.meta.users.length) throw new Refusal('There are users on this computer already')
}

/**
 * Handed to `found`, which can open a company by its id this way and get it back without knowing
 * the screen's state.
 */
function show(id: string) {
  openCompany(id)
  return CO()
}

const wCreate = action('wCreate', {}, async () => {
  // Checked at the press as well, because the card may have been drawn before users arrived.
  demandNobody()
  const founding = newForm.read()
  demandFounding(founding)
  // Only an empty start puts existing companies at stake. The copy is awaited before founding
  // begins, so if it throws, nothing has been founded yet.
  if (founding.start === 'empty' && usedCompanies().length) await keepSafetyCopy('', 'made')
  await found(show, founding)
  // Has to follow `found`: before it there is no user whose session could be kept.
  keepSession(currentUser()?.id)
  toast(`Welcome ${founding.name.trim()} – you are the Admin`, 'ok')
})

const drawNew = () => html`
  ${newForm.draw()}
  <button class="btn pri" ${onClick(wCreate)}>Create company & Admin login</button>
  <p class="muted small">The Admin can do everything and adds the other users (accountant, HR, sales, cashier…) with their own rights.</p>`

// A company on the server ------------------------------------------------------------------------------------------------

interface Joining extends Required<Pick<ServerLink, 'url' | 'key' | 'cid'>> {
  name: string
  password: string
}

const joinForm = standingForm<Joining>(
  'join',
  [
    { key: 'url', label: 'Server URL', hint: 'https://…', width: 'full' },
    { key: 'key', label: 'Server key (anon public)', width: 'full' },
    { key: 'cid', label: 'Company code', width: 'full' },
    { key: 'name', label: 'Your user name' },
    { key: 'password', label: 'Your password', kind: 'password' },
  ],
  () => {
    // A link this computer already knows fills the first three boxes, so somebody who comes back
    // after approval types only his name and password.
    const { url = '', key = '', cid = '' } = CLOUD() ?? {}
    return { url, key, cid, name: '', password: '' }
  },
)

/** The server that was typed, once the user agrees that the program calls it. Nothing is sent before somebody is in. */
async function typedLink(problem: string): Promise<ServerLink> {
  demandNobody()
  const { url, key, cid } = joinForm.read()
  const link = { url: url.trim().replace(/\/$/, ''), key: key.trim(), cid: cid.trim() }
  if (!/^https:\/\//i.test(link.url) || !link.key || !link.cid) throw new Refusal(problem)
  // Passed on as switched off, so agreeing to the address does not yet start the connection. The
  // link returned below says `on`, but it is only a value for the caller.
  if (!(await connect({ ...link, on: false }))) throw new Refusal('Not allowed – nothing sent')
  return { ...link, on: true }
}

/**
 * Read by the gate in `install`, which shows the loading screen while it is true.
 */
let isJoining = false

const wJoin = action('wJoin', {}, async () => {
  const { name, password } = joinForm.read()
  const problem = 'Fill all boxes (the server address starts with https://)'
  // Comes before `typedLink`, so nobody is asked to allow a server while his own boxes are still
  // empty.
  if (!name.trim() || !password) throw new Refusal(problem)
  const link = await typedLink(problem)
  try {
    // The loading screen waits for this callback instead of the button press, so the form stays in
    // place until `download` calls it.
    const { store, uid } = await download(link, name.trim(), password, askCode, () => {
      isJoining = true
    })
    await keepSafetyCopy('', 'joined')
    const isOpen = replaceStore(store)
    // Spreads the link as it stands once the store has been handed over, and runs before the wait,
    // so the connection is on by the time `enterAs` signs the user in.
    setCloud({ ...CLOUD(), on: true })
    await isOpen
    toast(`Welcome ${await enterAs(CO, uid, password)}`, 'ok')
  } catch (error) {
    // Only a failed connection gets the general text below. Other errors, such as a wrong
    // password, keep their own message.
    if (!(error as { net?: true }).net) throw error
    throw new Refusal('Could not reach the server – check the address and internet')
  } finally {
    // Needed after success and failure alike: left true, the joining gate would go on covering the
    // window.
    isJoining = false
  }
})

const wSignup = action('wSignup', {}, async () => {
  const link = await typedLink('Fill the server address, key and company code first (ask your Admin)')
  const { name, password } = joinForm.read()
  const next = 'When the Admin has approved it, come back here and press “Sign in” with the same name and password.'
  await requestAccount(link, { name, password }, next)
  // Reached only when the request went through; after an error the password stays for another try.
  // Draft and input each hold it, so both are emptied.
  joinForm.draft().password = ''
  // Only the field itself shows it.
  const box = document.querySelector<HTMLInputElement>('#join-password')
  if (box) box.value = ''
})

const drawJoin = () => html`
  <p>Use the server details and company code from your Admin, then your <b>own</b> user name and password. You only see what your role allows.</p>
  ${joinForm.draw()}
  <div class="row">
    <button class="btn pri" ${onClick(wJoin)}>Sign in</button>
    <button class="btn" ${onClick(wSignup)}>Create a new account</button>
  </div>
  <p class="muted small">No account yet? Fill the boxes above with the name and password you want and press “Create a new account”. The Admin must approve it before you can sign in.</p>`

// The card ---------------------------------------------------------------------------------------------------------------

const welcomeTab = action('welcomeTab', {}, (key: string) => {
  // Any key but "join" is stored as undefined, which the card reads as the tab for a new company.
  S.welcome = key === 'join' ? 'join' : undefined
})

const TABS = [
  { key: 'new', title: 'Start a new company' },
  { key: 'join', title: 'Connect to my company (online)' },
]

const showWelcome = () => html`
  <section class="card wide" id="welcome">
    <div class="in stack">
      <h1>${brand()}</h1>
      <p class="muted">Billing · Accounts · Stock · Payroll</p>
      ${drawTabs(TABS, S.welcome ?? 'new', welcomeTab)}
      <div role="tabpanel" class="stack">${S.welcome ? drawJoin() : drawNew()}</div>
      ${installHint()}
    </div>
  </section>`

const drawJoining = () => html`
  <section class="card"><div class="in stack">
    <h1>${brand()}</h1>
    <p class="loading" role="status">Getting your company from the server…</p>
  </div></section>`

export function install() {
  KEPT.push('welcome')
  // Put in front of the gates already there, and before the return for test runs, so the loading
  // screen works in those too.
  gates.unshift(() => (isJoining ? drawJoining() : undefined))
  if (QLTEST) return
  // Answers undefined as soon as there is a user, which takes the card away.
  gates.push(() => (ST.meta.users.length ? undefined : showWelcome()))
  // As soon as there are users, everybody signs in.
  storeLoaded.unshift(() => {
    // Without an active Admin the setting is left as it is, since demanding a sign-in could then
    // shut out everybody who might manage users.
    if (!ST.meta.login && activeAdmins().length) chooseMeta({ login: true })
    // The program ended while somebody joined: what is here belongs to no server.
    if (!ST.meta.users.length && CLOUD()?.on) setCloud({ ...CLOUD(), on: false })
  })
}
