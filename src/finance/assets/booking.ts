/*
 * Turns a company's fixed assets into journal entries and hooks them into the books. Installing
 * adds the ledgers used here to SYS, registers the journal source and the purchases' money moves,
 * and sets a check on suppliers. When the source runs, each asset posts its own purchase,
 * impairments and sale, while depreciation is gathered across the loop and posted afterwards.
 */
import { credit, debit, type JournalLine, type JournalSource } from '../../books/entries'
import { journalSources } from '../../books/journal'
import { moneyLedger, SYS } from '../../books/ledgers'
import { stays } from '../../core/kinds/collections'
import { thisDay } from '../../core/records/noticed'
import { allBy } from '../../core/records/records'
import { F } from '../../core/settings/features'
import { moveSources } from '../../core/trade/partymoves'
import { monthText } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { assetSchedule, type FixedAsset } from './assets'

const assets: JournalSource = (company, post) => {
  if (!F(company, 'assets')) return
  const now = thisDay()
  // Depreciation of all assets by the date of its row: rows of 100 and 50 on one date become one
  // entry of 150, so the map must be complete before it is posted.
  const months = new Map<string, number>()
  for (const asset of company.assets) {
    const { id, name, code, disposed } = asset
    const { rows, acc, impaired, imp } = assetSchedule(company, asset, now)
    const add = (date: string, type: string, narr: string, lines: JournalLine[], part?: string) =>
      post({ date, ref: code || 'FA', type, narr, lines, src: { k: 'asset', id, part } })
    const [cost, before] = [num(asset.cost), num(asset.openDep)]
    add(asset.date, 'Asset purchase', name, [debit('FA_COST', cost), credit(asset.payFrom || 'OPEN_EQ', cost)])
    add(asset.date, 'Opening depreciation', name, [debit('OPEN_EQ', before), credit('FA_DEP', before)])
    for (const { date, dep } of rows) months.set(date, (months.get(date) ?? 0) + dep)
    for (const { date, amount, why } of impaired) {
      const narr = ['Impairment', name, why].filter(Boolean).join(' · ')
      add(date, 'Impairment', narr, [debit('IMP_EXP', amount), credit('FA_IMP', amount)])
    }
    if (!disposed?.date) continue
    const { date, accountId } = disposed
    const amount = num(disposed.amount)
    const sold = 'Asset sold / written off'
    const paid = [debit('FA_DEP', acc), debit(moneyLedger(company, accountId), amount)]
    // The credit to FA_GAIN balances the entry and is negative for a loss. With cost 1,000,
    // depreciation 600 and a price of 500 it is 100; with a price of 300 it is -100.
    add(date, sold, name, [...paid, credit('FA_COST', cost), credit('FA_GAIN', amount + acc - cost)], 'sale')
    // An impairment of 50 had lowered that book value from 400 to 350, so releasing it adds 50 to
    // the gain.
    add(date, sold, `Impairment allowance released · ${name}`, [debit('FA_IMP', imp), credit('FA_GAIN', imp)])
  }
  for (const [date, amount] of months) {
    // The date 2026-03-31 gives 2026-03, which also identifies the entry's source.
    const month = date.slice(0, 7)
    const narr = `Depreciation for ${monthText(month)}`
    const lines = [debit('DEP_EXP', amount), credit('FA_DEP', amount)]
    post({ date, ref: 'DEP', type: 'Depreciation', narr, lines, src: { k: 'dep', id: month } })
  }
}

export function install() {
  Object.assign(SYS, {
    FA_COST: { name: 'Fixed assets (at cost)', group: 'fixed' },
    FA_DEP: { name: 'Accumulated depreciation', group: 'fixed' },
    DEP_EXP: { name: 'Depreciation', group: 'indexp' },
    FA_GAIN: { name: 'Gain / loss on sale of assets', group: 'indinc', moves: 'fixed' },
    FA_IMP: { name: 'Accumulated impairment of fixed assets', group: 'fixed' },
    IMP_EXP: { name: 'Impairment of fixed assets', group: 'indexp' },
  })
  journalSources.push(assets)
  moveSources.push({
    of: 'assets',
    field: 'payFrom',
    // While the feature is off there is no move, just as the journal source posts nothing then.
    move: (company, { id, code, name, date, cost }: FixedAsset) =>
      F(company, 'assets')
        ? {
            date,
            amount: num(cost),
            other: { of: 'assets', id, number: code || 'FA', text: `Asset purchase · ${name}` },
          }
        : undefined,
  })
  // Unlike a document, an asset doesn't keep his name.
  stays('suppliers', ({ assets }, { id }) =>
    allBy(assets, 'payFrom', `S:${id}`).length
      ? 'Fixed assets were bought from this supplier on credit. Delete them first, or change how they were paid.'
      : undefined,
  )
}
