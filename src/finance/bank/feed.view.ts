/*
 * Draws the dialog that imports a bank statement and passes the user's choices to the feed. A
 * chosen file is parsed, compared with the books and kept in S._bf, from which the table, the
 * footer and the apply step all work. Changing the account compares the same parsed statement
 * again, without another file. Lines that couldn't be added stay in S._bf, so the dialog remains
 * open until they are settled or it is closed.
 */
import { Refusal, refusal } from '../../core/access/access'
import { usualBank } from '../../core/money/accounts'
import { plain, qfmt } from '../../core/money/money'
import { action, FILES, onClick, onFiles } from '../../core/ui/actions'
import { cancelButton, finish, mainButton, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { lines } from '../../core/ui/forms/lines'
import { typedNames } from '../../core/ui/forms/options'
import { perform } from '../../core/ui/page'
import { CO, counted, fdate, S, SET } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { bandActs } from '../../shell/window.view'
import { accountOptions } from '../payments/payment.view'
import { applyFeed, type FeedLine, type FeedResult, IN_EXPENSES, readFeed } from './feed'
import { readStatement, STATEMENT_FILES } from './reading'
import type { Statement } from './statement'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The statement that is being brought in. */
    _bf?: { acc: string; statement: Statement; lines: FeedLine[] }
  }
}

/**
 * Every action here carries this demand, so the steps inside the dialog ask for the same rights as
 * opening it.
 */
const IMPORTING = { right: 'import', edit: 'books' } as const

/** Shows what the books have of a statement. What they lack comes first: there is something to decide. */
async function show(acc: string, statement: Statement) {
  // Reading takes a while and the user may switch companies meanwhile. The company is noted now
  // and compared afterwards, so that a late result is dropped rather than shown in the wrong
  // books.
  const company = CO()
  const lines = await readFeed(company, acc, statement.lines)
  if (company === CO())
    S._bf = { acc, statement, lines: [...lines].sort((a, b) => Number(!b.match) - Number(!a.match)) }
}

const bankFeedRead = action('bankFeedRead', IMPORTING, async ([file]: File[]) => {
  if (!file) return
  // `choice` is declared further down, which works because it is first read when the action runs.
  const { acc } = choice.draft()
  await show(acc, await readStatement(file))
})

const bankFeedAccount = action('bankFeedAccount', IMPORTING, async () => {
  // The lines are built anew for the other account, so what the user had changed in them is lost.
  // Before a file is read there is nothing to compare.
  if (S._bf) await show(choice.draft().acc, S._bf.statement)
})

const choice = form<{ acc: string; file: string }>('bf', [
  {
    key: 'acc',
    label: 'Bank / cash account',
    options: accountOptions,
    changed: () => void perform(bankFeedAccount),
  },
  {
    key: 'file',
    label: 'Statement file',
    // Drawn by hand because the file goes straight to bankFeedRead; the form's own `file` value
    // stays empty.
    draw: () => html`
      <div class="field">
        <span>Statement file</span>
        <div class="row">
          <label class="btn">Choose file
            <input type="file" class="said" id="bf-file" accept="${STATEMENT_FILES}" ${onFiles(bankFeedRead, FILES)}>
          </label>
        </div>
      </div>`,
  },
])

const WAYS = { exp: 'Expense', inc: 'Other income', skip: 'Skip' }

/**
 * Money that came in offers income or skip, money that went out expense or skip. Without the right
 * to expenses, only skip is left for the latter.
 */
function waysFor({ amount }: FeedLine) {
  const way = amount < 0 ? 'exp' : 'inc'
  const isOpen = way === 'inc' || !refusal(IN_EXPENSES)
  return [...(isOpen ? [[way, WAYS[way]] as const] : []), ['skip', WAYS.skip] as const]
}

const isNew = ({ match }: FeedLine) => !match

/** What there is to know of a line. */
function noteOn({ open, why, match, amount }: FeedLine): string | false | undefined {
  // A match without a source is an entry that isn't in the books yet.
  if (match) return !match.src && 'Waits for approval'
  // The reason of a failed attempt goes before the hint about an open amount, since it is what the
  // user has to act on.
  if (why) return why
  return open ? `Open with this amount: ${open}` : amount < 0 && refusal(IN_EXPENSES)
}

function drawText(line: FeedLine): Html {
  const note = noteOn(line)
  return html`
    <bdi title="${typed(line.desc)}">${typed(line.desc)}</bdi>
    ${note && html`<div class="under whole"><span class="${line.why && 'bad'}">${note}</span></div>`}`
}

const table = lines<FeedLine>({
  key: 'bfl',
  // Read from the state at each drawing, so the table follows when the statement is compared again
  // or only the failed lines remain.
  lines: () => S._bf?.lines ?? [],
  fields: [
    { key: 'date', label: 'Date', letters: 13, draw: ({ date }) => html`<bdi>${fdate(date)}</bdi>` },
    { key: 'desc', label: 'Description', room: 3, draw: drawText },
    {
      key: 'amount',
      label: 'Amount',
      kind: 'money',
      letters: 12,
      draw: ({ amount }) => html`<bdi class="${amount < 0 && 'bad'}">${plain(CO(), amount)}</bdi>`,
    },
    {
      key: 'act',
      label: 'What to do',
      letters: 16,
      options: waysFor,
      when: isNew,
      // A matched line has nothing to choose, so it shows the number of its entry, or the type
      // where there is no number.
      instead: ({ match }) => html`<bdi><span class="pill st-paid">✓ ${match?.ref || match?.type}</span></bdi>`,
    },
    {
      key: 'cat',
      label: 'Category',
      room: 1.5,
      options: () => typedNames(SET().expCats),
      // Only a new expense has a category; new income shows its fixed ledger instead, and other
      // lines stay blank.
      when: ({ match, act }) => !match && act === 'exp',
      instead: ({ match, act }) => !match && act === 'inc' && html`<bdi>Other income</bdi>`,
    },
    {
      key: 'word',
      label: 'Remember rule (word)',
      letters: 20,
      hint: 'e.g. Telecom',
      // A rule is remembered only for a line that is added, so there is no field for the word
      // elsewhere.
      when: ({ match, act }) => !match && act !== 'skip',
      instead: () => false,
    },
  ],
})

/** As many as somebody reads. */
const MOST_NAMED = 20

function drawUnread({ unread }: Statement): Html | false {
  // With 23 unread rows, 20 are shown and the last paragraph tells of 3 more; with 20 or fewer it
  // is left out.
  const more = unread.length - MOST_NAMED
  return (
    unread.length > 0 &&
    html`
      <div class="note warn">
        <p>${counted(unread.length, 'row')} can’t be read:</p>
        ${unread.slice(0, MOST_NAMED).map(text => html`<p dir="auto">${text}</p>`)}
        ${more > 0 && html`<p>and ${qfmt(CO(), more)} more</p>`}
      </div>`
  )
}

function drawTable(): Html | false {
  if (!S._bf) return false
  const { lines, statement } = S._bf
  const fresh = lines.filter(isNew).length
  return html`
    <p>
      ${counted(lines.length, 'line')} · <b>${qfmt(CO(), lines.length - fresh)}</b> already in your books ·
      <b>${qfmt(CO(), fresh)}</b> new
    </p>
    ${drawUnread(statement)}
    ${lines.length > 0 && table.draw()}`
}

const drawFeed = () => html`
  <div class="stack">
    <p>
      Upload the CSV / Excel statement from your bank. Lines that match entries already in Quarlo are ticked as cleared;
      the rest you can turn into expenses or income in one go. Rules remember your choices. Files: CSV / Excel,
      <b>MT940</b> (.sta), <b>camt.053</b> (XML) and <b>OFX / QFX</b>. Lines are matched by amount and date, and first by
      the invoice number or name in the bank text.
    </p>
    ${choice.draw()}
    ${drawTable()}
  </div>`

function told({ matched, exp, inc, held, refused, locked }: FeedResult): string {
  // The first three counts are shown even when they are zero. The others appear only if there is
  // something to tell.
  const count = (n: number) => qfmt(CO(), n)
  return [
    `${count(matched)} matched · ${count(exp)} expenses · ${count(inc)} income added`,
    held && `${count(held)} sent for approval`,
    refused && `${count(refused)} refused`,
    locked && `${count(locked)} on locked days`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** What couldn't be added stays in the dialog, with its reason. */
async function apply() {
  if (!S._bf) return
  const { acc, lines, statement } = S._bf
  const result = await applyFeed(CO(), acc, lines)
  // Only the failed lines are kept, so applying again can't add the others twice. The unread rows
  // were already shown and are dropped.
  S._bf = result.left.length ? { acc, lines: result.left, statement: { ...statement, unread: [] } } : undefined
  // Thrown although part of the import succeeded: a refusal keeps the dialog open, with the counts
  // as its message.
  if (S._bf) throw new Refusal(told(result))
  toast(told(result), 'ok')
}

const bankFeedApply = action('bankFeedApply', IMPORTING, () => finish(apply()))

const bankFeedModal = action('bankFeedModal', IMPORTING, () => {
  // Clears what an earlier import left behind, so the dialog opens without its lines.
  S._bf = undefined
  choice.start({ acc: usualBank(CO())?.id ?? '', file: '' })
  openModal('Import bank statement', drawFeed, {
    wide: true,
    // Apply is offered even if every line is matched, because those entries may still have to be
    // ticked as cleared.
    footer: () => (S._bf?.lines.length ? mainButton('Apply', onClick(bankFeedApply))() : cancelButton()),
  })
})

export function install() {
  bandActs.push({ view: 'acc', act: () => ({ label: 'Import bank statement', on: onClick(bankFeedModal) }) })
}
