import { byId } from '../core/records/records'
import { tableOf } from '../core/ui/forms/form'
import type { LineField } from '../core/ui/forms/lines'
import { CO } from '../core/ui/state'
import { num } from '../core/values/values'
import { itemNamed } from '../documents/changes/adding'
import { blankWanted, type WantedLine } from './buying'

const itemOf = (id: unknown) => byId(CO().items, String(id ?? ''))

/** Its name and cost come with an item; a price that somebody typed stays. */
function takeItem(line: WantedLine, before: unknown) {
  const item = itemOf(line.itemId)
  if (!item) return
  line.desc = item.name
  if (!num(line.price) || num(line.price) === num(itemOf(before)?.cost)) line.price = num(item.cost) || ''
}

/** What was written stands for an item only where it is called so. */
function nameItem(line: WantedLine) {
  const before = line.itemId
  if (itemOf(before)?.name === line.desc) return
  line.itemId = itemNamed(CO(), line.desc)?.id ?? ''
  takeItem(line, before)
}

const fields: LineField<WantedLine>[] = [
  { key: 'itemId', label: 'Item', changed: takeItem, when: () => false },
  { key: 'desc', label: 'Item or description', of: ['items'], into: 'itemId', left: nameItem, next: () => 'qty' },
]
const qty: LineField<WantedLine> = { key: 'qty', label: 'Qty', kind: 'number', letters: 8 }

/** The table in which somebody writes what is to be bought. */
export const wantedTable = <Row>(priced: boolean) =>
  tableOf<WantedLine, Row>(() => ({
    blank: blankWanted,
    fields: priced
      ? [...fields, { ...qty, next: () => 'price' }, { key: 'price', label: 'Est. price', kind: 'money', letters: 12 }]
      : [...fields, qty],
    add: '+ Line',
  }))
