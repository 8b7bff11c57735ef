import { type Html, html } from '../html'

/** A figure that stands above a list: what it is, how much, and what it is made of. */
export interface Figures {
  label: string
  value: string
  note?: string | Html | false
  color?: string
}

export const drawFigures = (figures: readonly (Figures | false)[]): Html => html`
  <div class="kpis line">
    ${figures.map(
      figure =>
        figure &&
        html`
          <div class="kpi" style="${figure.color && `--c: ${figure.color}`}">
            <span>${figure.label}</span><b class="v">${figure.value}</b><span><bdi>${figure.note}</bdi></span>
          </div>`,
    )}
  </div>`
