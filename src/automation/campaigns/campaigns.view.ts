/*
 * Draws the screen for writing campaigns to customers in four tabs and starts the sending. One
 * standing form holds the filter for the audience and the message; the customer count, the CSV
 * export and the sending take the audience from it through `mktAudience`. With an email service
 * the campaign is stored first and `sendCampaign` then works by its id, which also lets a
 * half-sent one go on from the list; without one, the user's own email program is opened.
 * `install` has to run for the menu entry and the view to exist.
 */
import { refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { stored } from '../../core/kinds/references'
import { shortFor } from '../../core/language/language'
import { put } from '../../core/records/records'
import { action, onClick, ROW } from '../../core/ui/actions'
import { askConfirm, askText, toast } from '../../core/ui/dialogs'
import { textsIn, typedNames } from '../../core/ui/forms/options'
import { standingForm } from '../../core/ui/forms/standing'
import { list } from '../../core/ui/list/list'
import { drawListTabs, showList, toAddTo } from '../../core/ui/list/tabs'
import { openOutside } from '../../core/ui/output/outside'
import { saveFile } from '../../core/ui/output/save'
import { CO, counted, ftime, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { type Html, html } from '../../core/values/html'
import { csvOf } from '../../privacy/processing'
import { allSaved } from '../../shell/boot.view'
import { NAV, VIEWS } from '../../shell/menu/menu.view'
import {
  type Audience,
  type Campaign,
  EVERYBODY,
  isLeaving,
  mailLinks,
  mktAudience,
  newCampaign,
  sendCampaign,
  mktUnsub as unsubscribe,
} from './campaigns'
import { SERVICE_NAMES } from './mail'
import { drawService, mailService } from './service.view'

const EDIT = { edit: 'sales' }
/** Whoever writes to customers gets their addresses. */
const SEND = { right: 'export', view: 'cust', ...EDIT } as const

interface Entry extends Audience {
  subject: string
  text: string
}

/**
 * `EVERYBODY` supplies the starting filter. `{name}` and `{my_company}` are tokens that `mktFill`
 * knows; one it doesn't know stays in the text as typed.
 */
const START: Entry = { ...EVERYBODY, subject: '', text: 'Dear {name},\n\n\n\nBest regards,\n{my_company}' }

const DAYS = { kind: 'number', hint: 'any', part: 'who' } as const

/**
 * `part` decides which `entry.draw` call in `drawEntry` shows a field, so a field with neither
 * `who` nor `what` would appear in neither place.
 */
const entry = standingForm<Entry>(
  'mkt',
  [
    {
      key: 'group',
      label: 'Customer group',
      options: () => [['', 'All groups'], ...typedNames(textsIn(CO().customers, 'group'))],
      part: 'who',
    },
    {
      key: 'region',
      label: 'Region',
      options: () => [['', 'All regions'], ...typedNames(textsIn(CO().customers, 'region'))],
      part: 'who',
    },
    { key: 'bought', label: 'Bought in the last … days', ...DAYS },
    { key: 'idle', label: 'Not bought for … days', ...DAYS },
    { key: 'q', label: 'Name or notes contain', part: 'who' },
    {
      key: 'subject',
      label: 'Subject',
      hint: 'New stock arrived – 10% this week',
      width: 'full',
      part: 'what',
    },
    {
      key: 'text',
      label: 'Text ({name} = contact name, {company} = customer, {my_company})',
      kind: 'area',
      width: 'full',
      part: 'what',
    },
  ],
  () => START,
)

const mktSend = action('mktSend', SEND, async () => {
  const company = CO()
  const { subject, text, ...filter } = entry.read()
  const mail = await mailService()
  // Audience and campaign are fixed before the question, so the number the user agrees to is the
  // number in the record. Nothing is stored yet: declining leaves the draft as it was.
  const audience = mktAudience(company, filter)
  const via = mail.kind || 'mail app'
  const campaign = newCampaign(subject, text, audience, via)
  // `mailService` gives an empty object also when a service was chosen but has no key, and that
  // ends up here too.
  if (!mail.kind) {
    const question = `No email service is connected. Open your email program with ${campaign.n} customers in BCC (in groups of 40)?`
    if (!(await askConfirm(question, 'Open email'))) return
    for (const link of mailLinks(company, campaign.subject, text, audience)) await openOutside(link)
    // Recorded only after the last link was opened. What the email program does with them isn't
    // reported back, so everyone counts as sent and `left` is empty, which keeps “Send the rest”
    // away.
    put(company, 'campaigns', { ...campaign, sent: campaign.n, left: [] })
    entry.renew()
    return
  }
  const service = SERVICE_NAMES[mail.kind]
  if (!(await askConfirm(`Send “${campaign.subject}” to ${campaign.n} customer(s) through ${service}?`, 'Send'))) return
  // Stored before anything is sent, since `goOn` passes on just the id. The form is renewed only
  // now, so a declined question costs no text.
  put(company, 'campaigns', campaign)
  entry.renew()
  showList('mkt', 'sent')
  await goOn(company, campaign.id)
})

/** Sends a campaign to all who are left. */
async function goOn(company: Company, id: string) {
  // The service is asked for again here, so the rest of an older campaign goes through the one
  // connected now, which may differ from the one it began with.
  const campaign = await sendCampaign(company, id, await mailService(), allSaved)
  if (!campaign) return
  const { sent, failed, left, err } = campaign
  // Zeros drop out in `filter(Boolean)`: 5 sent, 0 failed and nobody left reads “5 sent”, while 5
  // sent, 1 failed and 2 left reads “5 sent · 1 failed · 2 left: …” and is shown as bad.
  const told = [`${sent} sent`, failed && `${failed} failed`, left.length && `${left.length} left: ${err}`]
  toast(told.filter(Boolean).join(' · '), failed || left.length ? 'bad' : 'ok')
}

const mktRest = action('mktRest', SEND, async (id: string) => {
  const company = CO()
  const { subject, left } = stored(company, 'campaigns', id)
  if (await askConfirm(`Send “${subject}” to the ${left.length} customer(s) who are left?`, 'Send'))
    await goOn(company, id)
})

const mktCSV = action('mktCSV', { right: 'export', view: 'cust' }, async () => {
  const rows = mktAudience(CO(), entry.read()).map(({ email = '', name, contact = '', group = '', region = '' }) => [
    ...[email, name, contact],
    ...[group, region],
  ])
  const head = ['Email', 'Name', 'Contact', 'Group', 'Region']
  await saveFile(`email-audience_${today()}.csv`, csvOf([head, ...rows]), 'text/csv')
})

const drawEntry = (head: Html): Html => html`
  <section class="card" id="mkt">
    ${head}
    <div class="in stack" role="tabpanel" aria-label="New campaign">
      <fieldset ${refusal(EDIT) && 'disabled'}>
        <h2>Who gets it</h2>
        ${entry.draw('who')}
        <p><b>${counted(mktAudience(CO(), entry.draft()).length, 'customer')}</b> with an email address</p>
        <h2>Message</h2>
        ${entry.draw('what')}
      </fieldset>
      <p class="muted">Each customer gets their own email. Your company name, address and an unsubscribe line are added at the bottom. Customers who unsubscribed or want no advertising are never included.</p>
    </div>
  </section>`

const sent = list<Campaign>({
  key: 'campaigns',
  title: 'Sent campaigns',
  view: 'sales',
  rows: () => CO().campaigns.toReversed(),
  columns: [
    { key: 'subject', label: 'Subject', value: ({ subject }) => subject, room: 2 },
    { key: 'at', label: 'When', kind: 'code', value: ({ at }) => at, text: ({ at }) => ftime(at) },
    {
      key: 'via',
      label: 'Via',
      kind: 'code',
      // `via` holds a service key or the words `mail app`, which have no entry in `SERVICE_NAMES`
      // and are shown as they are: `brevo` becomes Brevo.
      value: ({ via }) => SERVICE_NAMES[via as keyof typeof SERVICE_NAMES] ?? via,
      words: ({ via }) => !(via in SERVICE_NAMES),
    },
    { key: 'n', label: 'Customers', kind: 'number', value: ({ n }) => n },
    { key: 'sent', label: 'Sent', kind: 'number', value: ({ sent }) => sent },
    {
      key: 'failed',
      label: 'Failed',
      kind: 'number',
      // Those who are just getting it count as failed until it is known.
      value: campaign => !isLeaving(campaign) && campaign.failed,
      draw: (text, { failed, err }) => html`<span class="${failed > 0 && 'bad'}" title="${err}">${text}</span>`,
    },
  ],
  badges: [
    campaign => isLeaving(campaign) && html`<span class="pill">Being sent</span>`,
    campaign =>
      !isLeaving(campaign) &&
      campaign.left.length > 0 &&
      html`<span class="pill">${shortFor(`${campaign.left.length} left`, `${campaign.left.length} left to send`)}</span>`,
  ],
  actions: [
    {
      key: 'rest',
      label: 'Send the rest',
      icon: 'send',
      on: onClick(mktRest, ROW),
      // Hidden while a run is under way, so the list offers no second run over the same people.
      when: campaign => campaign.left.length > 0 && !isLeaving(campaign),
    },
  ],
  buttons: ['rest'],
  empty: 'No campaigns yet',
})

/**
 * The imported function of this name is called `unsubscribe` here, because the action takes the
 * name. An empty answer changes nothing.
 */
const mktUnsub = action('mktUnsub', EDIT, async () => {
  const text = await askText('Who gets no more campaigns?', 'Addresses', 'Add')
  if (text) toast(`${unsubscribe(CO(), text)} address(es) will not get campaigns`, 'ok')
})

const unsubscribed = list<{ id: string }>({
  key: 'unsub',
  title: 'Unsubscribed',
  view: 'sales',
  rows: () => CO().unsub.toReversed(),
  columns: [{ key: 'id', label: 'Email', value: ({ id }) => id }],
  add: () => ({ label: '+ Address', on: onClick(mktUnsub) }),
  foot: 'They never get a campaign again.',
  empty: 'Nobody yet. When a customer answers with “UNSUBSCRIBE”, add the address here.',
})

/**
 * `mktSend` opens `sent` by its key and `install` compares with `new`, `sent` and `unsub`, so a
 * renamed key has to change there as well.
 */
const TABS = [
  { key: 'new', title: 'New campaign', list: { draw: drawEntry } },
  { key: 'sent', title: 'Sent campaigns', list: sent },
  { key: 'unsub', title: 'Unsubscribed', list: unsubscribed },
  { key: 'service', title: 'Email service', list: { draw: drawService } },
]

export function install() {
  NAV.push({
    k: 'mkt',
    n: 'Email campaigns',
    ic: '✉',
    c: '#db2777',
    perm: 'sales',
    sub: 'Newsletters and offers to customer groups, with unsubscribe',
    lists: () => TABS,
  })
  VIEWS.mkt = () => {
    const open = S.listTabs?.mkt ?? 'new'
    const sending = [
      { label: 'Send campaign', look: 'pri', on: onClick(mktSend) } as const,
      { label: 'Export audience (CSV)', on: onClick(mktCSV) },
    ]
    return {
      acts: open === 'new' ? sending : [toAddTo('mkt', TABS)],
      // A long message scrolls with its screen.
      fill: open === 'sent' || open === 'unsub',
      html: drawListTabs('mkt', TABS),
    }
  }
}
