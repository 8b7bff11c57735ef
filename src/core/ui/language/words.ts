/**
 * English phrases, and what they are in one language: `{1}` is the first gap, `[1]` the same where it says something in
 * our words. Where a number has a say, the forms for it stand side by side, in the order of `FORMS`.
 */
export type Words = Record<string, string>

const FORMS = { ar: ['one', 'two', 'few', 'many', 'other'], ur: ['one', 'other'] }
export type Language = keyof typeof FORMS

/** Around what fills a gap, so that it doesn't turn the words beside it round. */
export const [APART, END] = ['\u2068', '\u2069']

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

/** Marks around a phrase that are the same in all languages: "+ Add", "Reason:", "Overdue (3)", "Print (Ctrl+P)". */
const DRESS =
  /^([+−±▾▸•·✓○⬇⬆→←–—-]\s*|\p{Extended_Pictographic}\uFE0F?\s*)?(.*?)(\s*\((?:[\d.,]+|[A-Z][\w+]*)\)|\s*[::·…]+)?$/su

/** What stands between several phrases in a row. A dot never stands within one. */
const [DOT, COLON] = [/(\s*·\s+)/, /(\s+[—–]\s+|:\s+)/]
/** Between two sentences. */
const STOP = /(?<=[.?!])(\s+)(?=\p{Lu})/u

/** A kind of records, and the number of one: "Tax Invoice TI-12". */
const NUMBERED = /^(.+) (\S*\d\S*)$/s

const NAMES = /\b(?:Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec|(?:Sun|Mon|Tues|Wednes|Thurs|Fri|Satur)day)\b/g

/** More texts than a screen shows. Those of a whole day would fill the memory. */
const MOST = 20_000
/** Nobody writes longer phrases, but users write letters. */
const LONGEST = 1000

const hasLetters = (text: string) => /[a-z]/i.test(text)

/**
 * Looks texts up that were put together before they came here: "INV-12 created" is an example of "{} created". `missed`
 * hears of those that nobody has put into the language.
 */
export function reader(language: Language, words: Words, missed?: (text: string) => void) {
  const exact = new Map(Object.entries(words))
  // "No invoice yet" is made with the same "Invoice" as its screen.
  const small = new Map([...exact].map(([phrase, said]) => [phrase.toLowerCase(), said]))
  const numbers = new Intl.PluralRules(language)
  const patterns = patternsIn(exact.keys())
  const known = new Map<string, string>()

  const look = (phrase: string) => exact.get(phrase) ?? small.get(phrase.toLowerCase())

  /** What a phrase is called, with the marks around it. */
  function find(phrase: string): string | undefined {
    const said = look(phrase)
    if (said !== undefined) return said
    const [, before = '', inner = '', after = ''] = DRESS.exec(phrase) ?? []
    const forms = inner === phrase ? undefined : look(inner)?.split('|')
    return forms?.map(form => before + form + after).join('|')
  }

  /** The place of the form that goes with a number as it is shown. */
  const formFor = (number: unknown) =>
    FORMS[language].indexOf(numbers.select(Number(String(number).replace(/[^\d.]/g, ''))))

  function asExample(text: string): string | undefined {
    const [, kind = ''] = NUMBERED.exec(text) ?? []
    const most = look(kind) ? kind.length : 0
    for (const { phrase, fits } of patterns(text)) {
      // "Tax Invoice TI-12" is more than an example of "Tax {}".
      if (own(phrase) <= most) break
      const fills = fits.exec(text)?.slice(1)
      // What fills a gap is no longer than a sentence: it would be the one beside it.
      if (!fills || fills.some(fill => STOP.test(fill))) continue
      const forms = look(phrase)?.split('|') ?? []
      const said = forms[forms.length > 1 ? formFor(fills[deciding(forms)]) : 0] ?? ''
      return partsOf(said)
        .map(part => {
          if (typeof part === 'string') return part
          const fill = 'gap' in part && fills[part.gap]
          return fill ? APART + ('isOurs' in part && part.isOurs ? say(fill) : fill) + END : ''
        })
        .join('')
    }
  }

  /** "12 Jan 2027" or "Monday", with no other words. */
  const asDate = (text: string) =>
    hasLetters(text.replace(NAMES, '')) ? undefined : text.replace(NAMES, name => look(name) ?? name)

  /** Several phrases in a row. Some of them may be names: "Cash · Al Noor Trading". */
  function inTurn(text: string, between: RegExp): string | undefined {
    const pieces = text.split(between)
    const said = pieces.length > 1 ? pieces.map((piece, at) => (at % 2 ? undefined : translate(piece))) : []
    return said.some(Boolean) ? pieces.map((piece, at) => said[at] ?? piece).join('') : undefined
  }

  function asNumbered(text: string): string | undefined {
    const [, kind = '', number] = NUMBERED.exec(text) ?? []
    const said = kind ? look(kind) : undefined
    return said && `${said} ${APART}${number}${END}`
  }

  const translate = (text: string): string | undefined =>
    find(text) ??
    asDate(text) ??
    inTurn(text, DOT) ??
    asExample(text) ??
    asNumbered(text) ??
    inTurn(text, STOP) ??
    inTurn(text, COLON)

  function say(text: string): string {
    if (text.length > LONGEST || !hasLetters(text)) return text
    const before = known.get(text)
    if (before !== undefined) return before
    const [, start = '', inner = '', end = ''] = /^(\s*)(.*?)(\s*)$/s.exec(text) ?? []
    const found = translate(inner.replace(/\s+/g, ' '))
    if (found === undefined) missed?.(inner)
    const said = start + (found ?? inner) + end
    if (known.size > MOST) known.clear()
    known.set(text, said)
    return said
  }

  return { find, formFor, say }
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
    const fits = new RegExp(`^${phrase.split('{}').map(escaped).join('(.*?)')}$`, 's')
    byWord.set(longest, [...(byWord.get(longest) ?? []), { phrase, fits }])
  }
  return (text: string) =>
    [...new Set(['', ...(text.match(/\p{L}+/gu) ?? [])])]
      .flatMap(word => byWord.get(word) ?? [])
      .sort((one, other) => own(other.phrase) - own(one.phrase))
}

/** How much a phrase says by itself. Of several that fit, the one that says most is meant. */
const own = (phrase: string) => phrase.replaceAll('{}', '').length

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
