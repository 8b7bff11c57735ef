import { said } from '../../language/language'
import { MONTHS, monthText, readDate, readMonth, readTime } from '../../values/dates'
import { type Html, html } from '../../values/html'
import { A, type Action, action, onChange, VALUE } from '../actions'
import { CO, fdate, S, SET } from '../state'
import { unchosen } from './choose'

/** What was typed as a date or a time and is none, until it is corrected or something else sets the day. */
export const noDay = (id: string, day: unknown) => (day ? undefined : unchosen(id))

/** Months are shown in the user's language, and stay so while he corrects a day. */
const inEnglish = (text: string) => MONTHS.reduce((left, month) => left.replace(said(month), month), text)

/** Takes over a day, a month or a time when its field is left. What is none stays there to be corrected. */
const taking =
  (read: (text: string) => string | undefined) =>
  (id: string, text: string, run: string, ...args: unknown[]) => {
    const day = read(inEnglish(text))
    S.typed = { ...S.typed, [id]: day === undefined ? text : undefined }
    return A[run]?.(...([...args, day ?? ''] as never[]))
  }
const typeDay = action(
  'typeDay',
  {},
  taking(text => readDate(CO(), text)),
)
const typeMonth = action('typeMonth', {}, taking(readMonth))
const typeTime = action('typeTime', {}, taking(readTime))

function drawField(id: string, text: string, typed: string | undefined, look: Html, calendar: Html): Html {
  return html`
    <span class="date">
      <input id="${id}" value="${typed ?? said(text)}" ${typed && html`aria-invalid="true"`} class="day" autocomplete="off" ${look}>
      <input id="${id}-calendar" tabindex="-1" aria-label="Calendar" ${calendar}>
    </span>`
}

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
  const look = html`placeholder="${format === 'dd MMM yyyy' ? 'dd/mm/yyyy' : format}" ${more}`
  return (id, day) => {
    const change = onChange(typeDay, id, VALUE, run.key, ...args)
    const calendar = html`type="date" max="9999-12-31" value="${day}" ${change}`
    return drawField(id, fdate(day), noDay(id, day), html`${look} ${change}`, calendar)
  }
}

/** The same for a month. */
export const monthField =
  <Args extends unknown[]>(run: Action<(...args: [...Args, string]) => unknown>, args: Args, more?: Html) =>
  (id: string, month: string): Html => {
    const change = onChange(typeMonth, id, VALUE, run.key, ...args)
    const calendar = html`type="month" max="9999-12" value="${month}" ${change}`
    const look = html`placeholder="mm/yyyy" ${more} ${change}`
    return drawField(id, month && monthText(month), noDay(id, month), look, calendar)
  }

/** The same for a time. */
export const timeField =
  <Args extends unknown[]>(run: Action<(...args: [...Args, string]) => unknown>, args: Args, more?: Html) =>
  (id: string, time: string): Html => {
    const typed = noDay(id, time)
    return html`
      <input id="${id}" value="${typed ?? time}" ${typed && html`aria-invalid="true"`} class="day" autocomplete="off" placeholder="hh:mm"
        ${more} ${onChange(typeTime, id, VALUE, run.key, ...args)}>`
  }
