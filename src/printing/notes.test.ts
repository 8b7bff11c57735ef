import { expect, test } from 'vitest'
import { formatNotes } from './notes'

const red = (text: string) => `<span style="color: #dc2626">${text}</span>`

test.each([
  ['**Net** 30 __days__', '<b>Net</b> 30 <u>days</u>'],
  ['2 * 3 * 4', '2 <i> 3 </i> 4'],
  ['[red]Pay\nnow[/red] or [red]never[/red]', `${red('Pay\nnow')} or ${red('never')}`],
  ['[red]a [blue]b[/red]', red('a [blue]b')],
  ['[big]**Sale**[/big] [red]5 < 6', '<span style="font-size: 1.25em"><b>Sale</b></span> [red]5 &lt; 6'],
])('%s is printed as %s', (text, printed) => {
  expect(formatNotes(text).text).toBe(printed)
})
