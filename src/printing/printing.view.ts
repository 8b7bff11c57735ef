/*
 * Adds the three stylesheets of printed documents to the paper looks, and showPreviews to the
 * steps of a drawn page.
 */
import { paperLooks } from '../core/ui/output/paper'
import { showPreviews } from '../core/ui/output/preview'
import { drawnSteps } from '../core/ui/page'
import designed from './designed/designed.css?raw'
import looks from './documents.css?raw'
import invoiceLooks from './taxinvoice/taxinvoice.css?raw'

export function install() {
  paperLooks.push(looks, invoiceLooks, designed)
  drawnSteps.push(showPreviews)
}
