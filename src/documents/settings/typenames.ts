import type { Company } from '../../core/company'
import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import { T, typeName } from '../../core/trade/doctypes'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Types of documents that nobody begins any more. */
    typeOff: Readonly<Record<string, 1>>
  }
}
firstSettings({ typeOff: {} })

/** Calls a type of documents something else; without a name, what it is called usually. */
export function renameType(company: Company, type: string, given: string) {
  const { titles, typeNames } = company.settings
  const [before, usual] = [typeName(company, type), T[type]?.n ?? type]
  const name = given.trim().slice(0, 40).trim() || usual
  const { [type]: _, ...others } = typeNames
  // What is printed follows, unless the company chose a title of its own.
  const follows = !titles[type] || titles[type] === before.toUpperCase()
  changeSettings(company, {
    typeNames: name === usual ? others : { ...others, [type]: name },
    ...(follows && { titles: { ...titles, [type]: name.toUpperCase() } }),
  })
}

export function offerType(company: Company, type: string, on: boolean) {
  const { [type]: _, ...others } = company.settings.typeOff
  changeSettings(company, { typeOff: on ? others : { ...others, [type]: 1 } })
}

export const isOffered = ({ settings: { typeOff } }: Company, type: string) => !typeOff[type]

/** The types of which somebody may begin a document: all of them rather than none. */
export function offeredTypes(company: Company, types: readonly string[]): readonly string[] {
  const offered = types.filter(type => isOffered(company, type))
  return offered.length ? offered : types
}
