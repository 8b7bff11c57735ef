/*
 * Asks what a catalogue should show and turns the answer into a PDF. Opening the dialog fills a
 * shared form with defaults; its button reads that form, has the pages built, closes the dialog
 * and hands the pages to the PDF writer.
 */
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { CO, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { safeName } from '../../core/values/values'
import { type Catalogue, cataloguePages } from './catalogue'
import { itemCategories } from './items'

/**
 * Shared by both actions, so whoever may open the dialog may also make the catalogue.
 */
const PRINTING = { right: 'print', view: 'items' } as const

/**
 * The options are a function, so the categories come from the company as it is when they are asked
 * for.
 */
const catalogueForm = form<Catalogue>('cat', [
  { key: 'category', label: 'Category', options: () => [['', 'All'], ...typedNames(itemCategories(CO()))] },
  { key: 'phone', label: 'Your WhatsApp number' },
  { key: 'showPrices', label: 'Show prices', kind: 'checkbox' },
])

const catalogueMake = action('catalogueMake', PRINTING, async () => {
  const catalogue = catalogueForm.read()
  const pages = cataloguePages(CO(), catalogue)
  // The category Tools gives a name like catalogue-Tools; an empty part is dropped, so no hyphen
  // is left at the end.
  const name = ['catalogue', safeName(catalogue.category)].filter(Boolean).join('-')
  // The form has been read and the pages are built by now, so closing loses nothing, and nobody
  // looks at an open dialog while the PDF is written.
  closeModal(true)
  await htmlToPDF(pages, `${name}.pdf`)
})

export const catalogueModal = action('catalogueModal', PRINTING, () => {
  // The phone number starts as the one in the settings. Another number typed here is used for this
  // catalogue only, as nothing writes it back.
  catalogueForm.start({ category: '', phone: SET().phone, showPrices: true })
  openModal(
    'Product catalogue',
    () => html`
      <div class="stack">
        <p>A PDF catalogue with photos, prices and a WhatsApp “order” link for each item – share it with customers.</p>
        ${catalogueForm.draw()}
      </div>`,
    { color: '#0369a1', nofocus: true, footer: mainButton('Make catalogue PDF', onClick(catalogueMake)) },
  )
})
