/*
 * Runs each sample text through formatNotes and plainNotes, which must agree on what counts as a
 * mark and what stays as text.
 */
import { expect, test } from 'vitest'
import { formatNotes, plainNotes } from './notes'

const red = (text: string) => `<span style="color: #dc2626">${text}</span>`

test.each([
  ['**Net** 30 __days__', '<b>Net</b> 30 <u>days</u>', 'Net 30 days'],
  ['2 * 3 * 4', '2 <i> 3 </i> 4', '2  3  4'],
  ['[red]Pay\nnow[/red] or [red]never[/red]', `${red('Pay\nnow')} or ${red('never')}`, 'Pay\nnow or never'],
  ['[red]a [blue]b[/red]', red('a [blue]b'), 'a [blue]b'],
  [
    '[big]**Sale**[/big] [red]5 < 6',
    '<span style="font-size: 1.25em"><b>Sale</b></span> [red]5 &lt; 6',
    'Sale [red]5 < 6',
  ],
])('%s is printed as %s', (text, printed, plain) => {
  // Unclosed colours stay readable in both results, while only the printed one escapes `<`.
  expect([formatNotes(text).text, plainNotes(text)]).toEqual([printed, plain])
})
