/*
 * Takes documents through the recycle bin: into it, back out, or away for good. The actions check
 * the user's rights, ask before anything is moved or deleted, and leave the change itself to the
 * functions of binning. What the bin shows comes from binned, which reads the open company anew at
 * each call and leaves out types the user may not view. At install, the list, the choice of a
 * period and the timed cleaning are hooked into the shell and the job queue.
 */
import { refusal } from '../../core/access/access'
import { JOBS, making } from '../../core/jobs'
import { allBy, byId, whole } from '../../core/records/records'
import { storeLoaded } from '../../core/saving/loading'
import { changeSettings } from '../../core/settings/changesettings'
import { ST } from '../../core/store'
import { docName, hasPrices } from '../../core/trade/doctypes'
import { type BinEntry, docTotals } from '../../core/trade/documents'
import { wasOnAccount } from '../../core/trade/onaccount'
import { action, onChange, onClick, ROW, VALUE } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { list } from '../../core/ui/list/list'
import { CO, money, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { html, typed } from '../../core/values/html'
import { binCards, binTop } from '../../shell/bin.view'
import { bandActs } from '../../shell/window.view'
import { editing, getFor, moduleOf, passes, withoutLocked } from '../access.view'
import { binDocument, cleanBin, demandDeletable, purgeDocuments, restoreDocument } from '../changes/binning'
import { partyOf } from '../parties'
import { numberColumn, typeColumn } from './columns.view'

export const delDoc = action(
  'delDoc',
  (id: string) => ({ right: 'del', ...editing(id) }),
  async (id: string) => {
    // Taken before the first wait, so the answer applies to the company whose document the
    // question named.
    const company = CO()
    const found = await getFor('delete', id)
    if (!found) return
    const doc = demandDeletable(company, found)
    const payments = allBy(company.payments, 'docId', id)
    // Parts that don't apply are false and drop out before joining. A document without payments
    // leaves just the first sentence.
    const question = [
      `Move ${docName(company, doc)} to the recycle bin?`,
      payments.length > 0 && 'Its payments go with it and come back if you restore it.',
      payments.some(wasOnAccount) && 'Money on account that it used is free again.',
    ]
    if (!(await askConfirm(question.filter(Boolean).join(' '), 'Move to bin'))) return
    binDocument(company, id)
    toast('Moved to recycle bin', 'ok')
  },
)

/** Whoever writes such documents also decides over the deleted ones. */
const entryAccess = (id: string) => ({ edit: moduleOf(byId(CO().bin, id)?.type) })

/** Deleted documents that the user may see, the newest first. */
export const binned = () =>
  CO()
    .bin.filter(({ type }) => !refusal({ view: moduleOf(type) }))
    .reverse()

const restoreDoc = action('restoreDoc', entryAccess, (id: string) => {
  const doc = restoreDocument(CO(), id)
  // Without a restored document there is nothing to report, so it ends without a message.
  if (!doc) return
  // The number is read from the restored document, since it can differ from the one it was deleted
  // under when that has been taken meanwhile.
  toast(`Restored ${doc.number}`, 'ok')
  // Only a document that names a party by id can miss its record. The restoring stands either way;
  // this is just a second message.
  if (doc.partyId && !partyOf(CO(), doc)) toast(`${doc.partyName} was deleted: restore it as well`, 'bad')
})

const purgeDoc = action(
  'purgeDoc',
  id => ({ right: 'del', ...entryAccess(id) }),
  async (id: string) => {
    const company = CO()
    const entry = byId(company.bin, id)
    // An entry that is gone, or that doesn't pass, ends here before the question is put.
    if (!entry || !(await passes(entry, 'delete'))) return
    const { number, partyName } = entry
    const question = 'Delete this document for good? This cannot be undone.'
    if (await askConfirm(question, 'Delete', typed(`${number} · ${partyName}`))) purgeDocuments(company, id)
  },
)

const emptyBin = action('emptyBin', { right: 'del', edit: ['sales', 'purch'] }, async () => {
  const company = CO()
  if (!(await askConfirm('Empty the recycle bin? Documents in it are deleted for good.', 'Empty bin'))) return
  // Read after the answer, so it covers what is in the bin by then. Access to the action isn't
  // enough for each entry: somebody who may edit only sales empties the sales papers and leaves
  // the purchases where they are.
  const entries = withoutLocked(binned().filter(({ id }) => !refusal(entryAccess(id))))
  purgeDocuments(company, ...entries.map(({ id }) => id))
})

/**
 * Days to choose from; 0 stands for never and is drawn that way.
 */
const PERIODS = [0, 30, 60, 90, 180]

const CLEANING = { right: 'del', edit: 'set' } as const

const binDays = action('binDays', CLEANING, (days: string) =>
  whole(CO(), () => {
    // The setting goes first, because cleanBin is given only the company and no period. A shorter
    // period therefore takes effect at once instead of at the next timed cleaning.
    changeSettings(CO(), { binDays: Number(days) })
    cleanBin(CO())
  }),
)

/**
 * The default is read at each drawing. Options are compared strictly with it, so the setting has
 * to be kept as a number, though the select hands over text.
 */
const drawCleaning = (chosen = SET().binDays) => html`
  <section class="card">
    <div class="in row">
      <label class="row">Empty the bin automatically
        <select id="binDays" ${refusal(CLEANING) && 'disabled'} ${onChange(binDays, VALUE)}>
          ${PERIODS.map(days => html`<option value="${days}" ${days === chosen && 'selected'}>${days ? `After ${days} days` : 'Never'}</option>`)}
        </select>
      </label>
      <span class="muted">Documents deleted longer ago than this are removed for good.</span>
    </div>
  </section>`

export const binList = list<BinEntry>({
  key: 'bin',
  title: 'Documents',
  view: ['sales', 'purch'],
  heading: true,
  rows: binned,
  columns: [
    numberColumn,
    typeColumn,
    { key: 'party', label: 'Party', value: ({ partyName }) => partyName },
    { key: 'deletedAt', label: 'Deleted', kind: 'date', value: ({ deletedAt }) => deletedAt },
    {
      key: 'total',
      label: 'Total',
      kind: 'money',
      // Papers without prices give false here and a dash in the text below.
      value: doc => hasPrices(doc) && docTotals(CO(), doc).total,
      text: doc => (hasPrices(doc) ? money(docTotals(CO(), doc).total, doc.cur) : '–'),
    },
  ],
  actions: [
    { key: 'restore', label: 'Restore', icon: 'rotate-ccw', on: onClick(restoreDoc, ROW) },
    { key: 'purge', label: 'Delete for good', icon: 'trash-2', on: onClick(purgeDoc, ROW) },
  ],
  empty: 'The recycle bin is empty',
  taken: withoutLocked,
})

export function install() {
  // With nothing that the user may see in the bin, act returns false instead of a button.
  bandActs.push({ view: 'bin', act: () => binned().length > 0 && { label: 'Empty bin', on: onClick(emptyBin) } })
  binTop.push(() => drawCleaning())
  let cleaned = ''
  const clean = making('set', () => {
    // Noted before the companies are gone through, so a cleaning that fails isn't repeated by the
    // job on the same day.
    cleaned = today()
    Object.values(ST.cos).forEach(cleanBin)
  })
  storeLoaded.push(clean)
  // Loading a store cleans regardless of the date; the job does so only once the date has moved
  // on. A page left open from 2026-03-31 is cleaned at the first run on 2026-04-01.
  JOBS.push({ key: 'binClean', every: 3600, run: () => cleaned !== today() && clean() })
  binCards.unshift({ count: () => binned().length, draw: binList.draw })
}
