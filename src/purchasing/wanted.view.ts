import { byId } from '../core/records/records'
import { tableOf } from '../core/ui/forms/form'
import type { LineField } from '../core/ui/forms/lines'
import { CO } from '../core/ui/state'
import { num } from '../core/values/values'
import { itemNamed } from '../documents/changes/adding'
import { blankWanted, type WantedLine } from './buying'

function takeItem(line: WantedLine) {
  const item = byId(CO().items, line.itemId)
  if (item) Object.assign(line, { desc: item.name, price: num(line.price) || num(item.cost) || '' })
}

/** What was written stands for an item only where it is called so. */
function nameItem(line: WantedLine) {
  line.itemId = itemNamed(CO(), line.desc)?.id ?? ''
  takeItem(line)
}

const fields: LineField<WantedLine>[] = [
  { key: 'itemId', label: 'Item', changed: takeItem, when: () => false },
  { key: 'desc', label: 'Item or description', of: ['items'], into: 'itemId', left: nameItem, next: () => 'qty' },
  { key: 'qty', label: 'Qty', kind: 'number', letters: 8 },
]

const price: LineField<WantedLine> = { key: 'price', label: 'Est. price', kind: 'money', letters: 12 }

/** The table in which somebody writes what is to be bought. */
export const wantedTable = <Row>(priced: boolean) =>
  tableOf<WantedLine, Row>(() => ({ blank: blankWanted, fields: priced ? [...fields, price] : fields, add: '+ Line' }))
