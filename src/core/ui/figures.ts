import { type Html, html, raw, typed } from '../values/html'
import { mayClick } from './actions'
import type { Called } from './forms/options'

/** A figure that stands above a list: what it is, how much, and what it is made of. */
export interface Figures {
  label: Called
  value: string
  note?: string | Html | false
  /** Tells more where the pointer is, if that isn't the note. */
  title?: string
  color?: string
  /** Where a click leads: `onClick(…)`. */
  on?: Html | false
  /** What all the others lead to. */
  main?: true
}

/** Figures side by side, or in rows of four or `five` where there are many. */
export function drawFigures(figures: readonly (Figures | false)[], look: 'line' | 'five' | '' = 'line'): Html {
  const shown = figures.filter(figure => figure !== false)
  // They have letters of one size, and the longest has to fit.
  const letters = Math.max(...shown.map(({ value }) => value.length))
  return html`
    <div class="kpis ${look}" style="--letters: ${letters}">
      ${shown.map(({ label, value, note, title, color, on, main }) => {
        const tag = raw(on ? 'button' : 'div')
        return html`
          <${tag} class="kpi${main && ' most'}" style="${color && `--c: ${color}`}" title="${title ?? (typeof note === 'string' && note)}" ${on}>
            <span>${label}</span><b class="v">${value}</b><span><bdi>${note}</bdi></span>
          </${tag}>`
      })}
    </div>`
}

/** A row of a card whose figure is drawn, too: as a share of the largest one. */
export interface Bar {
  name: Called
  value: string
  share: number
  color?: string
  /** Stands in front. */
  mark?: Html
}

export const drawBars = (bars: readonly Bar[]): Html => html`
  <ul class="rows">${bars.map(
    ({ name, value, share, color, mark }) => html`
      <li class="barrow">
        ${mark}<span dir="auto" title="${name}">${name}</span>
        <span class="progress" style="${color && `--c: ${color}`}"><i style="width: ${Math.round(100 * Math.min(1, Math.max(0, share)))}%"></i></span>
        <b class="n">${value}</b>
      </li>`,
  )}</ul>`

/** A name that opens its record, for whoever may do that. What isn't typed comes as markup. */
export function linked(name: string | Html, on: Html): Html {
  const shown = typeof name === 'string' ? typed(name) : name
  return mayClick(on) ? html`<button class="link" ${on}>${shown}</button>` : shown
}
