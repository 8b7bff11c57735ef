import { type Access, allOf } from '../core/access/access'
import { stored } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { hasPrices, isSale, typeName } from '../core/trade/doctypes'
import { type DocTemplate, docTotals } from '../core/trade/documents'
import { action, onClick, ROW } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { form } from '../core/ui/forms/form'
import { deletion, recordEditors } from '../core/ui/forms/records'
import { list } from '../core/ui/list/list'
import { tPill } from '../core/ui/pills'
import { CO, F, S } from '../core/ui/state'
import { html, typed } from '../core/values/html'
import { editing, getD, moduleOf } from '../documents/access.view'
import { draftContent, openDraft } from '../documents/editor/draft.view'
import { editorItems } from '../documents/editor/options.view'
import { makeDocument } from '../documents/making'
import { showPaper } from '../documents/output/preview.view'
import { applyTemplate, fromTemplate, saveTemplate, templateName, templatesFor } from './templates'

const template = (id: string) => stored(CO(), 'templates', id)

/** What a template makes decides who may use it. */
const using = (id = ''): Access => {
  const found = byId(CO().templates, id)
  return { edit: found ? moduleOf(found.type) : ['sales', 'purch'] }
}

const saving = form<{ name: string; keeps: boolean }>('template', [
  { key: 'name', label: 'Template name', width: 'full' },
  {
    key: 'keeps',
    label: () => `Keep the ${isSale(getD()) ? 'customer' : 'supplier'} in the template`,
    kind: 'checkbox',
    width: 'full',
  },
])

/** Whoever writes documents uses templates. To keep another one, he has to be let into them as well. */
const keeping = () => allOf(editing(), { edit: 'auto' })

const saveTpl = action('saveTemplate', keeping, () => {
  const { name, keeps } = saving.read()
  saveTemplate(CO(), draftContent(), name, keeps)
  closeModal(true)
  toast('Template saved', 'ok')
})

const saveTemplateModal = action('saveTemplateModal', keeping, () => {
  // Whoever has to correct something is told before he thinks of a name.
  saving.start({ name: templateName(CO(), draftContent()), keeps: false })
  openModal('Save as template', saving.draw, { footer: mainButton('Save template', onClick(saveTpl)) })
})

const applyTpl = action(
  'applyTemplate',
  () => editing(),
  (id: string) => {
    applyTemplate(CO(), getD(), template(id))
    closeModal(true)
  },
)

const loadTemplateModal = action(
  'loadTemplateModal',
  () => editing(),
  () => {
    const drawRow = ({ id, type, name }: DocTemplate) => html`
      <tr id="tpl-${id}">
        <td>${tPill(type)}</td>
        <td dir="auto">${typed(name)}</td>
        <td><button class="btn low" ${onClick(applyTpl, id)}>Load</button></td>
      </tr>`
    openModal('Load from template', () => {
      const found = S.draft ? templatesFor(CO(), S.draft) : []
      return found.length
        ? html`<div class="tbl"><table><tbody>${found.map(drawRow)}</tbody></table></div>`
        : html`<p class="empty">No templates for this kind of document yet</p>`
    })
  },
)

const useTemplate = action('useTemplate', using, (id: string) => openDraft(() => fromTemplate(CO(), template(id))))

const revising = (id = ''): Access => ({ right: 'editSaved', ...using(id) })

const viewTemplate = action('viewTemplate', { view: ['auto', 'sales', 'purch'] }, (id: string) => {
  const found = template(id)
  showPaper(typed(found.name), fromTemplate(CO(), found))
})

const editTemplate = action('editTemplate', revising, async (id = '') => {
  const { name, type, snap } = template(id)
  if (await openDraft(() => ({ ...makeDocument(CO(), type, snap), _tpl: id })))
    toast(`Editing template “${name}” – press Save when done`, 'ok')
})

const delTemplate = deletion('templates', 'delTemplate', () => 'Delete this template?')

/** What a template comes to. */
const worth = ({ type, snap }: DocTemplate) =>
  hasPrices({ type }) &&
  snap.lines !== undefined &&
  docTotals(CO(), { ...snap, type, lines: snap.lines } as never).total

export const templates = list<DocTemplate>({
  key: 'templates',
  title: 'Templates',
  of: 'templates',
  heading: true,
  rows: () => CO().templates,
  columns: [
    { key: 'name', label: 'Name', value: ({ name }) => name, room: 2 },
    {
      key: 'type',
      label: 'Type',
      kind: 'code',
      value: ({ type }) => typeName(CO(), type),
      words: true,
      draw: (_, { type }) => tPill(type),
    },
    { key: 'party', label: 'Customer', value: ({ snap }) => snap.partyName },
    { key: 'lines', label: 'Lines', kind: 'number', value: ({ snap }) => snap.lines?.length },
    { key: 'value', label: 'Value', kind: 'money', value: worth },
  ],
  actions: [
    { key: 'use', label: 'Use template', icon: 'file-plus-corner', on: onClick(useTemplate, ROW) },
    { key: 'view', label: 'View', icon: 'eye', on: onClick(viewTemplate, ROW) },
  ],
  buttons: ['use', 'view', 'edit', 'del'],
  foot: 'Open any document and choose “Save as template” to add one',
  empty: 'No templates yet',
})

export function install() {
  recordEditors.set('templates', { open: editTemplate, del: delTemplate, fields: [{ key: 'name', label: 'Name' }] })
  const shared = { head: 'Templates & automation', when: () => F('auto') } as const
  editorItems.push(
    { ...shared, label: 'Save as template', on: () => onClick(saveTemplateModal) },
    { ...shared, label: 'Load from template', on: () => onClick(loadTemplateModal) },
  )
}
