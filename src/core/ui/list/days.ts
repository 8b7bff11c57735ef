import { stepMonth } from '../../values/dates'
import { type Html, html } from '../../values/html'
import { type Action, onClick } from '../actions'
import { dayField, monthField } from '../forms/day'
import { isNarrow } from './table'

/** A day among the tools of a list. A narrow window has no room for its name. */
export const dayTool = <Args extends unknown[]>(
  label: string,
  id: string,
  day: string,
  run: Action<(...args: [...Args, string]) => unknown>,
  ...args: Args
): Html => html`<label><span class="${isNarrow() && 'said'}">${label}</span> ${dayField(run, args)(id, day)}</label>`

/** A field for a month, between the ways to the ones before and after it. */
export const monthTool = (id: string, month: string, run: Action<(month: string) => unknown>): Html => html`
  <button class="btn icon" aria-label="Month before" ${onClick(run, stepMonth(month, -1))}>◀</button>
  ${monthField(run, [], html`aria-label="Month"`)(id, month)}
  <button class="btn icon" aria-label="Next month" ${onClick(run, stepMonth(month, 1))}>▶</button>`
