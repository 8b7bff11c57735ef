/*
 * Turns a company's records into four tables: prices, contacts, serial numbers and interest on
 * late invoices. install hands their builders to report(), and a builder returns a title, columns
 * and rows when it is called. Cells belong to columns by position alone, so a column that is added
 * or moved needs the same change in the row. The first three builders look only at the company,
 * while the one for interest also needs the end date of the filter.
 */
import type { Company } from '../../core/company'
import { partyList } from '../../core/trade/doctypes'
import { fdate } from '../../core/values/dates'
import { num } from '../../core/values/values'
import { listedPrice } from '../../documents/prices'
import { serialRows } from '../../documents/serials'
import { interestRows } from '../../finance/late/interest'
import type { ReportFilter } from '../filter'
import { amounts, codes, dates, numbers, type Report, type ReportRow, texts, totals, words } from '../report'
import { report } from '../reports'

// What somebody wants to have at hand, to look something up in it or to take it along.

function prices(company: Company): Report {
  // Both the headings and the cells run through this array in the same order, which keeps a price
  // under the name of its list. Two lists make six columns: three for the item, the standard price
  // and two more. A price kept in the list for the item wins over listedPrice, even if it is 0,
  // because ?? passes over only null and undefined.
  const { priceLists } = company.settings
  return {
    title: 'Price List',
    cols: [
      ...texts('Item'),
      ...codes('Code'),
      ...texts('Unit'),
      ...amounts('Standard price', ...priceLists.map(({ name }) => name)),
    ],
    rows: company.items.map(({ id, name, code, unit, price }) => ({
      cells: [
        name,
        code,
        unit,
        num(price),
        ...priceLists.map(list => list.items[id] ?? listedPrice(company, list, num(price))),
      ],
      link: { of: 'items', id },
    })),
  }
}

function contacts(company: Company): Report {
  // The side picks the array to read, the label, the view and the target of the link, so customers
  // and suppliers share one layout.
  const rowsOf = (side: 'c' | 's') =>
    company[partyList(side)].map(({ id, name, contact, phone, email, taxId, address }): ReportRow => {
      // An address may have several lines or be absent. Its line breaks become commas to keep it
      // in one cell.
      const about = [name, contact, phone, email, taxId, address?.replaceAll('\n', ', ')]
      return {
        cells: [side === 'c' ? 'Customer' : 'Supplier', ...about],
        view: side === 'c' ? 'cust' : 'supp',
        link: { of: partyList(side), id },
      }
    })
  return {
    title: 'Contact List',
    cols: [
      ...words('Type'),
      ...texts('Name', 'Contact person'),
      ...codes('Phone'),
      ...texts('E-mail'),
      ...codes(company.settings.trnLabel),
      ...texts('Address'),
    ],
    rows: [...rowsOf('c'), ...rowsOf('s')],
  }
}

function serials(company: Company): Report {
  return {
    title: 'Serial Number Lookup',
    cols: [
      ...codes('Serial no.'),
      ...texts('Item'),
      ...words('Document'),
      ...codes('Number'),
      ...dates('Date'),
      ...texts('Customer / supplier'),
    ],
    rows: serialRows(company).map(({ serial, item, kind, number, date, party, view, link }) => ({
      cells: [serial, item, kind, number, date, party],
      view,
      link,
    })),
    note: 'Type part of a serial number in the search box above the table (Ctrl+F) or export to Excel – find who bought it and when for warranty claims.',
  }
}

function interest(company: Company, { to }: ReportFilter): Report {
  // The same day goes into the calculation and into the title. An invoice without a due date shows
  // its own date under Due.
  const rows = interestRows(company, to).map(
    ({ d, days, bal, already, int }): ReportRow => ({
      cells: [d.partyName, d.number, d.due || d.date, days, bal, already, int],
      link: { of: 'docs', id: d.id },
    }),
  )
  return {
    title: `Late-Payment Interest as of ${fdate(company, to)} · ${num(company.settings.extras.intRate)}% p.a.`,
    cols: [
      ...texts('Customer'),
      ...codes('Invoice'),
      ...dates('Due'),
      ...numbers('Days late'),
      ...amounts('Balance', 'Already charged', 'Interest due'),
    ],
    rows,
    foot: totals(rows, [4, 5, 6]),
    note: 'Charge it from Customers → Late fees.',
  }
}

/**
 * Spread into the three reports whose builders take no filter. The one for interest names its
 * group itself and has asOf instead, as it is worked out for a day.
 */
const NOW = { group: 'More reports', now: true } as const

export function install() {
  report({
    ...NOW,
    key: 'pricelist',
    title: 'Price list',
    description: 'Prices for every price list',
    feature: 'pricelist',
    view: ['items', 'sales'],
    build: prices,
  })
  report({
    ...NOW,
    key: 'contacts',
    title: 'Contact list',
    description: 'Phones & e-mails',
    view: ['cust', 'supp'],
    build: contacts,
  })
  report({
    ...NOW,
    key: 'serials',
    title: 'Serial number lookup',
    description: 'Find a serial number',
    feature: 'serial',
    view: ['sales', 'purch', 'stock'],
    build: serials,
  })
  report({
    key: 'interest',
    group: 'More reports',
    title: 'Late-payment interest',
    description: 'Interest on late invoices',
    feature: 'interest',
    view: 'sales',
    asOf: true,
    build: interest,
  })
}
