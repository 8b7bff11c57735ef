/*
 * Turns a statement into a table of plain values and draws it as a paper with the sender, the
 * party and the choices made. `statementColumns` decides what is told of each document,
 * `statementTable` works out rows and sums, and the drawing functions format them last. They all
 * rely on one order: the date, the name, and then nothing but amounts.
 */
import type { Company } from '../../core/company'
import { plain, qfmt } from '../../core/money/money'
import { taxNoName } from '../../core/money/region'
import { byId } from '../../core/records/records'
import { partyList, typeName } from '../../core/trade/doctypes'
import { fdate, ftime } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { isColor, sum } from '../../core/values/values'
import { type Statement, type StatementRow, statementRows } from './statement'

export const statementTitle = ({ party }: Statement) => (party === 's' ? 'Supplier Statement' : 'Monthly Statement')

type Column = [label: string, value: (row: StatementRow) => string | number]

/** What a statement says of each document: its date, its number, and amounts. */
function statementColumns(company: Company, { party, type, pid, show }: Statement): Column[] {
  // Takes the last word of the type's name for the heading. With no type chosen, the name of `TI`
  // or, for suppliers, of `PB` is used, which gives “Invoice Number” for customers.
  const called = typeName(company, type || (party === 's' ? 'PB' : 'TI'))
    .split(' ')
    .at(-1)
  // Empty parts are filtered out before joining, so no separator is left hanging. Number TI-9,
  // order PO 7 and customer Noor give “TI-9 - PO 7 · Noor”; the party is left out where the
  // statement is of one party only.
  const name = ({ doc }: StatementRow) =>
    [[doc.number, show.po && doc.ref].filter(Boolean).join(' - '), !pid && doc.partyName].filter(Boolean).join(' · ')
  // Amounts may only be added from the third place on: the sums, the alignment and the cells that
  // span two columns count on the first two being text.
  return [
    ['Date', ({ doc }) => doc.date],
    [`${called} Number${show.po ? ' - Order No.' : ''}`, name],
    ...(show.bal
      ? ([
          ['Payment received', ({ paid }) => paid],
          ['Outstanding', ({ total, paid }) => total - paid],
        ] satisfies Column[])
      : []),
    ['Total', ({ total }) => total],
  ]
}

/** The table with its last line, which adds up the amounts. */
export function statementTable(company: Company, statement: Statement) {
  const columns = statementColumns(company, statement)
  const rows = statementRows(company, statement).map(row => columns.map(([, value]) => value(row)))
  // `at` starts at 0 for the third column, so `at + 2` is its place in the row. With `show.bal`
  // there are three sums, for received, outstanding and total; without it, only the total.
  const sums = columns.slice(2).map((_, at) => sum(rows, at + 2))
  return { heads: columns.map(([label]) => label), rows, sums }
}

function drawSender(company: Company): Html {
  const { name, name2 = '', address, phone, email, taxId, regNo, ebRegLabel } = company.settings
  const numbers = [
    taxId && `${taxNoName(company)}: ${taxId}`,
    regNo && `${ebRegLabel || 'Company Reg. No.'}: ${regNo}`,
  ].filter(Boolean)
  const contact = [phone && `Tel: ${phone}`, email && `Email: ${email}`]
  // The address gives a line for each of its own, and the tax and registration numbers share one.
  // Lines that turn out empty are dropped when they are drawn.
  const lines = [name2, ...address.split('\n'), ...contact, numbers.join('\u2003')]
  return html`
    <header>
      <h2 dir="auto">${name}</h2>
      ${lines.map(line => line.trim() && html`<p dir="auto">${line}</p>`)}
    </header>`
}

/** More rows than that take the screen long: it shows the first. */
const MOST = 200

const drawRows = (company: Company, rows: ReturnType<typeof statementTable>['rows']) =>
  rows.map(
    ([date, name, ...amounts]) => html`
      <tr>
        <td class="whole">${fdate(company, date)}</td><td dir="auto">${name}</td>
        ${amounts.map(amount => html`<td class="n">${plain(company, amount)}</td>`)}
      </tr>`,
  )

/**
 * Without `laid` it draws the first rows itself and adds a note if there are more. Rows that come
 * ready in `laid` are taken as they are, with no limit and no note. The sums cover all documents
 * either way: of 250, the screen shows 200 rows but the total of 250.
 */
function drawTable(company: Company, statement: Statement, laid?: readonly Html[]): Html {
  const { heads, rows, sums } = statementTable(company, statement)
  const drawn = laid ?? drawRows(company, rows.slice(0, MOST))
  const told = `Only the first ${MOST} of ${qfmt(company, rows.length)} documents are shown here. Print, PDF and Excel have all.`
  return html`
    <table>
      <thead><tr>${heads.map((head, at) => html`<th class="${at > 1 && 'n'}">${head}</th>`)}</tr></thead>
      <tbody>
        ${[...drawn]}
        ${!laid && rows.length > MOST && html`<tr><td colspan="${heads.length}">${told}</td></tr>`}
        ${!rows.length && html`<tr><td colspan="${heads.length}">No documents</td></tr>`}
      </tbody>
      <tfoot><tr><td colspan="2">Total (${company.settings.currency})</td>${sums.map(sum => html`<td class="n">${plain(company, sum)}</td>`)}</tr></tfoot>
    </table>`
}

/** A statement as the screen shows it, or with all rows that are printed. */
export function statementPaper(company: Company, statement: Statement, laid?: readonly Html[]): Html {
  const { party, type, pid, status, from, to } = statement
  // Where no party is found for `pid`, the paper says “All”.
  const whose = byId(company[partyList(party)], pid)
  const { ebColor } = company.settings
  // The class `paper` is set only where no ready rows were given. The colour goes into the style
  // only if `isColor` accepts it. A statement of one month names it once, as “2026-02”, and a
  // longer one as “2026-02 to 2026-03”.
  return html`
    <article class="statement ${!laid && 'paper'}" style="${isColor(ebColor) && `--main: ${ebColor}`}">
      ${drawSender(company)}
      <h1>${statementTitle(statement)}</h1>
      <p class="made">(Generated on ${ftime(company, Date.now(), true)})</p>
      <section>
        <h2>${party === 's' ? 'Supplier' : 'Customer'}</h2>
        <p dir="auto">${whose ? [whose.name, whose.address, whose.taxId].filter(Boolean).join('\n') : 'All'}</p>
      </section>
      <dl>
        <dt>For Month</dt><dd>${from === to ? from : `${from} to ${to}`}</dd>
        <dt>Currency</dt><dd>${company.settings.currency}</dd>
        <dt>Document Type</dt><dd dir="auto">${type ? typeName(company, type) : 'All'}</dd>
        <dt>Status</dt><dd dir="auto">${status || 'All'}</dd>
      </dl>
      ${drawTable(company, statement, laid)}
    </article>`
}
