import { coAllowed, currentUser, demand, Refusal } from './access/access'
import { putUser } from './access/users'
import { audit } from './audit'
import { type Company, emptyCo } from './company'
import { inText, kindOf, type Name, TABLES } from './kinds/collections'
import { coinDec } from './money/money'
import { packDefaults } from './money/region'
import { changeGuards, choose, replaceLists, whole } from './records/records'
import { chooseMeta, ST } from './store'
import { gid } from './values/values'

/** What the program starts with is called so, until somebody makes it his own. */
export const isSample = ({ settings }: Company) => settings.name.trimEnd().endsWith('(Sample)')

declare module './settings/settings' {
  interface Settings {
    /** Whether it was made as a demo. Only then it can be begun anew. */
    demo?: boolean
  }
}

/** Whether everything in it is invented. */
export const isDemoCo = ({ settings }: Company) => settings.demo === true

export const demoCoId = () => ST.meta.companies.find(({ id }) => ST.cos[id] && isDemoCo(ST.cos[id]))?.id

/** Puts a new company into the store. Answers its id. */
export function keepCompany(company: Company): string {
  const id = `co${gid()}`
  ST.cos[id] = company
  chooseMeta({ companies: [...ST.meta.companies, { id, name: company.settings.name }] })
  // Whoever may open only some also gets the one that he makes.
  const user = currentUser()
  if (user?.cos?.length) putUser({ ...user, cos: [...user.cos, id] })
  return id
}

/** Puts a company in the place of another one. */
export function replaceCompany(id: string, company: Company) {
  const old = ST.cos[id] as Company
  ST.cos[id] = company
  try {
    // Whoever follows changes, such as other computers, hears of all that is another now.
    for (const guard of changeGuards) guard(company, old)
  } catch (error) {
    ST.cos[id] = old
    throw error
  }
  const { name } = company.settings
  chooseMeta({ companies: ST.meta.companies.map(entry => (entry.id === id ? { ...entry, name } : entry)) })
}

/** Makes a company, in the country of another one if none is named. Answers its id. */
export function addCompany({ settings }: Company, given: string, country = settings.country): string {
  demand({ edit: 'set' })
  const name = given.trim()
  if (!name) throw new Refusal('Type the company name')
  const company = emptyCo(name)
  const { currency, currencySymbol, taxLabel, taxRate, taxRateManual, trnLabel, fyStart, packVer } = settings
  const tax = { taxLabel, taxRate, taxRateManual, trnLabel, fyStart, packVer }
  const same = { currency, currencySymbol, decimals: coinDec(currency), ...tax }
  choose(company, { country, ...(country === settings.country ? same : packDefaults(country)) })
  const id = keepCompany(company)
  audit(company, 'Company created', name)
  return id
}

/** Those that the user may open. */
export const ownCompanies = () => ST.meta.companies.filter(({ id }) => coAllowed(id))

export function demandRemovable(id: string) {
  demand({ right: 'del', edit: 'set' })
  if (!coAllowed(id)) throw new Refusal('Your user cannot open this company')
  if (ownCompanies().length < 2) throw new Refusal('Keep at least one company')
}

/** Deletes a company for good. Another one has to be open by then. */
export function deleteCompany(open: Company, id: string) {
  demandRemovable(id)
  const name = ST.cos[id]?.settings.name
  delete ST.cos[id]
  chooseMeta({ companies: ST.meta.companies.filter(company => company.id !== id) })
  audit(open, 'Company deleted', name)
}

/** Money stays in its places. */
const cleared = () => TABLES.filter(name => name !== 'accounts' && !kindOf(name).lasting)

/** What a company would lose, in words: "38 documents, 5 customers". */
export function clearedRecords(company: Company): string {
  const counts = cleared().map(name => ({ name, count: company[name].length - (kindOf(name).first?.length ?? 0) }))
  return counts
    .filter(({ count }) => count > 0)
    .sort((a, b) => b.count - a.count)
    .map(({ name, count }) => `${count} ${inText(count === 1 ? kindOf(name).one : kindOf(name).many)}`)
    .join(', ')
}

/** Leaves a company as if it was new, with its settings. */
export function clearCompany(company: Company) {
  demand({ right: 'del', edit: 'set' })
  const { numbering } = company.settings
  const begun = Object.entries(numbering).map(([type, { period: _, ...series }]) => [type, { ...series, next: 1 }])
  whole(company, () => {
    const first = (name: Name) => kindOf(name).first ?? []
    replaceLists(company, {
      ...Object.fromEntries(cleared().map(name => [name, first(name)])),
      accounts: company.accounts.map(account => ({ ...account, opening: 0 })),
    })
    choose(company, { numbering: Object.fromEntries(begun) })
    audit(company, 'Company data cleared')
  })
}
