/** A value as PDF files write it. Names keep their slash; a string is bytes, one character each. */
export type Value = number | boolean | null | string | { bytes: string } | { ref: number } | Operator | Value[] | Dict
export type Dict = Map<string, Value>
interface Operator {
  op: string
}

/**
 * These patterns are sticky: they match only at the place that take sets, and never search ahead.
 */
const BLANK = /(?:[\0\t\n\f\r ]+|%[^\r\n]*)*/y
const NUMBER = /[+-]?(?:\d+\.?\d*|\.\d+)/y
/**
 * What follows the number of an object, as in "12 0 R". The check after R keeps the operator in "0
 * 0 RG" from being taken for a reference.
 */
const REFERENCE = /[\0\t\n\f\r ]{1,9}\d{1,5}[\0\t\n\f\r ]{1,9}R(?![A-Za-z])/y
const WORD = /[^\0\t\n\f\r ()<>[\]{}/%]+/y
const PLAIN = /[^\\()]*/y
/**
 * The order matters: a \r\n must go as one, or its \n would stay in the string.
 */
const ESCAPED = /[0-7]{1,3}|\r\n|./sy

const ESCAPES: Readonly<Record<string, string>> = {
  n: '\n',
  r: '\r',
  t: '\t',
  b: '\b',
  f: '\f',
  '\r\n': '',
  '\r': '',
  '\n': '',
}
const WORDS: Readonly<Record<string, Value>> = { true: true, false: false, null: null }

/** Values that hold each other deeper than that aren't read. */
const DEEPEST = 60

/** What ends a list that was never closed. */
const ENDS = ['endobj', 'obj', 'stream']

/** Reads the values of a text one after another, from a place on. */
export function parser(text: string, at = 0) {
  const take = (pattern: RegExp): string | undefined => {
    pattern.lastIndex = at
    const found = pattern.exec(text)?.[0]
    if (found) at += found.length
    return found
  }

  function string(): Value {
    const parts: string[] = []
    for (let depth = 1; at < text.length; ) {
      parts.push(take(PLAIN) ?? '')
      const mark = text[at++]
      if (mark === '\\') {
        const what = take(ESCAPED) ?? ''
        const isOctal = /^[0-7]/.test(what)
        // Octal codes keep their low 8 bits, so \501 is 321 & 255 = 65, an "A". A mark without a
        // meaning of its own, such as a bracket, stands for itself.
        parts.push(isOctal ? String.fromCharCode(Number.parseInt(what, 8) & 255) : (ESCAPES[what] ?? what))
        continue
      }
      // Brackets in pairs belong to the string; only the one that brings the depth to 0 ends it.
      if (mark === '(') depth++
      if (mark === ')' && !--depth) break
      parts.push(mark ?? '')
    }
    return { bytes: parts.join('') }
  }

  // Skips whatever is no hex digit, and fills up an odd last one with 0: <4142 4> is 41, 42 and
  // 40, "AB@". Without a closing mark it runs to the end of the text.
  function hex(): Value {
    const end = text.indexOf('>', at)
    const digits = text.slice(at, end < 0 ? text.length : end).replace(/[^\da-f]/gi, '')
    at = end < 0 ? text.length : end + 1
    const pairs = digits.match(/..?/g) ?? []
    return { bytes: pairs.map(pair => String.fromCharCode(Number.parseInt(pair.padEnd(2, '0'), 16))).join('') }
  }

  function list(end: string, depth: number): Value[] {
    const values: Value[] = []
    // At the deepest level nothing more is read, which keeps the recursion from using up the
    // stack.
    while (depth < DEEPEST) {
      const value = next(depth + 1)
      if (value === undefined) return values
      const op = opOf(value)
      if (op === end) return values
      if (op && ENDS.includes(op)) {
        // Steps back so that the lists around this one, and then the caller, meet the same word
        // and end too.
        at -= op.length
        return values
      }
      values.push(value)
    }
    return values
  }

  function next(depth = 0): Value | undefined {
    take(BLANK)
    const mark = text[at]
    if (mark === undefined) return
    if (/[\d.+-]/.test(mark)) {
      const number = take(NUMBER)
      // Only a plain whole number can begin a reference. A lone sign or dot is no number and goes
      // on as a word.
      if (number) return /^\d+$/.test(number) && take(REFERENCE) ? { ref: Number(number) } : Number(number)
    }
    const word = take(WORD)
    // Looks at own keys only, or a word such as "constructor" would find what every object
    // inherits.
    if (word) return Object.hasOwn(WORDS, word) ? (WORDS[word] as Value) : { op: word }
    // Moves on even for a stray mark, so repeated calls reach the end of the text.
    at++
    if (mark === '/')
      return `/${(take(WORD) ?? '').replace(/#([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))}`
    if (mark === '(') return string()
    if (mark === '[') return list(']', depth)
    if (mark === '<' && text[at] !== '<') return hex()
    if (mark === '<') {
      at++
      const values = list('>>', depth)
      const dict: Dict = new Map()
      // A last key without a value is dropped, and of equal keys the later one counts.
      for (let key = 0; key < values.length - 1; key += 2) dict.set(String(values[key]), values[key + 1] as Value)
      return dict
    }
    if (mark === '>' && text[at] === '>') {
      at++
      return { op: '>>' }
    }
    // A closing "]" comes out as an operator, which is what list waits for.
    return { op: mark }
  }

  return {
    next: () => next(),
    /** Where the next value begins. */
    get at() {
      return at
    },
    // Lets a caller go on from another place, such as behind bytes that are no values.
    set at(place) {
      at = place
    },
  }
}

/**
 * The check for value itself is for null, whose type is "object" too.
 */
export const opOf = (value: Value | undefined) =>
  typeof value === 'object' && value && 'op' in value ? value.op : undefined

export const bytesOf = (value: Value | undefined) =>
  typeof value === 'object' && value && 'bytes' in value ? value.bytes : undefined
