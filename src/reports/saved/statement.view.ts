/*
 * Asks for the choices of a monthly statement, shows it on a screen and takes it to print, PDF or
 * Excel. The dialog's answers become a SavedStatement that is either stored or only held in
 * S.ebStmtR; the screen and its buttons work from that field, so a preview without an id behaves
 * like a saved one. Only choices are kept, and the figures come from the company's present
 * documents. Print and PDF share laidOut, while Excel builds its sheet straight from
 * statementTable.
 */
import { demand, Refusal } from '../../core/access/access'
import type { Right } from '../../core/access/roles'
import { audit } from '../../core/audit'
import type { Company } from '../../core/company'
import { amountCell, xlsxBlob } from '../../core/output/sheets'
import { kept } from '../../core/records/kept'
import { byId } from '../../core/records/records'
import { type Side, typeName } from '../../core/trade/doctypes'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal, toast } from '../../core/ui/dialogs'
import { type Field, form } from '../../core/ui/forms/form'
import { typedNames } from '../../core/ui/forms/options'
import type { Column } from '../../core/ui/list/columns'
import { paperRows } from '../../core/ui/list/files'
import { paperLooks } from '../../core/ui/output/paper'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { preview } from '../../core/ui/output/preview'
import { printHTML } from '../../core/ui/output/print'
import { saveFile } from '../../core/ui/output/save'
import { CO, fdate, S, SET } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { go, type ScreenView, VIEW_PARENT, VIEWS } from '../../shell/menu/menu.view'
import { drawScreen } from '../../shell/window.view'
import { reportAccess } from '../reports'
import { statementPaper, statementTable, statementTitle } from './paper'
import { reportOf, type SavedStatement, saveStatement } from './savedreports'
import { typesFor } from './statement'
import looks from './statement.css?raw'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The monthly statement that is shown. One that was only previewed has no id. */
    ebStmtR?: SavedStatement
  }
}

/** What the dialog asks for: each tick is a field of its own. */
type Choices = SavedStatement & SavedStatement['show']

const isFor = (side: Side) => (choices: Choices) => choices.party === side

/**
 * pid stands here twice, once for customers and once for suppliers; isFor shows the one that fits
 * the side, and both fill the same key.
 */
const fields: Field<Choices>[] = [
  { key: 'name', label: 'Report Name', hint: 'e.g. Al Noor – 2026', width: 'full' },
  {
    key: 'type',
    label: 'Document Type',
    options: ({ party }) => [['', 'All'], ...typesFor(party).map(type => [type, typeName(CO(), type)] as const)],
  },
  { key: 'pid', label: 'Customer', of: ['customers'], hint: '-- Full List --', width: 'wide', when: isFor('c') },
  { key: 'pid', label: 'Supplier', of: ['suppliers'], hint: '-- Full List --', width: 'wide', when: isFor('s') },
  {
    key: 'status',
    label: 'Status (your own)',
    options: () => [['', '-- All Status --'], ...typedNames(SET().privStatuses)],
  },
  { key: 'from', label: 'From month', kind: 'month' },
  { key: 'to', label: 'To month', kind: 'month' },
  { key: 'po', label: 'Order no.', kind: 'checkbox', width: 'full' },
  { key: 'bal', label: 'Payment received & outstanding', kind: 'checkbox', width: 'full' },
]

const dialog = form<Choices>('stmt', fields)

const accessTo = (party: Side = 'c') => reportAccess(reportOf({ kind: 'ebstmt', party }))

function newStatement(party: Side): SavedStatement {
  // From 2026-07-02 this takes 2026-07, so a new statement covers the running month alone.
  const month = today().slice(0, 7)
  const show = { po: true, bal: false }
  return { id: '', kind: 'ebstmt', name: '', at: '', party, type: '', pid: '', from: month, to: month, show }
}

function ask(statement: SavedStatement) {
  // The two ticks are laid beside the other choices, since the fields are called po and bal;
  // ebStmtGo gathers them into show again.
  dialog.start({ ...statement, ...statement.show })
  openModal(statement.party === 's' ? 'Monthly Statement for Supplier' : 'Monthly Statement', () => dialog.draw(), {
    footer: () => html`
      ${cancelButton()}
      <button class="btn" ${onClick(ebStmtGo, false)}>Preview</button>
      <button class="btn pri" title="Ctrl+S" ${onClick(ebStmtGo, true)}>Save report</button>`,
  })
}

/** Asks what a saved statement is to say, or a new one of a side. */
export const ebStmt = action('ebStmt', asking, (id = '', party: Side = 'c') =>
  ask(savedStatement(id) ?? newStatement(party)),
)

/**
 * A report with this id does not count: it has no kind, and ebStmt then begins a new statement.
 */
function savedStatement(id: string): SavedStatement | undefined {
  const saved = byId(CO().savedReps, id)
  return saved?.kind ? saved : undefined
}

/**
 * The side of a saved statement goes before the one passed along, because it is the saved one that
 * ebStmt opens. This must stay a function declaration, as ebStmt takes it while the module loads,
 * before this line is reached.
 */
function asking(id = '', party?: Side) {
  return accessTo(savedStatement(id)?.party ?? party)
}

export function showStatement(statement: SavedStatement) {
  demand(accessTo(statement.party))
  audit(CO(), 'Report shown', statement.name || 'Monthly Statement')
  // Set before go, since the view falls back on the reports screen when it finds no statement.
  S.ebStmtR = statement
  go('ebstmtv')
}

const ebStmtGo = action(
  'ebStmtGo',
  () => accessTo(dialog.draft()?.party),
  (isSaved: boolean) => {
    // The copy parts the statement from the dialog's draft, so that a change to one does not reach
    // the other.
    const { po, bal, ...chosen } = structuredClone(dialog.read())
    const month = today().slice(0, 7)
    // A month left empty becomes the current one. The show that ask put into the draft is replaced
    // by the ticks as they are now.
    const given = { ...chosen, from: chosen.from || month, to: chosen.to || month, show: { po, bal } }
    // saveStatement refuses an empty name. That happens before the dialog is closed, so the
    // entries are still there to correct.
    const statement = isSaved ? saveStatement(CO(), given) : given
    closeModal(true)
    showStatement(statement)
    if (isSaved) toast('Saved in the Report List', 'ok')
  },
)

const papers = kept<Html>()

/** The same paper until it would say something else: it tells when it was made. */
function paperOf(company: Company, statement: SavedStatement) {
  const { docs, payments, customers, suppliers, settings } = company
  // Whatever the paper draws on has to stand in this list, or a change to it would leave the old
  // paper in place.
  const from = [statement, docs, payments, customers, suppliers, settings, today()]
  return papers(from, () => statementPaper(company, statement))
}

/** All of it, for paper and files; nothing when the user would rather have a shorter one. */
async function laidOut(statement: SavedStatement) {
  const { heads, rows } = statementTable(CO(), statement)
  const columns = heads.map((label, at): Column<(typeof rows)[number]> => {
    // Place 0 is the date and place 1 the name; from place 2 on the lookup gives undefined and the
    // column holds money.
    const kind = (['date', 'name'] as const)[at] ?? 'money'
    return { key: label, label, kind, value: cells => cells[at] }
  })
  const laid = await paperRows({ columns, rows })
  return laid && { paper: statementPaper(CO(), statement, laid.drawn), rows: laid.rows }
}

function shown(): SavedStatement {
  if (!S.ebStmtR) throw new Refusal('This statement is no longer open')
  return S.ebStmtR
}

/**
 * Each run of characters other than unaccented letters, digits, _ and - becomes one hyphen: “Al
 * Noor – 2026” as a PDF on 2026-07-02 gives Al-Noor-2026_2026-07-02.pdf.
 */
const fileName = ({ name }: SavedStatement, kind: string) =>
  `${(name || 'Monthly-Statement').replace(/[^\w-]+/g, '-')}_${today()}.${kind}`

export async function printStatement(statement: SavedStatement) {
  // Only the side's access is asked here; the right to print is asked by the actions that call
  // this.
  demand(accessTo(statement.party))
  const made = await laidOut(statement)
  if (!made) return
  audit(CO(), 'Report printed', statement.name)
  await printHTML(made.paper, statement.name || 'Monthly Statement', { paper: 'A4' }, made.rows)
}

/**
 * It answers a function, so that the open statement is looked up at each use and not once at load.
 */
const taking = (right: Right) => () => ({ right, ...accessTo(S.ebStmtR?.party) })

const ebStmtPrint = action('ebStmtPrint', taking('print'), () => printStatement(shown()))

const ebStmtPDF = action('ebStmtPDF', taking('print'), async () => {
  const statement = shown()
  const made = await laidOut(statement)
  if (!made) return
  audit(CO(), 'Report PDF', statement.name)
  await htmlToPDF(made.paper, fileName(statement, 'pdf'), { paper: 'A4', rows: made.rows })
})

const ebStmtXLS = action('ebStmtXLS', taking('export'), async () => {
  const [company, statement] = [CO(), shown()]
  const { heads, rows, sums } = statementTable(company, statement)
  const rounded = (cells: readonly (string | number)[]) =>
    cells.map(cell => (typeof cell === 'number' ? amountCell(company, cell) : cell))
  // Midnight in UTC makes a real date whose day does not hang on the computer's time zone.
  const dated = rows.map(([date, ...cells]) => [new Date(`${date}T00:00Z`), ...rounded(cells)])
  // The sums begin in the third column, so the label and an empty cell fill the first two.
  const total = [`Total (${company.settings.currency})`, '', ...rounded(sums)]
  audit(company, 'Report Excel', statement.name)
  // Rows are counted from 0: with 3 documents the heads are 0, the documents 1 to 3 and the bold
  // total 4.
  await saveFile(
    fileName(statement, 'xlsx'),
    await xlsxBlob([['Statement', [heads, ...dated, total], { bold: [rows.length + 1] }]]),
  )
})

/** What was only previewed keeps its choices. */
const ebStmtEdit = action(
  'ebStmtEdit',
  () => accessTo(S.ebStmtR?.party),
  () => ask(shown()),
)

function drawStatement(statement: SavedStatement): ScreenView {
  return {
    title: statement.name || statementTitle(statement),
    sub: `Generated ${fdate(today())} – shows today’s data`,
    acts: [
      { label: 'Print', look: 'pri', on: onClick(ebStmtPrint), keys: 'Ctrl+P' },
      { label: 'PDF', on: onClick(ebStmtPDF) },
      { label: 'Excel', on: onClick(ebStmtXLS) },
      { label: 'Edit', on: onClick(ebStmtEdit) },
      { label: 'Report List', on: onClick(go, 'ebrep') },
    ],
    html: preview('statement', [paperOf(CO(), statement)], { paper: 'A4' }),
  }
}

export function install() {
  paperLooks.push(looks)
  VIEW_PARENT.ebstmtv = 'rep'
  // Of another company, none is open.
  VIEWS.ebstmtv = () => (S.ebStmtR ? drawStatement(S.ebStmtR) : drawScreen('rep'))
}
