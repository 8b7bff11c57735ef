import { audit } from '../audit'
import type { Company } from '../company'
import { runEach } from '../records/lists'
import { byId } from '../records/records'
import { chooseMeta, ST } from '../store'
import { wrappable } from '../wrappable'
import { coAllowed, currentUser, isAdmin, Refusal, signInAs } from './access'
import { pwHash, pwLegacy, pwPolicy, pwVerify } from './passwords'
import { activeAdmins, putUser, type User } from './users'

/** What follows when somebody signed in or out, in module order. */
export const userSignedIn: ((user: User) => void)[] = []
export const userSignedOut: ((user: User) => void)[] = []

/** Whether a password is right; "offline" means that only this computer could tell. */
export const verifyPassword = wrappable(
  async (user: User, password: string): Promise<'ok' | 'offline' | 'refused'> =>
    (await pwVerify(password, user.pw)) ? 'ok' : 'refused',
)

const MOST_TRIES = 5
const PAUSE = 60_000

/** Wrong tries of each user since the last pause, and when that one ends: setting the clock makes it no shorter. */
export const LOGIN_FAILS = new Map<string, { n: number; until: number }>()

function countFailure(id: string) {
  const n = (LOGIN_FAILS.get(id)?.n ?? 0) + 1
  LOGIN_FAILS.set(id, n < MOST_TRIES ? { n, until: 0 } : { n: 0, until: performance.now() + PAUSE })
}

function demandTry({ id, off }: User) {
  const wait = (LOGIN_FAILS.get(id)?.until ?? 0) - performance.now()
  if (wait > 0) throw new Refusal(`Too many wrong tries. Wait ${Math.ceil(wait / 1000)} seconds.`)
  if (off) throw new Refusal('This user is blocked. Ask an Admin.')
}

/** The company that the user finds open: the last one, or the first that he may open. */
export const firstCompany = (): string =>
  [ST.meta.current, ...ST.meta.companies.map(({ id }) => id)].find(coAllowed) ?? ST.meta.current

/** Signs a user in who knows his password. The company is the one that is open by then. */
export async function signIn(company: Company, id: string, password: string) {
  const chosen = byId(ST.meta.users, id)
  if (!chosen) return
  demandTry(chosen)
  const answer = await verifyPassword(chosen, password)
  const renewed = answer !== 'refused' && pwLegacy(chosen.pw) ? await pwHash(password) : ''
  // All of this took a while: other tries may have ended, and an Admin may have changed the user.
  const user = byId(ST.meta.users, id)
  if (!user || currentUser()) return
  demandTry(user)
  if (answer === 'refused') {
    countFailure(id)
    audit(company, 'Wrong password', user.name)
    throw new Refusal('Wrong password')
  }
  LOGIN_FAILS.delete(id)
  const mustChange = pwPolicy(password) !== ''
  putUser({ ...user, pw: renewed || user.pw, mustChange, last: new Date().toISOString() })
  signInAs(id)
  audit(ST.cos[firstCompany()] ?? company, 'Logged in', user.name)
  runEach(userSignedIn, user)
}

/** Goes on as somebody who has signed in before, in this window. */
export function goOnAs(id: string) {
  const user = byId(ST.meta.users, id)
  if (!user || user.off || currentUser()) return
  signInAs(id)
  runEach(userSignedIn, user)
}

export function signOut(company: Company, action = 'Logged out') {
  const user = currentUser()
  if (!user) return
  audit(company, action, user.name)
  signInAs('')
  runEach(userSignedOut, user)
}

/** Decides whether everybody has to sign in. */
export function switchLogin(company: Company, on: boolean) {
  if (!on) {
    if (!isAdmin()) throw new Refusal('Only an Admin can switch login off')
    audit(company, 'Login off')
    chooseMeta({ login: false })
    return
  }
  const [admin] = activeAdmins()
  if (!admin) throw new Refusal('Create an Admin first')
  chooseMeta({ login: true })
  if (!currentUser()) signInAs(admin.id)
  audit(company, 'Login on')
}
