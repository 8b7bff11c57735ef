/*
 * Makes a PDF label with the company as sender and the party of a document as receiver, for
 * whoever may print that document.
 */
import { action } from '../../core/ui/actions'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { colorOf } from '../../printing/render'
import { getFor, printing } from '../access.view'

/** Where a document, or a parcel with it, goes to. */
export const addrLabel = action('addrLabel', printing, async (id: string) => {
  const doc = await getFor('print', id)
  // Without a document to print, no file is made.
  if (!doc) return
  const { type, number, partyName, shipTo, partyAddr, partyPhone } = doc
  const { name, address } = SET()
  // The delivery address wins; where it is empty, the party's own address is used. Names and
  // addresses may be in any script, so the browser picks the direction of each.
  const label = html`
    <article class="paper label" style="--main: ${colorOf(CO(), type)}">
      <p dir="auto">From: ${name}</p>
      <p dir="auto">${address}</p>
      <div>
        <b dir="auto">${partyName}</b>
        <p dir="auto">${shipTo || partyAddr}</p>
        <p>${partyPhone}</p>
      </div>
    </article>`
  await htmlToPDF(label, `label-${safeName(number)}.pdf`)
})
