import type { Company } from '../../core/company'
import { plainLetters } from '../../core/records/find'
import { byId } from '../../core/records/records'
import type { Doc } from '../../core/trade/documents'

/** What documents are searched for: texts in some of their fields, and their highlight colour. All of it must fit. */
export interface AdvSearch {
  rules: { field: string; text: string }[]
  /** Empty where any will do; "none" for those without. */
  hl: string
}

type TextIn = (company: Company, doc: Doc) => string | undefined

/** What can be searched, by key. */
export const ADV_F: Record<string, { name: string; text: TextIn }> = {
  party: { name: 'Customer / supplier', text: (_, { partyName }) => partyName },
  number: { name: 'Number', text: (_, { number }) => number },
  item: {
    name: 'Item',
    text: (_, { lines }) => lines.map(({ desc, spec }) => `${desc ?? ''} ${spec ?? ''}`).join(' '),
  },
  ref: { name: 'Reference', text: (_, { ref }) => ref },
  notes: { name: 'Notes', text: (_, { notes }) => notes },
  sp: { name: 'Salesperson', text: ({ salespersons }, { spId }) => byId(salespersons, spId)?.name },
  priv: { name: 'Private note', text: (_, { priv }) => priv },
}

const usedRules = ({ rules }: AdvSearch) => rules.filter(({ text }) => text)

/** Whether it leaves anything out. */
export const isActive = (search: AdvSearch) => search.hl !== '' || usedRules(search).length > 0

/** Tells which documents a search finds. */
export function advOk(company: Company, search: AdvSearch): (doc: Doc) => boolean {
  const { hl } = search
  const rules = usedRules(search).map(({ field, text }) => [ADV_F[field]?.text, plainLetters(text)] as const)
  return doc =>
    (!hl || (doc.hl || 'none') === hl) &&
    rules.every(([textIn, sought]) => plainLetters(String(textIn?.(company, doc) ?? '')).includes(sought))
}

/** A search in words, without its colour. */
export const advWords = (search: AdvSearch) =>
  usedRules(search).map(({ field, text }) => `${ADV_F[field]?.name} contains “${text}”`)
