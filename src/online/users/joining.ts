import { Refusal } from '../../core/access/access'
import { pwHash } from '../../core/access/passwords'
import { goOnAs } from '../../core/access/signin'
import { createAdmin, demandFirstAdmin, type FirstAdmin, putUser } from '../../core/access/users'
import { audit } from '../../core/audit'
import { addCompany, clearedRecords, deleteCompany, isSample } from '../../core/companies'
import { type Company, emptyCo } from '../../core/company'
import { byId } from '../../core/records/records'
import { aside } from '../../core/saving/cycle'
import type { ServerLink } from '../../core/serverlink'
import { changeSettings } from '../../core/settings/changesettings'
import { openStore, ST, type Store } from '../../core/store'
import { type AskCode, CS, cloudSignin, setTok } from '../link/link'
import { cloudSync } from '../sync/run'
import { cloudUsers } from './users'

/** Whether somebody has worked there: a sample has records, too, but nobody's. */
const isUsed = (company: Company) => clearedRecords(company) !== '' && (!isSample(company) || company.audit.length > 0)

/** What is on this computer and would be lost. */
export const usedCompanies = () => Object.values(ST.cos).filter(isUsed)

/** With what a new firm begins: what is on this computer, nothing, or a company to try things on. */
export type Start = 'keep' | 'empty' | 'sample'

export interface Founding extends FirstAdmin {
  company: string
  country: string
  start: Start
}

export function demandFounding({ company, start, ...admin }: Founding) {
  if (!(company.trim() || start === 'keep') || !admin.name.trim())
    throw new Refusal('Enter the company name and your name', { field: company.trim() ? 'name' : 'company' })
  demandFirstAdmin(admin)
}

/** Makes the company with which a firm begins, and its Admin. `open` shows a company, and answers it. */
export async function found(open: (id: string) => Company, founding: Founding) {
  const { company: name, country, start } = founding
  demandFounding(founding)
  const before = ST.cos[ST.meta.current] as Company
  const isOther = start !== 'keep' && country !== before.settings.country
  let company = before
  if (start === 'empty') {
    const others = ST.meta.companies
    company = open(addCompany(before, name, country))
    for (const { id } of others) deleteCompany(company, id)
  } else {
    changeSettings(company, { ...(name.trim() && { name }), ...(isOther && { country }) })
    audit(company, 'Company created', company.settings.name)
  }
  if (isOther) audit(company, 'Country chosen at setup', country)
  await createAdmin(company, founding)
}

/** Signs somebody in whom the company server has let in. His password also opens this computer when it can't be reached. */
export async function enterAs(open: () => Company, id: string, password: string): Promise<string> {
  const pw = await pwHash(password)
  const user = byId(ST.meta.users, id)
  if (!user) throw new Refusal('Signed in, but your user was not found – try again')
  putUser({ ...user, pw, last: new Date().toISOString() })
  goOnAs(id)
  audit(open(), 'Logged in (online)', user.name)
  return user.name
}

const NOTHING = 'Signed in, but the company has no data on the server yet. Ask the Admin to switch on the web portal.'

/**
 * Gets all that a user may see of a company on the server. It is made aside: the open store stays as it is, whatever
 * happens on the way.
 */
export async function download(
  link: ServerLink,
  name: string,
  password: string,
  askCode: AskCode,
  begun: () => void,
): Promise<{ store: Store; uid: string }> {
  const { token, uid, view } = await cloudSignin(link, name, password, askCode)
  begun()
  const before = ST
  const { devId } = before.meta
  return aside(async () => {
    try {
      setTok(token, view)
      // Whatever is drawn meanwhile finds a company, which belongs to nobody.
      openStore({
        v: 3,
        meta: { v: 3, companies: [], users: [], login: true, current: '', audit: [], devId },
        cos: { '': emptyCo('') },
      })
      await cloudUsers(link)
      if (!(await cloudSync(link))) throw CS.lastErr
      if (!byId(ST.meta.users, uid) || !ST.meta.companies.length) throw new Refusal(NOTHING)
      const { '': _, ...cos } = ST.cos
      return { store: { ...ST, cos }, uid }
    } catch (error) {
      setTok(null)
      throw error
    } finally {
      openStore(before)
    }
  })
}
