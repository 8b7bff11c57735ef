import { type Access, demand, Refusal } from '../core/access/access'
import { inText, kindOf, knowing, type Name, reading, writing } from '../core/kinds/collections'
import { changeRecord, fieldLabel, fieldText, isDate, plainFields, seenFields } from '../core/kinds/fields'
import { binRecord, demandDeletable } from '../core/kinds/recordbin'
import { type AnyRecord, findTarget, recordName, recordsOf, targetsOf } from '../core/kinds/references'
import { plain } from '../core/money/money'
import { byId } from '../core/records/records'
import { action, onClick, ROW } from '../core/ui/actions'
import { askConfirm, cancelButton, closeAllModals, closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { otherChoices } from '../core/ui/forms/choose'
import { eachOf, type Field, form } from '../core/ui/forms/form'
import { maySee } from '../core/ui/forms/input'
import type { Called } from '../core/ui/forms/options'
import { recordEditors } from '../core/ui/forms/records'
import { recordActions } from '../core/ui/list/list'
import { CO, money, wordsOf } from '../core/ui/state'
import { type Html, html, pictureOf, typed } from '../core/values/html'
import { readNumber } from '../core/values/values'

function find(name: Name, id: string): AnyRecord {
  const record = !kindOf(name).apart && byId(recordsOf(CO(), name), id)
  if (!record) throw new Refusal('Record not found')
  demand(knowing(name, record))
  return record
}

/** What the user needs for the module's own editor; nothing where there is none. */
function ownAccess(name: Name, what: 'open' | 'del'): Access | undefined {
  const access = recordEditors.get(name)?.[what].access
  return typeof access === 'function' ? access('') : access
}

/** The fields of a record that the user may see, first those of the module's own editor in their order. */
function shownFields(name: Name, record: AnyRecord): string[] {
  const seen = seenFields(name, record)
  const order = eachOf(recordEditors.get(name)?.fields ?? []).map(({ key }): string => key)
  return [...new Set(order.filter(field => seen.includes(field)).concat(seen))]
}

/** How the module's own editor asks for a field of a record. */
const askedFor = (name: Name, record: AnyRecord, field: string) =>
  eachOf((recordEditors.get(name)?.fields ?? []) as readonly Field<AnyRecord>[]).find(
    ({ key, when }) => key === field && when?.(record) !== false,
  )

const isEmpty = (value: unknown) => value == null || value === ''

/** Amounts without a form that asks for them as money. */
const AMOUNT = /^(amount|price|cost|dr|cr)$/

/** What a field says, by the name of what it points at. Codes such as "paid" are ours, and everything else was typed. */
function wordsFor(field: string, value: unknown): Called {
  if (AMOUNT.test(field) && !isEmpty(value)) return plain(CO(), value)
  const choice = Object.values(otherChoices).find(({ field: own }) => own === field)
  const chosen = choice?.find(CO(), String(value))
  if (chosen) return choice?.isOurs?.(chosen) ? recordName(chosen) : typed(recordName(chosen))
  const text = fieldText(CO(), field, value)
  return isEmpty(value) || typeof value !== 'string' || isDate(value) || /^[a-z]+$/.test(value) ? text : typed(text)
}

/** More would hold up the page. */
const MOST_ROWS = 100

/** Several records, or the lines of one, with all that is written on any of them. */
export function drawTable(name: Name, rows: readonly AnyRecord[], end?: (row: AnyRecord) => Html | false): Html {
  const isWritten = (field: string) => rows.some(row => !isEmpty(row[field]) && typeof row[field] !== 'object')
  const fields = [...new Set(rows.flatMap(row => seenFields(name, row)))].filter(isWritten)
  const looks = fields.map(field =>
    rows.every(row => !Number.isNaN(readNumber(row[field]))) ? html`class="n"` : html`dir="auto"`,
  )
  const drawRow = (row: AnyRecord) => html`
    <tr>
      ${fields.map((field, at) => html`<td ${looks[at]}>${!isEmpty(row[field]) && wordsFor(field, row[field])}</td>`)}
      ${end && html`<td>${end(row)}</td>`}
    </tr>`
  const more = rows.length - MOST_ROWS
  return html`
    <div class="tbl">
      <table>
        <thead><tr>${fields.map((field, at) => html`<th ${looks[at]}>${fieldLabel(name, field)}</th>`)}${end && html`<th><span class="said">Actions</span></th>`}</tr></thead>
        <tbody>${rows.slice(0, MOST_ROWS).map(drawRow)}</tbody>
      </table>
    </div>
    ${more > 0 && html`<p class="muted">and ${more} more</p>`}`
}

/** What people read of a field: the words that its editor offers, and amounts as money. */
function showValue(record: AnyRecord, field: string, asked: Field<AnyRecord> | undefined): Called | Html {
  const value = record[field]
  if (pictureOf(value)) return html`<img src="${pictureOf(value)}" alt="">`
  const offered = asked?.options?.(record).find(([code]) => code === String(value ?? ''))
  if (offered) return offered[1]
  return asked?.kind === 'money' && !isEmpty(value) ? money(value) : wordsFor(field, value)
}

function drawField(name: Name, record: AnyRecord, field: string): Html {
  const asked = askedFor(name, record, field)
  if (asked && !maySee(asked)) return html``
  // "Unit (pcs, kg…)" tells whoever fills it in what to write; here it is the unit.
  const label = kindOf(name).labels?.[field] ?? (asked && wordsOf(asked.label).replace(/ \(.*/, ''))
  return html`<dt>${label ?? fieldLabel(name, field)}</dt><dd dir="auto">${showValue(record, field, asked)}</dd>`
}

/** All that the user may know of a record. In short, only what is filled in, and points at something. */
export function drawDetails(name: Name, record: AnyRecord, isShort = false): Html {
  const isSaid = (field: string) =>
    !isEmpty(record[field]) && (!targetsOf(field).length || findTarget(CO(), field, String(record[field])))
  const fields = shownFields(name, record).filter(field => field !== 'lines' && (!isShort || isSaid(field)))
  const { lines } = record
  return html`
    <dl class="details ${isShort && 'short'}">${fields.map(field => drawField(name, record, field))}</dl>
    ${Array.isArray(lines) && lines.length > 0 && drawTable(name, lines)}`
}

export const rxView = action('rxView', reading, (name: Name, id: string) => {
  find(name, id)
  openModal(`${kindOf(name).one} – details`, () => drawDetails(name, find(name, id)), {
    footer: () => html`${cancelButton('Close')}<button class="btn" ${onClick(rxEdit, name, id)}>Edit</button>`,
  })
})

const recordFields: Field<AnyRecord>[] = []
const recordForm = form('record', recordFields)

const LONG = /note|desc|remark|address|reason|detail|action/i

function fieldFor(name: Name, key: string, value: unknown): Field<AnyRecord> {
  const label = fieldLabel(name, key)
  const of = targetsOf(key)
  if (of.length) return { key, label, of }
  if (typeof value === 'boolean') return { key, label, kind: 'checkbox' }
  if (typeof value === 'number') return { key, label, kind: 'number' }
  if (isDate(value)) return { key, label, kind: 'date' }
  const text = String(value ?? '')
  const long = text.length > 60 || text.includes('\n') || LONG.test(key)
  return long ? { key, label, kind: 'area', width: 'full' } : { key, label }
}

/** Opens the editor of the record's module, or a form of all that can be typed into. */
export const rxEdit = action(
  'rxEdit',
  name => ownAccess(name, 'open') ?? { right: 'editSaved', ...writing(name) },
  (name: Name, id: string) => {
    const record = find(name, id)
    closeAllModals()
    const own = recordEditors.get(name)
    if (own) return own.open(id)
    const fields = plainFields(name, record).map(key => fieldFor(name, key, record[key]))
    // Long texts take whole rows: between the others they would leave gaps.
    const [short, long] = [fields.filter(({ width }) => !width), fields.filter(({ width }) => width)]
    recordFields.splice(0, recordFields.length, ...short, ...long)
    recordForm.start(record)
    const body = () => html`
      ${recordForm.draw()}
      <p class="muted small">Totals, lines and postings are recalculated by the module after saving.</p>`
    openModal(`Edit ${inText(kindOf(name).one)}`, body, {
      footer: mainButton('Save changes', onClick(rxSave, name, id)),
    })
  },
)

export const rxSave = action(
  'rxSave',
  name => ({ right: 'editSaved', ...writing(name) }),
  (name: Name, id: string) => {
    find(name, id)
    // An editor of its own tests more than this form does.
    if (recordEditors.has(name)) throw new Refusal('Record not found')
    changeRecord(CO(), name, id, recordForm.changes())
    closeModal(true)
    toast('Saved', 'ok')
  },
)

export const rxDel = action(
  'rxDel',
  name => ownAccess(name, 'del') ?? { right: 'del', ...writing(name) },
  async (name: Name, id: string) => {
    find(name, id)
    const own = recordEditors.get(name)
    if (own) return own.del(id)
    const company = CO()
    const label = recordName(demandDeletable(company, name, id))
    const question = `Move ${inText(kindOf(name).one)} “${label}” to the recycle bin? You can restore it from there.`
    if (!(await askConfirm(question, 'Move to bin'))) return
    binRecord(company, name, id)
    toast('Moved to recycle bin', 'ok')
  },
)

export function install() {
  recordActions.push(
    name => ({ key: 'edit', label: 'Edit', icon: 'pencil', on: onClick(rxEdit, name, ROW) }),
    name => ({ key: 'view', label: 'View', icon: 'eye', on: onClick(rxView, name, ROW) }),
    name => ({ key: 'del', label: 'Delete', icon: 'trash-2', on: onClick(rxDel, name, ROW) }),
  )
}
