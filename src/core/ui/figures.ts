import { type Html, html } from '../html'

/** A figure that stands above a list: what it is, how much, and what it is made of. */
export interface Figures {
  label: string
  value: string
  note?: string | Html | false
  color?: string
}

export function drawFigures(figures: readonly (Figures | false)[]): Html {
  const shown = figures.filter(figure => figure !== false)
  // They have letters of one size, and the longest has to fit.
  const letters = Math.max(...shown.map(({ value }) => value.length))
  return html`
    <div class="kpis line" style="--letters: ${letters}">
      ${shown.map(
        ({ label, value, note, color }) => html`
          <div class="kpi" style="${color && `--c: ${color}`}">
            <span>${label}</span><b class="v">${value}</b><span><bdi>${note}</bdi></span>
          </div>`,
      )}
    </div>`
}
