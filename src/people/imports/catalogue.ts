import { type Access, allOf, refusal } from '../../core/access/access'
import { att, leave } from './kinds/days'
import type { ImportKind } from './kinds/kind'
import { comp, items, sal } from './kinds/pay'
import { bank, emp, org } from './kinds/people'

/** What can be imported of people and pay, in the order of the screen. */
export const IMPK = { emp, att, leave, org, sal, bank, comp, var: items } satisfies Record<string, ImportKind>

export type KindKey = keyof typeof IMPK

export const kindsOf = (area: ImportKind['area']): KindKey[] =>
  (Object.keys(IMPK) as KindKey[]).filter(key => IMPK[key].area === area)

/** Who may bring such a file in. */
export const toImport = (key: KindKey): Access => allOf({ right: 'import' }, IMPK[key].access())

/** Who may have its template: whoever sees what stands in it. Accounts are for those who look after salaries. */
export const toTake = (key: KindKey): Access =>
  key === 'bank' || !refusal(IMPK[key].access()) ? IMPK[key].access() : { view: IMPK[key].area }
