/** An element: its name, what stands in it, and its attributes. */
export interface Xml {
  name: string
  content: string | readonly Xml[]
  attributes: Record<string, string>
}

/** What is missing takes no place among other elements. */
export const xml = (
  name: string,
  content: string | readonly (Xml | false | undefined)[],
  attributes: Record<string, string> = {},
): Xml => ({ name, content: typeof content === 'string' ? content : content.flatMap(part => part || []), attributes })

const MARKS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }

/** Characters that no XML file may hold, however they are written. One of them makes the whole file unreadable. */
const FORBIDDEN = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

const escaped = (text: string) => text.replace(FORBIDDEN, '').replace(/[&<>"']/g, mark => MARKS[mark] as string)

function write({ name, content, attributes }: Xml, indent: string): string {
  const named = Object.entries(attributes).map(([key, value]) => ` ${key}="${escaped(value)}"`)
  const inner =
    typeof content === 'string'
      ? escaped(content)
      : `${content.map(part => `\n${write(part, `${indent}  `)}`).join('')}\n${indent}`
  return `${indent}<${name}${named.join('')}>${inner}</${name}>`
}

/** The text of a file. */
export const writeXML = (root: Xml) => `<?xml version="1.0" encoding="UTF-8"?>\n${write(root, '')}\n`
