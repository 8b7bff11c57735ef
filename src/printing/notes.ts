import { esc, type Html, raw } from '../core/values/html'

const COLORS: Record<string, string> = { red: '#dc2626', blue: '#1d4ed8', green: '#15803d' }

/** What stands between marks in the notes of a document, and how it is printed. Marks without a partner stay. */
export const formatNotes = (text: string): Html =>
  raw(
    esc(text)
      .replace(/\*\*([^*\n]+)\*\*/g, '<b>$1</b>')
      .replace(/__([^_\n]+)__/g, '<u>$1</u>')
      .replace(/(?<!\*)\*([^*\n]+)\*/g, '<i>$1</i>')
      .replace(
        /\[(red|blue|green)\](.*?)\[\/\1\]/gs,
        (_, color, inner) => `<span style="color: ${COLORS[color]}">${inner}</span>`,
      )
      .replace(/\[big\](.*?)\[\/big\]/gs, '<span style="font-size: 1.25em">$1</span>'),
  )
