import { esc, type Gap, type Tongue, Typed } from '../values/html'
import { cut, isTag, keyOf, type Phrase, plainText, saysMore } from './phrases'
import { APART, asTyped, deciding, END, fromRight, type Language, partsOf, reader, spaceOf, type Words } from './words'

type Said = string | Gap

/** A phrase whose form depends on the number that fills one of its gaps. */
interface Choice {
  by: number
  forms: Said[][]
}

/**
 * Marks are for texts without tags, and get lost in what somebody copies. In a button, tags would be parts with room between
 * them.
 */
const toMarkup = (text: string, isAct?: boolean) =>
  isAct ? text : text.replaceAll(APART, '<bdi>').replaceAll(END, '</bdi>')

export interface Speaker extends Tongue {
  /** A text with marks around what fills its gaps. */
  say(text: string): string
  /** A name, or a day with its month. */
  asItIs(text: string): string
}

/** Says markup in a language. Each template is put into it once. */
export function tongueOf(language: Language, words: Words, missed?: (text: string) => void): Speaker {
  const { find, formFor, say, asItIs } = reader(language, words, missed)
  const templates = new WeakMap<readonly string[], (Said | Choice)[]>()

  function sayPhrase({ key, pieces, isAct }: Phrase): (Said | Choice)[] {
    const forms = find(key, isAct)?.split('|')
    if (!forms) return sayParts(pieces, isAct)
    const said = forms.map(form => rebuilt(fromRight(form), pieces, isAct))
    const by = pieces.filter(isGap)[deciding(forms)]
    return said.length > 1 && by ? [{ by: by.gap, forms: said }] : (said[0] ?? [])
  }

  /** A phrase that nobody put into the language whole. Often there is only an icon before it, or a figure behind it. */
  function sayParts(pieces: Phrase['pieces'], isAct?: boolean): (Said | Choice)[] {
    const [first, last] = [pieces.findIndex(saysMore), pieces.findLastIndex(saysMore)]
    const inner = pieces.slice(first, last + 1)
    if (inner.length > 1 && inner.length < pieces.length && find(keyOf(inner), isAct))
      return [
        ...sayParts(pieces.slice(0, first)),
        ...sayPhrase({ key: keyOf(inner), pieces: inner, isAct }),
        ...sayParts(pieces.slice(last + 1)),
      ]
    return pieces.flatMap((piece): Said[] =>
      typeof piece === 'string' ? [toMarkup(esc(say(plainText(piece))), isAct)] : isTag(piece) ? piece.pieces : [piece],
    )
  }

  function sayTemplate(parts: readonly string[]) {
    const said = cut(parts).flatMap(piece => (typeof piece === 'object' && 'key' in piece ? sayPhrase(piece) : [piece]))
    return joined(said)
  }

  return {
    say,
    asItIs,
    pieces(part) {
      if (part instanceof Typed) return [asTyped(part.text)]
      const { parts, values } = part
      // Only what was written as a template is ours.
      if (!('raw' in parts)) return parts
      let said = templates.get(parts)
      if (!said) {
        said = sayTemplate(parts)
        templates.set(parts, said)
      }
      return said.some(isChoice)
        ? said.flatMap(piece => (isChoice(piece) ? (piece.forms[formFor(values[piece.by])] ?? []) : [piece]))
        : (said as Said[])
    },
    text(text, { place, isAct }) {
      if (place === 'name') return spaceOf(text) + esc(asItIs(text))
      // Problems are listed line by line.
      const said = esc(
        text
          .split('\n')
          .map(line => say(line, isAct))
          .join('\n'),
      )
      return spaceOf(text) + (place === 'text' ? toMarkup(said, isAct) : said)
    },
  }
}

const isGap = (piece: Phrase['pieces'][number]): piece is Gap => typeof piece === 'object' && 'gap' in piece
const isChoice = (piece: Said | Choice): piece is Choice => typeof piece === 'object' && 'forms' in piece

/** A phrase in the words of the language, with the gaps and tags of the English one. */
function rebuilt(said: string, pieces: Phrase['pieces'], isAct?: boolean): Said[] {
  const gaps = pieces.filter(isGap)
  const tags = pieces.filter(isTag)
  return partsOf(said).flatMap((part): Said[] => {
    if (typeof part === 'string') return [esc(part)]
    if ('tag' in part) {
      const at = tags.findIndex(({ tag }) => tag === part.tag)
      return at < 0 ? [] : (tags.splice(at, 1)[0]?.pieces ?? [])
    }
    const gap = gaps[part.gap]
    if (!gap) return []
    const around = (mark: string) => (gap.place === 'text' ? toMarkup(mark, isAct) : mark)
    return [around(APART), part.isOurs ? gap : { ...gap, place: 'name' }, around(END)]
  })
}

/** Pieces of text that follow each other are one: there is less to put together at each draw. */
function joined(pieces: (Said | Choice)[]): (Said | Choice)[] {
  const done: (Said | Choice)[] = []
  for (const piece of pieces) {
    const last = done.at(-1)
    if (typeof piece === 'string' && typeof last === 'string') done[done.length - 1] = last + piece
    else done.push(piece)
  }
  return done
}
