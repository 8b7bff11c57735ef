import { readDate } from '../../values/dates'
import { type Html, html } from '../../values/html'
import { A, type Action, action, onChange, VALUE } from '../actions'
import { CO, fdate, S, SET } from '../state'
import { unchosen } from './choose'

/** What was typed as a date and is none, until it is corrected or something else sets the day. */
export const noDay = (id: string, day: unknown) => (day ? undefined : unchosen(id))

/** Takes over a day when its field is left. What is none stays there to be corrected. */
const typeDay = action('typeDay', {}, (id: string, text: string, run: string, ...args: unknown[]) => {
  const day = readDate(CO(), text)
  S.typed = { ...S.typed, [id]: day === undefined ? text : undefined }
  return A[run]?.(...([...args, day ?? ''] as never[]))
})

/**
 * A field for a day, typed as the company writes dates, whatever the computer's language is. The action gets it as it is
 * stored, and an empty text for none. The browser's calendar stands at its end: Alt+Down opens it.
 */
export function dayField<Args extends unknown[]>(
  run: Action<(...args: [...Args, string]) => unknown>,
  args: Args,
  more?: Html,
): (id: string, day: string) => Html {
  const format = SET().dateFmt
  const look = html`class="day" placeholder="${format === 'dd MMM yyyy' ? 'dd/mm/yyyy' : format}" autocomplete="off" ${more}`
  const calendar = html`type="date" max="9999-12-31" tabindex="-1" aria-label="Calendar"`
  return (id, day) => {
    const change = onChange(typeDay, id, VALUE, run.key, ...args)
    const typed = noDay(id, day)
    return html`
      <span class="date">
        <input id="${id}" value="${typed ?? fdate(day)}" ${typed && html`aria-invalid="true"`} ${look} ${change}>
        <input id="${id}-calendar" value="${day}" ${calendar} ${change}>
      </span>`
  }
}
