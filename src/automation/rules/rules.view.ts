/*
 * Shows the rules, the outbox and the log, and decides when rules run. Opening a company, signing
 * in, a repeated job and a stored document go through runSoon, which keeps one timer and one
 * company for the whole module; the button runs them at once. Both ways end in runRules, which
 * fetches the mail connection and hands it to autoRun together with the function that saves before
 * e-mails leave. The outbox actions look their message up again by id, so rights and sending state
 * are checked at the click, not when the row was drawn.
 */
import { demand, Refusal, refusal } from '../../core/access/access'
import { userSignedIn } from '../../core/access/signin'
import type { Company } from '../../core/company'
import { JOBS, making } from '../../core/jobs'
import { knowing } from '../../core/kinds/collections'
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { put, remove } from '../../core/records/records'
import { CLOUD } from '../../core/serverlink'
import { T, typeName } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, onClick, ROW } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { recordDialog } from '../../core/ui/forms/records'
import { list } from '../../core/ui/list/list'
import { drawListTabs, toAddTo } from '../../core/ui/list/tabs'
import { openOutside } from '../../core/ui/output/outside'
import { untilDone } from '../../core/ui/page'
import { CO, companyOpened, F, ftime, money } from '../../core/ui/state'
import { type Html, html, typed } from '../../core/values/html'
import { num } from '../../core/values/values'
import { chatLink, mailLink } from '../../documents/output/messages'
import { docFollowed } from '../../documents/storing'
import { sync } from '../../online/sync/sync.view'
import { allSaved } from '../../shell/boot.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import { mailService } from '../campaigns/service.view'
import { AU_WHEN, triggerOf } from './cases'
import { AU_DO, type AutomationRule, newRule, storeRule } from './rules'
import { type AutomationLogEntry, autoRun, isLeaving, type OutboxItem, toSend } from './run'

const EDIT = { edit: 'auto' }

/** No other computer sends the same e-mails once the company server has heard of them. */
async function savedEverywhere() {
  // What is stored here comes first, then the exchange with the server. If either fails, sendMails
  // gives nothing of the batch to the service and marks it as waiting again.
  await allSaved()
  if (CLOUD()?.on && !(await sync())) throw new Refusal('The company server has to hear of e-mails first')
}

/** Runs the rules of a company, and answers how many cases they handled. */
const runRules = (company: Company): Promise<number> =>
  untilDone(
    'runRules',
    mailService()
      .catch(error => {
        // Without its key, e-mails wait in the outbox.
        console.warn(error)
        // An empty connection has no `kind`, so autoRun still handles the cases but skips
        // sendMails.
        return {}
      })
      .then(mail => autoRun(company, { mail, saved: savedEverywhere })),
  )

/**
 * One timer for all occasions: a later call of runSoon replaces the run that was planned before,
 * even if that one was due sooner.
 */
let timer: ReturnType<typeof setTimeout> | undefined
/** The company whose rules run next. */
let next: Company | undefined

/** The program goes on meanwhile: a run may wait for many e-mails. */
const runNext = making('sales', () => void (next && runRules(next).catch(console.error)))

/**
 * Plans one run and drops the one before. `next` is read when the timer fires, so it has to be set
 * together with the timer. A company without rules gets no timer, but the old one is cleared all
 * the same, so a company that was left behind isn't run by it.
 */
function runSoon(company: Company, wait: number) {
  clearTimeout(timer)
  next = company
  if (company.autoRules.length) timer = setTimeout(runNext, wait)
}

/**
 * Waits for the whole run, e-mails included, before it tells the count. autoRun also answers 0
 * while another run is still going.
 */
const autoRunNow = action('autoRunNow', EDIT, async () => {
  const count = await runRules(CO())
  toast(count ? `${count} action(s) done` : 'Nothing new to do', 'ok')
})

/**
 * Only these two kinds put a message in the outbox, so only they need the message field.
 */
const about = (draft: AutomationRule) => draft.do === 'wa' || draft.do === 'email'

const dialog = recordDialog('autoRules', {
  key: 'au',
  wide: true,
  blank: newRule,
  start: 'name',
  fields: [
    { key: 'name', label: 'Name', hint: 'Remind customers 7 days after due date', width: 'full' },
    { key: 'when', label: 'When', options: () => Object.entries(AU_WHEN).map(([key, { label }]) => [key, label]) },
    { key: 'n', label: 'Days / amount', kind: 'number', when: ({ when }) => when !== 'lowstock' },
    {
      key: 'type',
      label: 'Document (for “over an amount”)',
      // The empty key comes first and stands for documents of all types, as in a new rule.
      options: () => [['', 'Any'], ...Object.keys(T).map(type => [type, typeName(CO(), type)] as const)],
      when: ({ when }) => when === 'bigdoc',
    },
    {
      key: 'do',
      label: 'Then',
      // To-dos are offered only while that feature is on. A rule that already makes them keeps its
      // choice in the list, so that editing something else in it doesn't change what it does.
      options: ({ do: chosen }) =>
        Object.entries(AU_DO).filter(([key]) => key !== 'task' || F('tasks') || chosen === key),
    },
    { key: 'every', label: 'Repeat every … days (0 = once)', kind: 'number' },
    {
      key: 'subj',
      label: 'Email subject',
      hint: 'Payment reminder',
      width: 'full',
      // Left empty, auDo puts in “Reminder from” with the company's name if the service sends the
      // e-mail, and “Reminder” if a person does.
      when: draft => draft.do === 'email',
    },
    { key: 'msg', label: 'Message ({what}, {name}, {my_company})', kind: 'area', width: 'full', when: about },
  ],
  draw: form => html`
    ${form.draw()}
    <p class="muted">Rules run when Quarlo opens, every 10 minutes while it is open and after a document is saved. Each case is handled once (or again after the repeat days). WhatsApp messages wait in the outbox – one click sends each. Documents with a password are left out.</p>`,
  save: 'Save rule',
  told: () => 'Rule saved',
  question: () => 'Delete this rule?',
  store: storeRule,
})

/**
 * Puts back a copy in which only `on` differs. Switching a rule off also holds its waiting e-mails
 * back, since sendMails takes those of rules that are on. Saving the rule in the dialog switches
 * it on again.
 */
const autoToggle = action('autoToggle', EDIT, (id: string, on: boolean) =>
  put(CO(), 'autoRules', { ...stored(CO(), 'autoRules', id), on }),
)

const rules = list<AutomationRule>({
  key: 'autoRules',
  title: 'Rules',
  of: 'autoRules',
  rows: () => CO().autoRules,
  columns: [
    {
      key: 'on',
      label: 'On',
      value: ({ on }) => on,
      kind: 'code',
      control: true,
      // Whoever may not edit rules still sees the state, but can't change it.
      draw: (_, { id, name, on }) => html`
        <input type="checkbox" id="rule-${id}-on" aria-label="Rule on: ${name}" ${on && 'checked'}
          ${refusal(EDIT) && 'disabled'} ${onChange(autoToggle, id, CHECKED)}>`,
    },
    { key: 'name', label: 'Rule', value: ({ name }) => name },
    {
      key: 'when',
      label: 'When',
      // The number takes the place of the “…” in the label. For “bigdoc” the amount follows as
      // money, then the document type if one is chosen; the filter drops what is empty, so no
      // separator is left over.
      value: rule =>
        [
          triggerOf(rule)?.label.replace('…', String(num(rule.n))),
          ...(rule.when === 'bigdoc' ? [money(rule.n), rule.type && typeName(CO(), rule.type)] : []),
        ]
          .filter(Boolean)
          .join(' · '),
      words: true,
    },
    {
      key: 'then',
      label: 'Then',
      // With `do` “task” and `every` 14 this gives “Add a to-do · every 14 days”; with 0 the
      // second part falls away.
      value: ({ do: what, every }) =>
        [AU_DO[what], num(every) > 0 && `every ${num(every)} days`].filter(Boolean).join(' · '),
      words: true,
    },
  ],
  buttons: ['edit', 'del'],
  add: () => ({ label: '+ Rule', on: onClick(dialog.open) }),
  empty:
    'No rules yet. Examples: remind customers 7 days after the due date by WhatsApp; make a purchase order when stock is low; to-do 30 days before a visa expires; tell the manager about every purchase order over 50,000.',
})

/**
 * The right depends on the record: the trigger that led to it names whose data it shows, so two
 * messages in one outbox can differ.
 */
const mayRead = (record: OutboxItem) => !refusal(knowing('outbox', record))

/** A message that nobody else is sending. */
function waiting(id: string): OutboxItem {
  // Finds the message, then checks the right to see it, and only then whether it is leaving.
  // Someone without the right gets that refusal and doesn't learn that it is being sent.
  const item = stored(CO(), 'outbox', id)
  demand(knowing('outbox', item))
  if (isLeaving(item)) throw new Refusal('This message is being sent')
  return item
}

const obSend = action('obSend', { right: 'export', ...EDIT }, async (id: string) => {
  // Held before the wait, so the message is removed from the company it came from even if another
  // one is opened meanwhile.
  const company = CO()
  const { kind, to, subj = '', text } = waiting(id)
  // The message is removed only after this has succeeded. If opening fails, it stays in the outbox
  // and can be sent again.
  await openOutside(kind === 'wa' ? chatLink(company, to, text) : mailLink({ to, subj, body: text }))
  remove(company, 'outbox', id)
})

/**
 * The note that the case was handled stays, so a skipped message doesn't return with the next run,
 * only after the repeat days if the rule has them.
 */
const obDrop = action('obDrop', EDIT, (id: string) => remove(CO(), 'outbox', waiting(id).id))

/**
 * The list and the number in the menu both use this, so they agree: settled messages and those the
 * user may not see are left out of both.
 */
const mine = () => toSend(CO()).filter(mayRead)

const outbox = list<OutboxItem>({
  key: 'outbox',
  title: 'Outbox',
  view: 'auto',
  // Newest first. `filter` in `mine` has made a new array, so reversing it doesn't touch the
  // derived list that others share.
  rows: () => mine().reverse(),
  columns: [
    { key: 'name', label: () => shortFor('To', 'To whom'), value: ({ name }) => name },
    { key: 'to', label: 'Number or address', value: ({ to }) => to, behind: 'name' },
    {
      key: 'kind',
      label: 'By',
      kind: 'code',
      value: ({ kind }) => (kind === 'wa' ? 'WhatsApp' : 'Email'),
      words: true,
    },
    { key: 'text', label: 'Message', value: ({ text }) => text.slice(0, 220), room: 3 },
  ],
  badges: [
    item => isLeaving(item) && html`<span class="pill">Being sent</span>`,
    item => !isLeaving(item) && item.tried !== undefined && html`<span class="pill">May have been sent</span>`,
  ],
  actions: [
    { key: 'send', label: 'Send', icon: 'send', on: onClick(obSend, ROW), when: item => !isLeaving(item) },
    { key: 'drop', label: 'Skip', icon: 'x', on: onClick(obDrop, ROW), when: item => !isLeaving(item) },
  ],
  buttons: ['send', 'drop'],
  empty: 'Nothing waiting.',
})

/** What a rule found, in our words. Of a document it also names the party, behind the number. */
function drawCase(what: string): Html {
  // “A · B · C · D” gives A as the document, B as the party and “C · D” as the rest. A text
  // without the separator has no party and is shown whole.
  const [doc, party, ...others] = what.split(' · ')
  return party ? html`${doc} · ${typed(party)} · ${others.join(' · ')}` : html`${what}`
}

const log = list<AutomationLogEntry>({
  key: 'autoLog',
  title: 'What the rules did',
  view: 'auto',
  rows: () =>
    CO()
      .autoLog.filter(entry => !refusal(knowing('autoLog', entry)))
      .reverse(),
  columns: [
    { key: 'at', label: 'When', kind: 'code', value: ({ at }) => at, text: ({ at }) => ftime(at) },
    { key: 'rule', label: 'Rule', value: ({ rule }) => rule },
    { key: 'what', label: 'Case', value: ({ what }) => what, draw: (_, { what }) => drawCase(what), room: 2 },
    {
      key: 'res',
      label: 'Result',
      value: ({ res }) => res,
      words: true,
      // handleAll and sendMail both begin a failure with “failed: ”. The stored result is tested,
      // not the text that is shown.
      draw: (text, { res }) => html`<span class="${res.startsWith('failed') && 'bad'}">${text}</span>`,
    },
  ],
  empty: 'Nothing yet',
})

/**
 * The menu entry, the add button and the drawn tabs share this list, so a tab added here appears
 * in all of them.
 */
const TABS = [
  { key: 'rules', title: 'Rules', list: rules },
  { key: 'outbox', title: 'Outbox', list: outbox },
  { key: 'log', title: 'What the rules did', list: log },
]

/** In seconds. */
const OFTEN = 600
/** In ms: until a window that has just opened is ready, and what follows from a save is done. */
const [READY, SAVED] = [8000, 50]

export function install() {
  // Only sets the timer and returns nothing, so the job list doesn't wait for a run. The company
  // is looked up at each call, as another may be open by then.
  const start = () => runSoon(CO(), READY)
  JOBS.push({ key: 'rules', every: OFTEN, run: start })
  companyOpened.push(start)
  userSignedIn.push(start)
  // A purchase order that a rule made starts no new run, or rules could set each other off. The
  // company is the one that the document belongs to, which need not be the one on screen.
  docFollowed.push((company, doc) => !doc.autoRule && runSoon(company, SAVED))
  NAV.push({
    k: 'autor',
    n: 'Automation rules',
    ic: '⚡',
    c: '#a16207',
    perm: 'auto',
    sub: 'When something happens, do something – reminders, follow-ups, re-orders',
    counted: 'messages to send',
    count: () => mine().length,
    lists: () => TABS,
  })
  VIEWS.autor = () => ({
    acts: [toAddTo('autor', TABS), { label: 'Run rules now', on: onClick(autoRunNow) }],
    fill: true,
    html: drawListTabs('autor', TABS),
  })
}
