import { type Html, html } from '../../values/html'
import type { Action } from '../actions'
import { dayField } from '../forms/day'
import { isNarrow } from './table'

/** A day among the tools of a list. A narrow window has no room for its name. */
export const dayTool = <Args extends unknown[]>(
  label: string,
  id: string,
  day: string,
  run: Action<(...args: [...Args, string]) => unknown>,
  ...args: Args
): Html => html`<label><span class="${isNarrow() && 'said'}">${label}</span> ${dayField(run, args)(id, day)}</label>`
