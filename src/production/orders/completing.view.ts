/*
 * Records one finished lot of a work order, which may also close the order. woDoneModal fills the
 * form from the stored order and opens the window; its main button runs woDone with the same id,
 * which reads the form and hands the lot to woComplete. The window closes after woComplete has
 * returned, so where that throws, closeModal isn't reached.
 */
import { stored } from '../../core/kinds/references'
import { qfmt } from '../../core/money/money'
import { action, onClick } from '../../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { CO, F } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html } from '../../core/values/html'
import { type LotEntry, takesItself, woComplete } from './completing'
import { woLeft, woMade } from './orders'

const EDIT = { edit: 'stock' }

const lotForm = form<LotEntry>('lot', [
  { key: 'good', label: 'Good quantity', kind: 'number' },
  { key: 'scrap', label: 'Scrap / rejected', kind: 'number' },
  { key: 'date', label: 'Date', kind: 'date' },
  { key: 'batch', label: 'Batch no.', hint: 'Its order’s number', when: () => F('batch') },
  { key: 'exp', label: 'Expiry (optional)', kind: 'date', when: () => F('batch') },
  {
    key: 'serials',
    label: 'Serial numbers (optional, one per unit, comma separated)',
    width: 'full',
    when: () => F('serial'),
  },
  { key: 'final', label: 'This is the last lot – close the work order', kind: 'checkbox', width: 'full' },
])

const woDone = action('woDone', EDIT, (id: string) => {
  const lot = lotForm.read()
  const { number } = woComplete(CO(), id, lot)
  closeModal(true)
  toast(lot.final ? `${number} completed` : `${qfmt(CO(), lot.good)} recorded – ${number} stays open`, 'ok')
})

export const woDoneModal = action('woDoneModal', EDIT, (id: string) => {
  const order = stored(CO(), 'workOrders', id)
  // Scrap counts here as well: of 10 planned, a lot of 6 good and 1 scrap leaves 3. Where nothing
  // is left, the form proposes the whole quantity.
  const left = woLeft(order)
  lotForm.start({
    ...{ good: left || order.qty, scrap: 0, date: today() },
    ...{ batch: '', exp: '', serials: '', final: true },
  })
  // The order and what is left stay as they were at opening. "Made so far" counts good units
  // alone, so with 1 scrapped of 10 it reads 6 made and 3 left.
  const body = () => html`
    ${
      order.outputs.length > 0 &&
      html`<p>Made so far: <b>${qfmt(CO(), woMade(order))}</b> good of <b>${qfmt(CO(), order.qty)}</b> planned · <b>${qfmt(CO(), left)}</b> left.</p>`
    }
    ${lotForm.draw()}
    <p class="muted">
      ${
        takesItself(CO(), order)
          ? 'Materials not yet issued are issued now: as much as was made needs.'
          : 'It uses the materials that were issued.'
      }
      Scrap uses materials but adds nothing to stock – its cost stays in the good units. When the order is closed,
      anything left in work in progress goes to production variance.
    </p>`
  openModal(`Complete ${order.number}`, body, { footer: mainButton('Complete', onClick(woDone, id)) })
})
