/*
 * Takes requests for an account and finds those still waiting. `signupSend` checks name and
 * password first, then either hands the request to the company server or stores a switched-off
 * user here. `pendingUsers` recognises such users by their two flags.
 */
import { Refusal } from '../../core/access/access'
import { pwHash, pwPolicy } from '../../core/access/passwords'
import { newUser, putUser } from '../../core/access/users'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import type { ServerLink } from '../../core/serverlink'
import { ST } from '../../core/store'
import { cloudRPC } from '../link/link'
import { cloudUserSave } from './users'

/** Those who asked for an account and have none yet. */
export const pendingUsers = () => ST.meta.users.filter(({ pending, off }) => pending && off)

const MOST = 100
const LONGEST_NOTE = 200

export interface Request {
  name: string
  password: string
  note?: string
}

/** Asks an Admin for an account: on the company server, or on this computer while there is none. */
export async function signupSend(company: Company, link: ServerLink | undefined, request: Request) {
  const { password, note = '' } = request
  const name = request.name.trim()
  if (name.length < 2 || name.length > 60) throw new Refusal('Type your name (2 to 60 characters)', { field: 'name' })
  const weakness = pwPolicy(password)
  if (weakness) throw new Refusal(weakness, { field: 'password' })
  // The server gets the request and nothing is stored here, so the checks for a taken name and for
  // too many requests below are not run.
  if (link?.on) {
    await cloudRPC(link, 'ql_signup', { p_company: link.cid, p_name: name, p_pw: password, p_note: note })
    return
  }
  // Hashed before the checks that follow: from there to `putUser` nothing is awaited, so two
  // requests at once can't both get the same name.
  const pw = await pwHash(password)
  if (ST.meta.users.some(user => user.name.toLowerCase() === name.toLowerCase()))
    throw new Refusal('This user name is already taken – choose another', { field: 'name' })
  if (pendingUsers().length >= MOST) throw new Refusal('Too many requests are waiting – ask the Admin')
  const asked = new Date().toISOString()
  // `off` and `pending` together make `pendingUsers` find him. The note is cut to 200 characters,
  // not refused.
  const user = { ...newUser('Viewer'), name, pw, off: true, pending: true, note: note.slice(0, LONGEST_NOTE), asked }
  putUser(user)
  audit(company, 'Account requested', name)
  await cloudUserSave(user.id, password)
}
