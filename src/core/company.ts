import type { AuditEntry } from './audit'
import { TABLES } from './kinds/collections'
import { defaultSettings, type Settings } from './settings'
import { freeze } from './values'

/** The kinds of records that a company holds, each under the name of its list. Each module adds its own. */
export interface Collections {
  audit: AuditEntry
  posShifts: { id: string }
}

type Lists = { readonly [Name in keyof Collections]: readonly Readonly<Collections[Name]>[] }

/** Always holds the newest lists and settings. These never change themselves: records.ts sets new ones. */
export type Company = Lists & {
  readonly settings: Readonly<Settings>
  /** Damaged records, by list: no figure could reckon with them, but nothing is thrown away. */
  readonly unreadable?: Readonly<Record<string, readonly unknown[]>>
}

/** What every company has from the start: somewhere to keep its money and its goods. */
export const firstRecords = (): Pick<Lists, 'accounts' | 'warehouses'> => ({
  accounts: [
    { id: 'acCash', name: 'Cash in hand', type: 'cash', number: '', opening: 0 },
    { id: 'acBank', name: 'Main bank account', type: 'bank', number: '', opening: 0 },
  ],
  warehouses: [{ id: 'wh1', name: 'Main warehouse', address: '' }],
})

/** A company with the given contents; for the rest it is new. */
export const newCompany = ({ settings, ...lists }: Partial<Lists> & { settings?: Partial<Settings> }): Company => ({
  ...(Object.fromEntries(TABLES.map(name => [name, []])) as unknown as Lists),
  ...freeze(structuredClone({ ...firstRecords(), ...lists })),
  settings: freeze({ ...defaultSettings(), ...structuredClone(settings) }),
})

export const emptyCo = (name: string) => newCompany({ settings: defaultSettings(name) })
