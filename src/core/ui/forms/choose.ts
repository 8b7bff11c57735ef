import type { Company } from '../../company'
import { kindOf, type Name, TABLES } from '../../kinds/collections'
import { type AnyRecord, recordName, recordsOf } from '../../kinds/references'
import { said, spoken } from '../../language/language'
import { dialled, plainLetters, seeker } from '../../records/find'
import { byId } from '../../records/records'
import { type Html, html, typed } from '../../values/html'
import { A, type Action, action, onChange, onClick, onInput, VALUE } from '../actions'
import { perform, render } from '../page'
import { CO, S } from '../state'
import type { Called } from './options'

declare module '../state' {
  interface ScreenState {
    /** What was typed to choose a record, or as a date that is none, by field. It stays until it means something. */
    typed?: Partial<Record<string, string>>
    /** The field whose matches are shown, and the one that Enter takes. */
    choosing?: { id: string; at: number }
  }
}

/**
 * What can be chosen besides the records of one kind, by name: ledgers follow from several. Whoever has such a list adds
 * its name.
 */
export interface OtherChoices {}

interface OtherChoice {
  /** The field of records that holds the id of one. */
  field?: string
  /** All of them: the same list for as long as nothing changes. */
  list(company: Company): readonly AnyRecord[]
  /** Also one that is no longer offered. */
  find(company: Company, id: string): AnyRecord | undefined
  /** What tells it from others with its name. */
  note(record: AnyRecord): string
  /** Whether its name is ours, and not one that somebody typed. */
  isOurs?(record: AnyRecord): boolean
}

export const otherChoices: Partial<Record<keyof OtherChoices, OtherChoice>> = {}

export type Choosable = Name | keyof OtherChoices

const isKind = (name: Choosable): name is Name => (TABLES as string[]).includes(name)
const offered = (name: Choosable) => (isKind(name) ? recordsOf(CO(), name) : (otherChoices[name]?.list(CO()) ?? []))
const find = (name: Choosable, id: string | undefined) =>
  isKind(name) ? byId(recordsOf(CO(), name), id) : id ? otherChoices[name]?.find(CO(), id) : undefined

const isOurs = (name: Choosable, record: AnyRecord) => !isKind(name) && otherChoices[name]?.isOurs?.(record) === true

const MOST = 8

const texts = new WeakMap<AnyRecord, string>()

/** What can be sought in a record, each text on a line; worked out once for each version of it. */
export function textOf(name: Choosable, record: AnyRecord): string {
  if (isOurs(name, record)) return plainLetters(['', ...spoken(recordName(record)), ''].join('\n'))
  const known = texts.get(record)
  if (known !== undefined) return known
  const { tell = [], found } = isKind(name) ? kindOf(name) : {}
  const others = [...tell.map(field => record[field]), ...(found?.(record as never) ?? [])]
  const made = plainLetters(['', recordName(record), ...others.map(text => dialled(String(text ?? ''))), ''].join('\n'))
  texts.set(record, made)
  return made
}

/** Of what belongs to a day, the newest is meant more often than the oldest. */
function inTurn(name: Choosable): readonly AnyRecord[] {
  const { dates } = isKind(name) ? kindOf(name) : {}
  return Array.isArray(dates) && dates.length ? offered(name).toReversed() : offered(name)
}

interface Match {
  name: Choosable
  record: AnyRecord
}

/** The records that fit best: see `rankOf`. */
export function matches(names: readonly Choosable[], text: string, most = MOST, only?: Choice['only']): Match[] {
  const typed = plainLetters(text.trim())
  const fits = seeker(typed)
  const words = typed.split(/\s+/)
  const ranks: Match[][] = [[], [], [], [], [], []]
  for (const name of names) {
    for (const record of inTurn(name)) {
      const known = textOf(name, record)
      if (!fits(known)) continue
      const found = ranks[typed ? rankOf(known, typed, words) : 0]
      if (!found || found.length >= most || only?.(record) === false) continue
      found.push({ name, record })
      if (!typed && found.length === most) return found
    }
  }
  return ranks.flat().slice(0, most)
}

/** "helmet 2" means the second helmet, and not one whose barcode has a 2 in it. */
function rankOf(known: string, typed: string, words: readonly string[]): number {
  if (known.includes(`\n${typed}\n`)) return 0
  if (known.startsWith(`\n${typed}`)) return 1
  const end = known.indexOf('\n', 1)
  const begins = (word: string, mark: string) => {
    const at = known.indexOf(mark + word)
    return at >= 0 && at < end
  }
  if (words.every(word => begins(word, '\n') || begins(word, ' '))) return 2
  if (known.includes(`\n${typed}`)) return 3
  return words.every(word => begins(word, '')) ? 4 : 5
}

/** What the matches of a kind tell besides their names, where that isn't what else can be sought. */
export const matchNotes = new Map<Name, (id: string) => string>()

/** What tells a match from others with its name. */
function noteOn({ name, record }: Match): Called {
  if (!isKind(name)) return otherChoices[name]?.note(record) ?? ''
  const told = (kindOf(name).tell ?? []).flatMap(field => record[field] || [])
  return matchNotes.get(name)?.(record.id) ?? typed(told.slice(0, 2).join(' · '))
}

let foundBy = ''

/** What was typed to find the record that is being chosen: the barcode of a carton means more than its item. */
export const soughtBy = () => foundBy

/** Text that was typed into a field and means nothing there yet. */
export const unchosen = (id: string) => S.typed?.[id]

/** Begins anew with all fields whose ids begin so. */
export function forgetTyped(prefix: string) {
  S.typed = Object.fromEntries(Object.entries(S.typed ?? {}).filter(([id]) => !id.startsWith(prefix)))
  if (S.choosing?.id.startsWith(prefix)) S.choosing = undefined
}

const openChoice = action('openChoice', {}, (id: string) => {
  if (S.choosing?.id === id) return
  S.choosing = { id, at: -1 }
  // What is typed next takes the place of the chosen name.
  document.querySelector<HTMLInputElement>(`#${CSS.escape(id)}`)?.select()
})

/** An emptied field means nobody. */
const typeChoice = action('typeChoice', {}, (id: string, text: string, run: string, ...args: unknown[]) => {
  S.choosing = { id, at: 0 }
  S.typed = { ...S.typed, [id]: text }
  if (text) return
  delete S.typed[id]
  return A[run]?.(...([...args, ''] as never[]))
})

/** Some texts may find a record, and are as good without. */
const typeText = action('typeText', {}, (id: string, text: string, run: string, ...args: unknown[]) => {
  S.choosing = text ? { id, at: -1 } : undefined
  return A[run]?.(...([...args, text] as never[]))
})

function closeChoice(id: string) {
  S.choosing = undefined
  delete S.typed?.[id]
}

const pickChoice = action('pickChoice', {}, (id: string, record: string, run: string, ...args: unknown[]) => {
  const field = document.querySelector<HTMLInputElement>(`#${CSS.escape(id)}`)
  foundBy = field?.value ?? ''
  closeChoice(id)
  field?.focus()
  const done = A[run]?.(...([...args, record] as never[]))
  render()
  // What is typed next takes the place of the chosen name, unless the choice led on.
  if (document.activeElement === field) field?.select()
  return done
})

/** What isn't in the list goes to the action as it was typed. */
const leaveChoice = action(
  'leaveChoice',
  {},
  (id: string, text: string, of: Choosable[], run: string, ...args: unknown[]) => {
    if (!unchosen(id) || matches(of, text).length) return
    closeChoice(id)
    return A[run]?.(...([...args, text] as never[]))
  },
)

/** A list is open for as long as the keys are in its field or on a match. */
export function closeOthers(focused: Element) {
  const { id } = S.choosing ?? {}
  if (id && focused.closest('.choose')?.querySelector('input')?.id !== id) S.choosing = undefined
}

/** Answers whether the key did something here. */
export function keyInChoice(id: string, key: string): boolean {
  const list = document.getElementById(`${id}-list`)
  const options = list?.querySelectorAll<HTMLElement>('[role="option"], [role="row"]') ?? []
  const at = S.choosing?.id === id ? S.choosing.at : undefined
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    if (at !== undefined && !options.length) return false
    const next = (at ?? -1) + (key === 'ArrowDown' ? 1 : -1)
    perform(() => {
      S.choosing = { id, at: Math.min(Math.max(next, 0), Math.max(options.length - 1, 0)) }
    })
    return true
  }
  // A list that lies over nothing stays, and closes with its dialog.
  if (at === undefined || (key !== 'Enter' && !list?.matches('[popover]'))) return false
  if (key === 'Escape') perform(() => closeChoice(id))
  else if (key === 'Enter' || key === 'Tab') options[at]?.click()
  // Tab goes on to the next field as well.
  return key === 'Escape' || (key === 'Enter' && options[at] !== undefined)
}

export interface Choice {
  /** Of the field. */
  id: string
  of: readonly Choosable[]
  /** Which of them are offered, where not all are. */
  only?: (record: AnyRecord) => boolean
  /** Id of the chosen record. */
  chosen: string | undefined
  hint?: string
  /** For fields without a label. */
  label?: string
  /** Whether a text that isn't in the list will do as well. */
  free?: boolean
  /** Where a text goes that is typed here, as arguments of the action: it may find a record, and is as good without. */
  text?: readonly unknown[]
  /** What else is told of each match. */
  note?: (record: string) => string
  /** What else the field hears of. */
  more?: Html
}

/** As many as the list shows, and whether there are more. */
function firstMatches(of: readonly Choosable[], text: string, only: Choice['only']): [Match[], boolean] {
  const found = matches(of, text, MOST + 1, only)
  return [found.slice(0, MOST), found.length > MOST]
}

/** A search box that chooses a record. The action gets its id, and an empty text for none. */
export function choose<Args extends unknown[]>(
  { id, of, only, chosen, hint, label, free, text, note, more }: Choice,
  run: Action<(...args: [...Args, string]) => unknown>,
  ...args: Args
): Html {
  const entered = text ? chosen : unchosen(id)
  const called = ({ name, record }: Match) => (isOurs(name, record) ? said : String)(recordName(record))
  const [match] = of.flatMap(name => {
    const record = find(name, chosen)
    return record ? { name, record } : []
  })
  const shown = entered ?? (match ? called(match) : '')
  const open = S.choosing?.id === id ? S.choosing : undefined
  const [found, hasMore] = open ? firstMatches(of, entered ?? '', only) : [[]]
  const first = open && found[open.at]
  const options = found.map(
    (match, at) => html`
      <li role="option" id="${id}-${match.record.id}" tabindex="-1" aria-selected="${String(at === open?.at)}"
        ${onClick(pickChoice, id, match.record.id, run.key, ...args)}>
        <span dir="auto">${typed(called(match))}</span> <span class="muted small">${noteOn(match)}${note && html` · ${note(match.record.id)}`}</span>
      </li>`,
  )
  // Of its own, so that it isn't read again while another line is typed into.
  const field = html`
      <input id="${id}" class="search" value="${shown}" title="${match && typed(shown)}" placeholder="${hint}" autocomplete="off" role="combobox"
        aria-autocomplete="list" aria-expanded="${String(found.length > 0)}" aria-controls="${id}-list"
        ${entered && !found.length && !free && !text && html`aria-invalid="true"`} ${label && html`aria-label="${label}"`}
        ${first && html`aria-activedescendant="${id}-${first.record.id}"`}
        ${text ? onInput(typeText, id, VALUE, run.key, ...text) : html`${onClick(openChoice, id)} ${onInput(typeChoice, id, VALUE, run.key, ...args)}`}
        ${free && onChange(leaveChoice, id, VALUE, [...of], run.key, ...args)} ${more}>`
  return html`
    <div class="choose">
      ${field}
      ${
        open &&
        html`
          <ul class="over matches" id="${id}-list" role="listbox" popover="manual">
            ${options}${hasMore && html`<li class="muted">There are more: type on to find them</li>`}
            ${entered && !text && !found.length && html`<li class="muted">Nothing found</li>`}
          </ul>`
      }
    </div>`
}
