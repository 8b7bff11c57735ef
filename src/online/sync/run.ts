import { currentUser, Refusal } from '../../core/access/access'
import { quietly } from '../../core/saving/cycle'
import { setSync, tell } from '../../core/saving/state'
import { CLOUD, type ServerLink } from '../../core/serverlink'
import { commit, ST } from '../../core/store'
import { CS, cloudRPC, cloudSignin, ServerError, setCloud, setTok } from '../link/link'
import { dropFirst, inServerOrder } from './applying'
import { openConflicts } from './conflicts'
import { type Outcome, receive, type ServerRow } from './receiving'
import { put } from './sending'
import { type Call, COMPANIES, keepState, meet, note, noteAll, syncedAs, syncState } from './state'

interface Page {
  rows: ServerRow[]
  after: number
  more: boolean
}

/** Receives what others changed, page after page. */
async function pull(call: Call, outcome: Outcome): Promise<void> {
  async function pages(after: number, args: object, follow: (after: number) => void) {
    for (let more = true; more; ) {
      const page = await call<Page>('ql_pull', { p_after: after, ...args })
      receive(page.rows, outcome)
      ;({ after, more } = page)
      follow(after)
      // Whoever is interrupted goes on from here.
      if (page.rows.length) quietly(() => commit({ before: {} }))
    }
  }
  const { after, met, view } = syncState()
  // Somebody who may read more signed in: what was withheld comes now, though its turn is over. It comes before anything
  // else, or a run that is interrupted would leave more behind that nobody knows of.
  if (after && view !== CS.view) {
    // Nothing is kept from an Admin, so all that came until now is whole.
    if (!view) keepState({ whole: after })
    else await pages(syncState().whole ?? 0, { p_withheld: view }, () => {})
  }
  keepState({ view: CS.view })
  await pages(after, {}, after => keepState({ after }))
  if (syncState().after < after) {
    // The server was restored from an older copy: nobody knows any more what it lacks.
    keepState({ after: 0, whole: undefined, lists: {}, met: undefined })
    return pull(call, outcome)
  }
  dropFirst()
  if (met) return
  // Now that all of it is here, what is only here is new.
  noteMissing()
  keepState({ met: true })
}

function noteMissing() {
  const { companies } = ST.meta
  const missing = companies.filter(({ id }) => syncedAs(COMPANIES, id).ver === undefined)
  note(
    COMPANIES,
    missing.map(({ id }) => ({ id, change: {} })),
  )
  for (const { id } of companies) noteAll(id)
}

const OFFLINE = 'Offline – working on this device, will sync later'

const reasonOf = ({ net, message }: ServerError) => (net ? OFFLINE : `Company server: ${message}`)

/** Signs in with what was typed while the server couldn't be reached. Answers whether there is a token. */
async function signInLater(link: ServerLink): Promise<boolean> {
  const user = currentUser()
  if (!CS.pw || !user) {
    setSync('wait', 'Log in again to sync with the company server')
    return false
  }
  try {
    const { token, view } = await cloudSignin(link, user.name, CS.pw)
    // Somebody else may have signed in meanwhile.
    if (currentUser()?.id !== user.id) return false
    setTok(token, view)
    CS.pw = null
    return true
  } catch (error) {
    // The server counts wrong tries: this one isn't made again.
    if (!(error as ServerError).net) CS.pw = null
    setSync('err', reasonOf(error as ServerError))
    return false
  }
}

/** The calls of one run. It ends where another user signs in, or other data takes the place of what is open. */
export function callsTo(link: ServerLink): Call {
  const { token } = CS
  const store = ST
  return async (fn, args) => {
    const answer = await cloudRPC<never>(link, fn, { p_token: token, ...args })
    if (CS.token !== token || ST !== store) throw new ServerError('interrupted, goes on soon')
    return answer
  }
}

/** The same for what a user asked for himself. He hears what the server says, or what is `missing` here. */
export function callsFor(missing: string): Call {
  const link = CLOUD()
  if (!link?.on || !CS.token) throw new Refusal(missing)
  const call = callsTo(link)
  return (fn, args) =>
    call<never>(fn, args).catch(error => {
      error.message = `Company server: ${error.message}`
      throw error
    })
}

/** Follow each run that is finished, while no other one begins. Whatever fails there doesn't count for the run. */
export const syncedSteps: ((call: Call) => unknown)[] = []

async function goOn(call: Call) {
  const before = ST.sync
  for (const step of syncedSteps)
    try {
      await step(call)
    } catch (error) {
      console.warn('After the sync:', error)
    }
  if (ST.sync !== before) quietly(() => commit({ before: {} }))
}

/**
 * Brings this computer and the company server to the same state: first what others changed, then what changed here.
 * Answers whether it did, and nothing when it didn't begin.
 */
export async function cloudSync(link = CLOUD()): Promise<boolean | undefined> {
  if (!link?.on || CS.busy || !ST) return
  CS.busy = true
  try {
    if (!CS.token && !(await signInLater(link))) return
    setSync('busy', 'Syncing with company server…')
    const outcome: Outcome = { undone: 0, why: '', conflicts: 0 }
    meet(link)
    const call = callsTo(link)
    await pull(call, outcome)
    await put(call, outcome)
    setCloud({ ...CLOUD(), lastSync: new Date().toISOString() })
    CS.lastErr = null
    report(outcome)
    tellSynced()
    await goOn(call)
    return true
  } catch (error) {
    CS.lastErr = error as Error
    if ((error as ServerError).auth) setTok(null)
    setSync('err', reasonOf(error as ServerError))
    return false
  } finally {
    CS.busy = false
    inServerOrder()
  }
}

function report({ undone, why, conflicts }: Outcome) {
  const reason = why ? `the server refused them: ${why}` : 'your role is not allowed to make them (the server decides)'
  if (undone) tell(`${undone} change(s) were undone – ${reason}.`, 'bad')
  if (conflicts)
    tell(
      `${conflicts} record(s) were changed on two devices at the same time. Nothing was lost – check Settings → Data → Sync conflicts.`,
      'bad',
    )
}

/** Shows how the last run ended. */
export function tellSynced() {
  const { on, lastSync } = CLOUD() ?? {}
  if (!on || !lastSync || CS.lastErr) return
  const open = openConflicts().length
  if (open) setSync('err', `${open} sync conflict(s) to check`)
  else setSync('ok', `Synced with company server ${new Date(lastSync).toTimeString().slice(0, 5)}`)
}
