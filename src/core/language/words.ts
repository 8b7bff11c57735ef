import { literally } from '../values/values'

/**
 * English phrases, and what they are in one language: `{1}` is the first gap, `[1]` the same where it says something in
 * our words. Where a number has a say, the forms for it stand side by side, in the order of `FORMS`.
 */
export type Words = Record<string, string>

const FORMS = { ar: ['one', 'two', 'few', 'many', 'other'], ur: ['one', 'other'] }
export type Language = keyof typeof FORMS

/** Around what fills a gap, so that it doesn't turn the words beside it round. */
export const [APART, END] = ['\u2068', '\u2069']

/** Where a text goes the way of its first letter, ours go from the right, also those that begin with "VAT". */
export const fromRight = (text: string) =>
  /^[^\p{L}]*[a-z]/iu.test(text) && /\p{Script=Arabic}/u.test(text) ? `\u200F${text}` : text

/** Goes from the left, whatever stands around it. */
const LATIN = '\u200E'
const hasSigns = (text: string) => /[^\w\s]/.test(text) && !/\p{Script=Arabic}/u.test(text)

/** Latin letters keep their full stop behind them, and phone numbers their order. */
export const asTyped = (text: string) => (hasSigns(text) ? LATIN + text + LATIN : text)

/** What is added to a word, as " (12)", goes on from there: its space would come at the other end. */
export const spaceOf = (added: string) => (added.startsWith(' ') ? '\u200F' : '')

/** A text without the marks that keep its parts in order. */
export const unmarked = (text: string) => text.replace(/[\u200E\u200F\u2068\u2069]/g, '')

/** A text is some words, a gap, or a tag. */
type Part = string | { gap: number; isOurs: boolean } | { tag: string }

export const partsOf = (said: string): Part[] =>
  said
    .split(/(\{\d+\}|\[\d+\]|<\/?\w+>)/)
    .filter(Boolean)
    .map(part => {
      const [, mark, gap, tag = ''] = /^(?:([{[])(\d+)[}\]]|<(\/?\w+)>)$/.exec(part) ?? []
      if (mark) return { gap: Number(gap) - 1, isOurs: mark === '[' }
      return tag ? { tag } : part
    })

/** Marks around a phrase that are the same in all languages: "+ Add", "Reason:", "Overdue (3)", "Print (Ctrl+P)", "-- All --". */
const DRESS =
  /^(--\s|[+−±▾▸•·✓○⬇⬆→←◀–—-]\s*|\p{Extended_Pictographic}\uFE0F?\s*)?(.*?)(\s--|\s*\((?:[\d.,]+|[A-Z][\w+]*)\)|\s*[::·…]+)?$/su

/** What stands between several phrases in a row. A dot never stands within one. */
const [DOT, COLON, STOP] = [/(\s*·\s+)/, /(\s+[—–]\s+|:\s+)/, /(?<=\p{Ll}{2})(\.(?:\s+|$))/u]

/** "3 of 5" says nearly nothing by itself: long texts aren't examples of it. */
const LOOSE = /^\{\} [a-z]{2,3} \{\}$/

/** Months and weekdays, long ones first. */
function calendarIn(language: string): string[] {
  const naming = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(language, options).format
  return (['long', 'short'] as const).flatMap(length => {
    const [nameOfMonth, nameOfDay] = [naming({ month: length }), naming({ weekday: length })]
    return [
      ...Array.from({ length: 12 }, (_, month) => nameOfMonth(new Date(2023, month))),
      ...Array.from({ length: 7 }, (_, day) => nameOfDay(new Date(2023, 0, 1 + day))),
    ]
  })
}
const NUMBERED = /^(.*?\p{L}) ((?:[A-Z]{3}\s)?\S*\d\S*)$/su

/** More texts than a screen shows. Those of a whole day would fill the memory. */
const MOST = 20_000
/** Nobody writes longer phrases, but users write letters. */
const LONGEST = 1000

const hasLetters = (text: string) => /[a-z]/i.test(text)

const TURNED: Record<string, string> = { '←': '→', '→': '←', '◀': '▶', '▶': '◀', '▸': '◂' }
/** Between names, whatever letters these have. */
const turned = (text: string) =>
  /[←→◀▶▸]/.test(text) ? `\u200F${text.replace(/[←→◀▶▸]/g, arrow => `${TURNED[arrow]}\u200F`)}` : text

/**
 * Looks texts up that were put together before they came here: "INV-12 created" is an example of "{} created". `missed`
 * hears of those that nobody has put into the language.
 */
export function reader(language: Language, words: Words, missed?: (text: string) => void) {
  const exact = new Map(Object.entries(words))
  // "No invoice yet" is made with the same "Invoice" as its screen.
  const small = new Map([...exact].map(([phrase, said]) => [phrase.toLowerCase(), said]))
  const numbers = new Intl.PluralRules(language)
  const [english, calendar] = [calendarIn('en-US'), calendarIn(language)]
  const inCalendar = new RegExp(`\\b(?:${english.join('|')})\\b`, 'g')
  const patterns = patternsIn(exact.keys())
  const known = new Map<string, string>()

  /** What a button does may have a word of its own: "[Open]". */
  const look = (phrase: string, isAct = false) =>
    (isAct ? exact.get(`[${phrase}]`) : undefined) ?? exact.get(phrase) ?? small.get(phrase.toLowerCase())

  /** What a phrase is called, with the marks around it. */
  function find(phrase: string, isAct = false): string | undefined {
    const said = look(phrase, isAct)
    if (said !== undefined) return said
    const [, before = '', inner = '', after = ''] = DRESS.exec(phrase) ?? []
    const forms = inner === phrase ? undefined : look(inner, isAct)?.split('|')
    return forms?.map(form => turned(before) + form + turned(after)).join('|')
  }

  /** The place of the form that goes with a number as it is shown. */
  function formFor(number: unknown): number {
    const form = FORMS[language].indexOf(numbers.select(Number(String(number).replace(/[^\d.]/g, ''))))
    return form < 0 ? FORMS[language].length - 1 : form
  }

  /** "{} account" stands for one of several, and not for "Bank account". */
  const isCount = (phrase: string) => exact.has(`${phrase.replace(/(?<![aeiou])y$/, 'ie')}s`)

  function asExample(text: string): string | undefined {
    for (const { phrase, fits } of patterns(text)) {
      const fills = fits.exec(text)?.slice(1)
      if (!fills || (LOOSE.test(phrase) && !/\d/.test(text))) continue
      const forms = look(phrase)?.split('|') ?? []
      // "{} account" is "one account" in Arabic: what isn't said again was a number.
      const counts = forms.length > 1 || !/[{[]\d/.test(forms[0] ?? '') || isCount(phrase)
      const number = counts ? fills[deciding(forms)] : '0'
      if (!/^[\d.,]+$/.test(number ?? '')) continue
      const said = forms[forms.length > 1 ? formFor(number) : 0] ?? ''
      return partsOf(said)
        .map(part => {
          if (typeof part === 'string') return part
          const fill = 'gap' in part && fills[part.gap]
          return fill ? APART + spaceOf(fill) + ('isOurs' in part && part.isOurs ? say(fill) : asItIs(fill)) + END : ''
        })
        .join('')
    }
  }

  /** "12 Jan 2027" or "Monday", with no other words: the browser knows them in every language. */
  const asDate = (text: string) =>
    hasLetters(text.replace(inCalendar, ''))
      ? undefined
      : text.replace(inCalendar, name => calendar[english.indexOf(name)] ?? name)

  /** What stands in a phrase as it is, but for the months of dates: somebody may be called May. */
  const asItIs = (text: string) => (/\d/.test(text) && asDate(text)) || text

  /** "Tax Invoice TI-2027-0012" or "Collect AED 100.00": a phrase and its number. */
  function asNumbered(text: string): string | undefined {
    const [, phrase = '', number = ''] = NUMBERED.exec(text) ?? []
    // "Change" is what a button does, and "Change {}" is money.
    const said = phrase && !exact.has(`${phrase} {}`) && find(phrase)
    return said && !said.includes('|') ? `${said} ${APART}${number}${END}` : undefined
  }

  /** Several phrases in a row. Some of them may be names: "Cash · Al Noor Trading". */
  function inTurn(text: string, between: RegExp): string | undefined {
    const pieces = text.split(between)
    const said = pieces.length > 1 ? pieces.map((piece, at) => (at % 2 ? undefined : translate(piece))) : []
    // Beside other letters, the parts of "2027-01" and of "3 يناير" would change places.
    const apart = (piece: string) => (/^\d.*[^\d.,]/.test(piece) ? APART + piece + END : piece)
    return said.some(Boolean) ? pieces.map((piece, at) => apart(said[at] ?? piece)).join('') : undefined
  }

  const translate = (text: string, isAct = false): string | undefined =>
    find(text, isAct) ??
    asDate(text) ??
    inTurn(text, DOT) ??
    asNumbered(text) ??
    asExample(text) ??
    inTurn(text, COLON) ??
    inTurn(text, STOP)

  function say(text: string, isAct = false): string {
    // A sign stays before its figure.
    if (!hasLetters(text)) return /^[-−+]\d/.test(text) ? LATIN + text : turned(text)
    if (text.length > LONGEST) return text
    const key = isAct ? `[${text}]` : text
    const before = known.get(key)
    if (before !== undefined) return before
    const [, start = '', inner = '', end = ''] = /^(\s*)(.*?)(\s*)$/s.exec(text) ?? []
    const found = translate(inner.replace(/\s+/g, ' '), isAct)
    if (found === undefined) missed?.(inner)
    const said = start + (found === undefined ? asTyped(inner) : fromRight(found)) + end
    if (known.size > MOST) known.clear()
    known.set(key, said)
    return said
  }

  return { find, formFor, say, asItIs }
}

/** The gap whose number decides which form is right. */
export const deciding = (forms: readonly string[]) => Number(/[{[](\d+)/.exec(forms.join(' '))?.[1] ?? 1) - 1

interface Pattern {
  phrase: string
  fits: RegExp
}

/** Phrases with gaps, by a word that each of them has: of thousands, few have to be tried. */
function patternsIn(phrases: Iterable<string>) {
  const byWord = new Map<string, Pattern[]>()
  for (const phrase of phrases) {
    if (!phrase.includes('{}') || phrase.includes('<')) continue
    // What touches a gap may be the half of a word.
    const words = phrase.match(/(?<![\p{L}}])\p{L}+(?![\p{L}{])/gu) ?? []
    const longest = words.reduce((long, word) => (word.length > long.length ? word : long), '')
    const fits = new RegExp(`^${phrase.split('{}').map(literally).join('(.*?)')}$`, 's')
    byWord.set(longest, [...(byWord.get(longest) ?? []), { phrase, fits }])
  }
  // The one that says most by itself is meant.
  const own = ({ phrase }: Pattern) => phrase.replaceAll('{}', '').length
  return (text: string) =>
    [...new Set(['', ...(text.match(/\p{L}+/gu) ?? [])])]
      .flatMap(word => byWord.get(word) ?? [])
      .sort((one, other) => own(other) - own(one))
}
