import type { Gap, Place } from '../values/html'

// Markup is written in English, and shown in other languages phrase by phrase: "Showing the first <b>{}</b> of <b>{}</b>".
// A phrase goes from one element that stands by itself to the next, so that another language may turn its words round.

/** What people read in one go. `key` names it in the word lists: gaps are `{}`, and tags have no attributes. */
export interface Phrase {
  key: string
  /** It tells what a button does. */
  isAct?: boolean
  pieces: (string | Gap | Tag)[]
}

/** The beginning or the end of what is dressed up within a phrase. */
export interface Tag {
  tag: string
  pieces: (string | Gap)[]
}

export type Piece = string | Gap | Phrase

const GAP = '\0'
const TOKENS = /<!--.*?-->|<\/?[a-z\0](?:"[^"]*"|[^>"])*>|\0|[^<\0]+|</gis
const WITHIN = /^<(\/?(?:b|strong|em|a|u|bdi|code|kbd))\b/
/** Others than those that choose something: these tell what it is called. */
const ACT = /^<button\b(?!.*(?:aria-pressed|role="tab"|class="chip))/s
const SILENT = /^<(textarea|script|style|pre)\b/
const ATTRIBUTES =
  /((?:^|[\s\0])(?:title|placeholder|aria-label|alt)=")([^"]*)"|"[^"]*"|\0|[^"\0]+?(?=$|["\0]|\s(?:title|placeholder|aria-label|alt)=")/g

/** Markup as it is typed: an entity is what it stands for. */
const ENTITIES: Record<string, string> = { '&amp;': '&', '&nbsp;': ' ', '&lt;': '<', '&gt;': '>', '&quot;': '"' }
export const plainText = (markup: string) =>
  markup.replace(/&(amp|nbsp|lt|gt|quot);/g, mark => ENTITIES[mark] as string)

export const isTag = (piece: Phrase['pieces'][number]): piece is Tag => typeof piece === 'object' && 'tag' in piece

export const keyOf = (pieces: Phrase['pieces']) =>
  pieces
    .map(piece => (typeof piece === 'string' ? plainText(piece) : isTag(piece) ? `<${piece.tag}>` : '{}'))
    .join('')
    .replace(/\s+/g, ' ')
    .trim()

export const saysMore = (piece: Phrase['pieces'][number]) =>
  typeof piece === 'string' && /[\p{L}←→◀▶▸]/u.test(plainText(piece))
const says = (pieces: Phrase['pieces']) => pieces.some(saysMore)

/** Cuts the parts of a template into phrases and what stands around them. */
export function cut(parts: readonly string[]): Piece[] {
  const markup = parts.join(GAP)
  const done: Piece[] = []
  let gaps = 0
  let isAct = false
  const gapIn = (place: Place): Gap => ({ gap: gaps++, place, isAct })
  const split = (text: string, place: Place) => text.split(/(\0)/).map(part => (part === GAP ? gapIn(place) : part))

  function attributes(tag: string): Piece[] {
    return [...tag.matchAll(ATTRIBUTES)].flatMap(([all, name, text = '']): Piece[] => {
      if (name) {
        const pieces = split(text, 'hint').filter(Boolean)
        return [name, ...(says(pieces) ? [{ key: keyOf(pieces), pieces, isAct }] : pieces), '"']
      }
      return split(all, all.startsWith('"') ? 'plain' : 'tag')
    })
  }
  // Only attributes: they are placed into the tag of another template.
  if (!markup.includes('<') && /(^|[\s\0])[\w-]+="/.test(markup)) return attributes(markup)

  let run: Phrase['pieces'] = []
  function end() {
    done.push(
      ...phrasesIn(run).map(piece => (typeof piece === 'object' && 'key' in piece ? { ...piece, isAct } : piece)),
    )
    run = []
  }
  let silent = ''
  for (const { 0: token, index } of markup.matchAll(TOKENS)) {
    if (silent) {
      if (token.startsWith(`</${silent}`)) silent = ''
      done.push(...split(token, 'plain'))
    } else if (token === GAP) run.push(gapIn('text'))
    else if (!token.startsWith('<')) run.push(token)
    else {
      if (/^<\/?button\b/.test(token)) {
        end()
        // The head of a column says what stands below it.
        isAct = ACT.test(token) && !/<th\b[^<]*$/.test(markup.slice(0, index))
      }
      const tag = WITHIN.exec(token)?.[1]
      const pieces = attributes(token)
      // What a link says under the pointer is a phrase of its own.
      if (tag && pieces.every(piece => typeof piece === 'string' || 'gap' in piece))
        run.push({ tag, pieces: pieces as Tag['pieces'] })
      else {
        end()
        done.push(...pieces)
        silent = SILENT.exec(token)?.[1] ?? ''
      }
    }
  }
  end()
  return done
}

/** What stands between two elements: one phrase, or several with a middle dot between them. */
function phrasesIn(run: Phrase['pieces']): Piece[] {
  const done: Piece[] = []
  let pieces: Phrase['pieces'] = []
  let depth = 0
  for (const piece of run) {
    if (isTag(piece)) depth += piece.tag.startsWith('/') ? -1 : 1
    const [first = '', ...others] = typeof piece === 'string' && !depth ? piece.split(/(\s*·\s+)/) : [piece]
    pieces.push(first)
    for (const part of others) {
      if (typeof part === 'string' && part.trim() === '·') {
        done.push(...phraseOf(pieces), part)
        pieces = []
      } else pieces.push(part)
    }
  }
  return [...done, ...phraseOf(pieces)]
}

const flat = (pieces: Phrase['pieces']): Piece[] => pieces.flatMap(piece => (isTag(piece) ? piece.pieces : piece))

function phraseOf(run: Phrase['pieces']): Piece[] {
  const pieces = run.filter(piece => piece !== '')
  if (!says(pieces)) return flat(pieces)
  const [first, last] = [pieces[0], pieces.at(-1)]
  // Spaces around it stay where they are.
  if (typeof first === 'string' && /^\s/.test(first))
    return [/^\s+/.exec(first)?.[0] ?? '', ...phraseOf([first.trimStart(), ...pieces.slice(1)])]
  if (typeof last === 'string' && /\s$/.test(last))
    return [...phraseOf([...pieces.slice(0, -1), last.trimEnd()]), /\s+$/.exec(last)?.[0] ?? '']
  // So does what dresses up all of it.
  const inner = pieces.slice(1, -1)
  if (pieces.length > 2 && isTag(first as Tag) && isTag(last as Tag) && !inner.some(isTag))
    return [...(first as Tag).pieces, ...phraseOf(inner), ...(last as Tag).pieces]
  return [{ key: keyOf(pieces), pieces }]
}
