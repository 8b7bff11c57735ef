/*
 * Turns a paper already prepared as a tax invoice into HTML for its head and its party block.
 * toTaxInvoice puts both functions in place of the draw functions of those two sections, and
 * settles the number, sender and details they print.
 */
import { type Html, html } from '../../core/values/html'
import { code39SVG } from '../barcode'
import { drawParties, drawSender, drawTitle } from '../draw'
import type { Paper } from '../paper'

/** Sender, number and title. Some layouts repeat them on every page. */
export function drawHead(paper: Paper): Html {
  const { numbered, caption, every } = paper
  return html`
    <header data-sec="head" ${every && html`data-every`}>
      ${drawSender(paper)}
      ${
        numbered &&
        html`
          <div class="number">
            ${numbered.logo && html`<img data-part="logo" src="${numbered.logo}" alt="">`}
            <p>${caption(numbered.label)}: <b dir="auto">${numbered.value}</b></p>
            ${numbered.barcode && code39SVG(numbered.value, 30)}
          </div>`
      }
      ${drawTitle(paper)}
    </header>`
}

/**
 * The details keep their order, and their labels go through paper.caption, as the number's label
 * does.
 */
export const drawDetails = (paper: Paper): Html => html`
  ${drawParties(paper)}
  <dl data-part="meta">
    ${paper.details.map(
      ({ label, value }) => html`<div><dt>${paper.caption(label)}</dt><dd dir="auto">${value}</dd></div>`,
    )}
  </dl>`
