/*
 * Keeps the attendance codes of a company: eight built-in ones, which it may restyle or switch
 * off, and those it adds itself. The settings hold what was saved, and `attCodes` lays that over
 * the built-in list, so readers go through it and not through the settings. Saving, adding and
 * deleting each write the whole list back, together with a line in the audit log.
 */
import { Refusal } from '../../core/access/access'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { derived } from '../../core/records/derived'
import { choose, whole } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import type { Figure } from '../../core/values/values'

/** A mark for a day. Companies have their own; each counts as one of eight kinds, and salaries go by these. */
export interface AttendanceCode {
  code: string
  name: string
  color: string
  kind: AttendanceKind
  /** What a day of it has, where that isn't the usual day. */
  hours: Figure
  /**
   * Switched off, a code stays in `attCodes`, so days already marked with it still find their name
   * and kind.
   */
  off: boolean
  custom: boolean
}

declare module '../../core/settings/settings' {
  interface Settings {
    attCodes: readonly AttendanceCode[]
  }
}
firstSettings({ attCodes: [] })

/** The kinds, and what a new code of each looks like. */
export const ATT_KINDS = {
  P: { name: 'Present (worked)', color: '#15803d' },
  H: { name: 'Half day', color: '#b45309' },
  L: { name: 'Paid leave', color: '#1d4ed8' },
  S: { name: 'Sick leave (paid)', color: '#0e7490' },
  U: { name: 'Unpaid leave', color: '#6d28d9' },
  A: { name: 'Absent', color: '#be123c' },
  HO: { name: 'Holiday (paid)', color: '#be185d' },
  W: { name: 'Weekly off', color: '#64748b' },
} as const
export type AttendanceKind = keyof typeof ATT_KINDS

/**
 * The code is its own kind here. Hours are 0 unless given; `P` and `H` get an empty value instead,
 * so that `coded` falls back to the usual day: with 8 hours a day, `H` becomes 4.
 */
const builtIn = (code: AttendanceKind, name: string, color: string, hours: Figure = 0): AttendanceCode => ({
  code,
  name,
  color,
  hours,
  kind: code,
  off: false,
  custom: false,
})

const ATT_BASE: readonly AttendanceCode[] = [
  builtIn('P', 'Present', '#15803d', ''),
  builtIn('A', 'Absent', '#e11d48'),
  builtIn('H', 'Half day', '#b45309', ''),
  builtIn('L', 'Paid leave', '#2563eb'),
  builtIn('S', 'Sick leave', '#0e7490'),
  builtIn('U', 'Unpaid leave', '#7c3aed'),
  builtIn('HO', 'Holiday', '#db2777'),
  builtIn('W', 'Weekly off', '#94a3b8'),
]

/** Whether we gave a code its name, and nobody changed it. */
export const isOurName = (name: string) => ATT_BASE.some(base => base.name === name)

/** All codes of a company, those that are switched off too: the built-in ones first. */
export const attCodes = derived(({ settings }: Company): readonly AttendanceCode[] => {
  const saved = settings.attCodes
  const isBase = ({ code }: AttendanceCode) => ATT_BASE.some(base => base.code === code)
  return [
    ...ATT_BASE.map(base => {
      const own = saved.find(({ code }) => code === base.code)
      // The saved entry wins over the built-in one, except for the kind. Salaries go by the kind,
      // so a company can rename `L` but can't make it count as anything else.
      return { ...base, ...own, kind: base.kind, custom: false }
    }),
    ...saved.filter(entry => entry.custom && !isBase(entry)).map(entry => ({ ...entry, off: Boolean(entry.off) })),
  ]
})

export const attCode = (company: Company, code: string): AttendanceCode | undefined =>
  attCodes(company).find(entry => entry.code === code)

/** What a code counts as. One that is gone counts as itself. */
export const attKind = (company: Company, code: string): string => attCode(company, code)?.kind ?? code

/**
 * Replaces the whole list, so a code of the company's own that is missing in `codes` is gone
 * afterwards.
 */
export function saveCodes(company: Company, codes: readonly AttendanceCode[]) {
  if (codes.filter(({ off }) => !off).length < 2) throw new Refusal('Keep at least two codes switched on')
  // A name that was cleared goes back to the one the code has now, before anything is saved.
  const named = codes.map(entry => ({
    ...entry,
    name: entry.name.trim() || (attCode(company, entry.code)?.name ?? ''),
  }))
  whole(company, () => {
    choose(company, { attCodes: named })
    audit(company, 'Attendance codes saved', codes.map(({ code, off }) => code + (off ? '(off)' : '')).join(' '))
  })
}

export function addCode(company: Company, typed: string, name: string, kind: AttendanceKind) {
  // Letters are made capitals before the checks, so “ wfh ” becomes “WFH” and can't stand beside
  // it as a second code.
  const code = typed.trim().toUpperCase()
  if (!/^[A-Z]{1,4}$/.test(code)) throw new Refusal('Code: 1 to 4 letters', { field: 'code' })
  // This also finds built-in codes and those that are switched off. A code must be unique, because
  // days store nothing but its letters.
  if (attCode(company, code)) throw new Refusal('This code already exists', { field: 'code' })
  if (!name.trim()) throw new Refusal('Give the name', { field: 'name' })
  const { color, name: counts } = ATT_KINDS[kind]
  const added = { code, name: name.trim(), kind, color, hours: '', off: false, custom: true }
  whole(company, () => {
    // The list is saved with the built-in codes in it; `attCodes` merges those by their letters,
    // so they don't appear twice.
    choose(company, { attCodes: [...attCodes(company), added] })
    audit(company, 'Attendance code added', `${code} = ${added.name} (${counts})`)
  })
}

export function deleteCode(company: Company, code: string) {
  // A day keeps just the letters in `s`. Without the code, `attKind` would return those letters
  // instead of a kind, and the day would no longer count as what it was.
  if (company.timesheets.some(({ days }) => Object.values(days).some(({ s }) => s === code)))
    throw new Refusal(`“${code}” is used in timesheets – switch it off instead`)
  whole(company, () => {
    choose(company, { attCodes: attCodes(company).filter(entry => entry.code !== code) })
    audit(company, 'Attendance code deleted', code)
  })
}
