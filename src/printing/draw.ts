/*
 * Turns a Paper into one `article`: its rules and marks come first, then the sections in the order
 * in which `paper.sections` holds them. A section is a key with a draw function that takes the
 * whole Paper and picks what it needs, so none depends on another having run. What to say is
 * settled before; the code here mainly decides which markup to leave out when a value is empty.
 * The `data-sec` on a section's outer element is what selectors find it by.
 */
import { type Html, html } from '../core/values/html'
import { drawRules } from './designed/layout'
import type { Detail } from './head'
import { drawMarks } from './marks'
import type { Paper, Section } from './paper'

/** The sections of a printed document, from top to bottom. */
export const SECTIONS: readonly Section[] = [
  {
    key: 'headtext',
    // An empty text gives no element at all, so no gap is left for it. With `every`, the mark
    // `data-every` asks for the text on all pages of a long document.
    draw: ({ headText, every }) =>
      headText && html`<p data-sec="headtext" dir="auto" ${every && html`data-every`}>${headText}</p>`,
  },
  { key: 'head', draw: drawHead },
  { key: 'party', draw: drawParties },
  { key: 'lines', draw: drawGoods },
  { key: 'totals', draw: drawTotals },
  { key: 'notes', draw: drawTail },
  {
    key: 'footer',
    draw: ({ footer, every }) =>
      footer && html`<footer data-sec="footer" dir="auto" ${every && html`data-every`}>${footer}</footer>`,
  },
]

/** Looks by number of the layout; others have only the band of the first. */
const LOOKS = ['', 'band l1', 'l2', 'l3', 'l4', 'l5', 'l6', 'l7', 'tax l8', 'tax l9', 'tax l10']

/** Narrower paper takes smaller type. */
const SMALL = 700

/**
 * The height is a minimum, so a paper may grow past it with its content. There is no semicolon at
 * the end, because drawPaper adds one before its own properties.
 */
export const paperStyle = (width: number, height: number, color: string) =>
  `width: ${width}px; min-height: ${height}px; --main: ${color}`

/**
 * The limit itself is not small: 699 gives `small`, 700 gives an empty class.
 */
export const sizeClass = (width: number) => (width < SMALL ? 'small' : '')

/**
 * Layout 0 keeps its empty look, as `??` replaces only a missing entry; layout 9 gets `tax l9`,
 * and 11 falls back to `band`. `--letters` carries the length of the stamp to the styles, so PAID
 * gives 4.
 */
export function drawPaper(paper: Paper): Html {
  const { width, height, color, layout, look, tones, stamp, every } = paper
  return html`
    <article class="paper doc ${LOOKS[layout] ?? 'band'} ${sizeClass(width)} ${look}" style="${paperStyle(width, height, color)}; --letters: ${stamp.length}; ${tones}">
      ${drawRules(paper)}
      ${drawMarks(paper)}
      ${every && html`<span class="pageno" data-every></span>`}
      ${paper.sections.map(({ draw }) => draw(paper))}
    </article>`
}

/** Plain lines, and such with a name: "TRN: 100…". */
const drawLines = ({ caption }: Paper, lines: (string | Detail)[]) =>
  lines.map(line =>
    typeof line === 'string'
      ? html`<p dir="auto">${line}</p>`
      : html`<p><b>${caption(line.label)}:</b> <span dir="auto">${line.value}</span></p>`,
  )

/** Whose paper it is, or what stands in that place. */
export function drawSender(paper: Paper): Html {
  // The first that applies wins: a letterhead image, then free room, then name and logo. A
  // letterhead that came out empty therefore falls through to the sender's details.
  const { letterhead, free, logo, sender } = paper
  if (letterhead) return html`<img class="letterhead" src="${letterhead}" alt="">`
  // Compared with undefined, not tested for truth, so a height of 0 still keeps the sender off
  // pre-printed paper.
  if (free !== undefined) return html`<div class="letterhead" style="height: ${free}mm"></div>`
  return html`
    <div class="sender">
      ${logo && html`<img data-part="logo" src="${logo}" alt="">`}
      <div data-part="coname">
        <b dir="auto">${sender.name}</b>
        ${drawLines(paper, sender.lines)}
      </div>
    </div>`
}

/**
 * With Arabic beside it, the text is printed as it stands; alone, it goes through `caption`. An
 * empty title leaves out the whole heading.
 */
export const drawTitle = ({ title, caption }: Paper) =>
  title.text &&
  html`
    <h1 data-part="title">
      <span dir="auto">${title.ar ? title.text : caption(title.text)}</span>
      ${title.ar && html`<span lang="ar" dir="rtl">${title.ar}</span>`}
    </h1>`

function drawHead(paper: Paper): Html {
  return html`
  <header data-sec="head">
    ${drawSender(paper)}
    ${drawTitle(paper)}
    <table data-part="meta">
      ${paper.details.map(({ label, value }) => html`<tr><th>${paper.caption(label)}</th><td dir="auto">${value}</td></tr>`)}
    </table>
  </header>`
}

/**
 * The name is optional, since the delivery address made in head.ts has only a label and lines.
 */
export function drawParties(paper: Paper): Html {
  return html`
    <section data-sec="party">
      ${paper.parties.map(
        ({ label, name, lines }) => html`
          <div>
            <h2>${paper.caption(label)}</h2>
            ${name && html`<b dir="auto">${name}</b>`}
            ${drawLines(paper, lines)}
          </div>`,
      )}
    </section>`
}

/**
 * A row is one of three kinds: a text across all columns, a line of the document, or a row of
 * ready texts by column key. In the last kind a missing text becomes a non-breaking space, so that
 * an empty row still has content to give it height.
 */
function drawGoods({ columns, rows, caption }: Paper): Html {
  // Counts only rows with a line, while `at` counts all rows for the stripes. For line, heading,
  // line, blank the numbers are 1, none, 2, none, and the blank row at index 3 is `even`.
  let no = 0
  return html`
    <table data-sec="lines">
      <thead>
        <tr>${columns.map(({ label, n, width }) => html`<th class="${n && 'n'}" ${width && html`style="width: ${width}mm"`}>${caption(label)}</th>`)}</tr>
      </thead>
      <tbody>
        ${rows.map(({ line, texts, across }, at) => {
          if (across)
            return html`<tr class="${across.look}"><td colspan="${columns.length}" dir="auto">${across.text}</td></tr>`
          if (line) no++
          return html`
            <tr class="${at % 2 === 1 && 'even'}">${columns.map(({ key, n, whole, cell }) => html`<td class="${n ? 'n' : whole && 'whole'}">${line ? cell(line, no) : (texts?.[key] ?? '\u00a0')}</td>`)}</tr>`
        })}
      </tbody>
    </table>`
}

/**
 * A label with its Arabic is printed as it is, others go through `caption`. The tax table, words,
 * bank details and code each vanish when they have nothing to show. A code without a picture is
 * written out as text behind its label.
 */
function drawTotals({ totals, words, taxes, bank, qr, caption }: Paper): Html {
  return html`
    <section data-sec="totals">
      <table data-part="totbox">
        ${totals.map(
          ({ label, ar, value, look }) => html`
            <tr class="${look}">
              <th>${ar ? html`${label} / <span lang="ar" dir="rtl">${ar}</span>` : caption(label)}</th>
              <td class="n">${value}</td>
            </tr>`,
        )}
      </table>
      ${words && html`<p data-part="words">${caption(words.label)}: <i>${words.value}</i></p>`}
      ${
        taxes.length > 0 &&
        html`
          <table data-part="taxsum">
            <tr>
              <th>${caption('Tax category')}</th>
              ${['Rate', 'Taxable', 'Tax'].map(label => html`<th class="n">${caption(label)}</th>`)}
            </tr>
            ${taxes.map(
              ({ category, rate, taxable, tax }) => html`
                <tr>
                  <td>${caption(category)}</td>
                  ${[rate, taxable, tax].map(figure => html`<td class="n">${figure}</td>`)}
                </tr>`,
            )}
          </table>`
      }
      <div class="pay">
        ${bank && html`<div data-part="bank"><h2>${caption('Bank details')}</h2><p dir="auto">${bank}</p></div>`}
        ${
          qr &&
          html`
            <div data-part="qr">
              ${qr.img && html`<img src="${qr.img}" alt="">`}
              ${caption(qr.label)}${!qr.img && `: ${qr.text}`}
            </div>`
        }
      </div>
    </section>`
}

/**
 * Gives false, not an empty section, when there are neither notes nor signatures. With signatures
 * alone the `data-flow` block is still drawn, but empty. A signature without a picture keeps its
 * empty box above the caption.
 */
function drawTail({ notes, signs, caption }: Paper): Html | false {
  return (
    notes.length + signs.length > 0 &&
    html`
      <section data-sec="notes">
        <div data-flow>
          ${notes.map(({ label, text }) => html`<h2>${caption(label)}</h2><p dir="auto">${text}</p>`)}
        </div>
        ${
          signs.length > 0 &&
          html`
            <div data-part="sign">
              ${signs.map(
                ({ label, picture }) => html`
                  <figure>
                    <div>${picture && html`<img src="${picture}" alt="">`}</div>
                    <figcaption>${caption(label)}</figcaption>
                  </figure>`,
              )}
            </div>`
        }
      </section>`
  )
}
