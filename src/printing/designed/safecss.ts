/** The longest style text of a layout. */
export const MOST_CSS = 8000

/** What could load something, run something or reach beyond the paper, and what stands there instead. */
const UNSAFE: [text: RegExp, instead: string][] = [
  [/\/\*[\s\S]*?(\*\/|$)/g, ''],
  [/<\/?style[^>]*>?/gi, ''],
  [/[<\\\0]/g, ''],
  [/@import[^;]*;?/gi, ''],
  [/(url|src|image(-set)?)\s*\([^)]*\)?/gi, 'none'],
  [/(https?:|\/\/)[^\s;"')]*/gi, ''],
  [/expression\s*\(/gi, 'none('],
  [/javascript:/gi, ''],
  [/behavior\s*:/gi, 'x:'],
  // The paper's own place on the page stays as it is.
  [/!\s*important/gi, ''],
]

/** A style text that loads nothing and runs nothing. What is left after one pass may be unsafe once more. */
export function laySafeCSS(text: string): string {
  const clean = UNSAFE.reduce((css, [unsafe, instead]) => css.replace(unsafe, instead), text).slice(0, MOST_CSS)
  return clean === text ? clean : laySafeCSS(clean)
}

const PAIRS: Record<string, string> = { '{': '}', '(': ')', '[': ']' }

/** Whether every text and bracket ends within it. Else its rules would reach beyond the paper, or swallow what follows. */
export function isClosed(css: string): boolean {
  const open: string[] = []
  for (const [mark] of css.matchAll(/"[^"\n\r\f]*"|'[^'\n\r\f]*'|[{}()[\]"']/g)) {
    if (PAIRS[mark]) open.push(PAIRS[mark])
    else if (mark.length === 1 && mark !== open.pop()) return false
  }
  return !open.length
}
