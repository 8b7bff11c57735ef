import { type Html, html } from '../values/html'

/** One behind the other, with dots between them. What isn't there is left out, and no name turns the others round. */
export const inRow = (parts: readonly (Html | string | false | undefined)[]) =>
  parts.filter(Boolean).map((part, at) => html`${at > 0 && ' · '}<bdi>${part}</bdi>`)

/** What a record says, name by name. What it doesn't say is left out. */
export const drawFacts = (facts: readonly (readonly [name: string, text: Html | string | false | undefined])[]) =>
  html`<dl class="details">${facts.map(([name, text]) => text && html`<dt>${name}</dt><dd dir="auto">${text}</dd>`)}</dl>`
