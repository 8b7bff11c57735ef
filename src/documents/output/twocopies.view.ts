/*
 * Prints two copies of a document on landscape A4 sheets, the original left and the duplicate
 * right. Both are split into pages at the document's own paper size, and only then scaled down or
 * up to half a sheet.
 */
import { audit } from '../../core/audit'
import { action } from '../../core/ui/actions'
import { pagesOf, printHTML } from '../../core/ui/output/print'
import { CO } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { paperFor, paperSizeFor, renderPaper } from '../../printing/render'
import { getFor, printing } from '../access.view'

/** An A4 sheet on its side, in pixels. */
const [WIDTH, HEIGHT] = [1122, 793]

/** Prints the original of a document and a duplicate side by side, page for page. */
export const docPrint2 = action('docPrint2', printing, async (id = '') => {
  const doc = await getFor('print', id)
  if (!doc) return
  const company = CO()
  const request = paperFor(company, doc.type)
  const [width, height] = paperSizeFor(company, doc.type)
  // The tighter side decides. A page of 794 by 1123 allows 561 / 794 = 0.7065 and 793 / 1123 =
  // 0.7061, so 0.7061 is taken.
  const zoom = Math.min(WIDTH / 2 / width, HEIGHT / height)
  const draw = (copy: string) => pagesOf([renderPaper(company, doc, copy)], request)
  const [originals, duplicates] = [await draw('ORIGINAL'), await draw('DUPLICATE')]
  const sheets = originals.map(
    (original, at) => html`
      <article class="paper twocopies" style="width: ${WIDTH}px; height: ${HEIGHT}px; --zoom: ${zoom}">
        <div>${original}</div>
        <div>${duplicates[at]}</div>
      </article>`,
  )
  // The sheet is A4 whatever paper the document has.
  await printHTML(html`${sheets}`, doc.number, { paper: 'A4', landscape: true })
  audit(company, 'Printed 2 copies on one page', doc.number)
})
