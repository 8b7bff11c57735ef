import { Refusal } from '../../core/access/access'
import { despiteLocks } from '../../core/access/lock'
import type { Company } from '../../core/company'
import { put, whole } from '../../core/records/records'
import { changeSettings } from '../../core/settings/changesettings'
import { firstSettings } from '../../core/settings/settings'
import type { Doc } from '../../core/trade/documents'

declare module '../../core/settings/settings' {
  interface Settings {
    docFields: string[]
    /** The types of documents that show a field of `docFields`; without any, all do. */
    docFieldTypes: Record<string, string[]>
  }
}
firstSettings({ docFields: [], docFieldTypes: {} })

/** The company's own fields that documents of a type have. */
export const docFieldsOf = ({ settings: { docFields, docFieldTypes } }: Company, type: string): string[] =>
  docFields.filter(name => !docFieldTypes[name]?.length || docFieldTypes[name].includes(type))

const without = <Value>(values: Readonly<Record<string, Value>>, name: string) =>
  Object.fromEntries(Object.entries(values).filter(([key]) => key !== name))

export function addDocField(company: Company) {
  const { docFields } = company.settings
  let name = 'New field'
  for (let n = 2; docFields.includes(name); n++) name = `New field ${n}`
  changeSettings(company, { docFields: [...docFields, name] })
}

/** What documents hold in the field stays with them, and comes back with its name. */
export function deleteDocField(company: Company, name: string) {
  const { docFields, docFieldTypes } = company.settings
  changeSettings(company, {
    docFields: docFields.filter(other => other !== name),
    docFieldTypes: without(docFieldTypes, name),
  })
}

/** Documents know their fields by name, and take the new one with them. */
export function renameDocField(company: Company, before: string, given: string) {
  const name = given.trim()
  const { docFields, docFieldTypes } = company.settings
  if (name === before) return
  if (!name) throw new Refusal('Type a name, or remove the field')
  if (docFields.includes(name)) throw new Refusal(`There is already a field “${name}”`)
  const moved = <Value>(values: Readonly<Record<string, Value>>) => {
    const value = values[before]
    return value === undefined ? { ...values } : { ...without(values, before), [name]: value }
  }
  const renamed = <Row extends Doc>(docs: readonly Row[]) =>
    docs.filter(({ extra }) => extra?.[before]).map(doc => ({ ...doc, extra: moved(doc.extra ?? {}) }))
  whole(company, () => {
    changeSettings(company, {
      docFields: docFields.map(other => (other === before ? name : other)),
      docFieldTypes: moved(docFieldTypes),
    })
    despiteLocks(() => put(company, 'docs', renamed(company.docs)))
    put(company, 'bin', renamed(company.bin))
  })
}

/** Chooses the types of documents that show a field. */
export function showDocField(company: Company, name: string, types: string[]) {
  const others = without(company.settings.docFieldTypes, name)
  changeSettings(company, { docFieldTypes: types.length ? { ...others, [name]: types } : others })
}
