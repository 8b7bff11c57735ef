/*
 * Lets the user choose the service that delivers emails from this computer and gives that
 * connection to whoever sends. The form reads and writes the `mail` entry of the connection store,
 * which the module declaration below adds to its type. `mailService` turns an unusable entry into
 * an empty object, and `savedEverywhere` holds a sender back until local saving and, where it is
 * on, the company server are done.
 */
import { CONN, connection, connSet } from '../../cloud/connections.view'
import { Refusal, refusal } from '../../core/access/access'
import { CLOUD } from '../../core/serverlink'
import { action, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { standingForm } from '../../core/ui/forms/standing'
import { type Html, html } from '../../core/values/html'
import { CS } from '../../online/link/link'
import { sync } from '../../online/sync/sync.view'
import { allSaved } from '../../shell/boot.view'
import { type MailConnection, SERVICE_NAMES } from './mail'

declare module '../../cloud/connections.view' {
  interface ConnectionStore {
    mail: MailConnection
  }
}

const EDIT = { edit: 'sales' }

/** The e-mail service of this computer, or nothing while there is none that would take anything. */
export async function mailService(): Promise<Partial<MailConnection>> {
  // `connection` is awaited only if a service was chosen; a service without a key then counts as
  // none.
  const mail = CONN().mail?.kind ? await connection('mail') : {}
  return mail.key ? mail : {}
}

/** No other computer sends the same e-mails once the company server has heard of them. */
export async function savedEverywhere() {
  await allSaved()
  if (!CLOUD()?.on) return
  // What is under way may have begun before the last change.
  while (CS.busy) await new Promise(goOn => setTimeout(goOn, 100))
  // A failed sync stops the caller, because another computer could otherwise send the same emails.
  if (!(await sync())) throw new Refusal('The company server has to hear of e-mails first')
}

const service = standingForm<MailConnection>(
  'mail-service',
  [
    {
      key: 'kind',
      label: 'Service',
      options: () => [['', 'None – use my email program'], ...Object.entries(SERVICE_NAMES)],
    },
    {
      key: 'key',
      label: 'API key',
      kind: 'password',
      // The stored key isn't put into the form, so this note tells that there is one.
      beside: () => (CONN().mail?.key ? html`<span class="muted small">kept – type to replace it</span>` : html``),
      when: ({ kind }) => kind !== '',
    },
    {
      key: 'domain',
      label: 'Mailgun domain',
      hint: 'mg.yourcompany.example',
      when: ({ kind }) => kind === 'mailgun',
    },
    { key: 'from', label: 'From email', when: ({ kind }) => kind !== '' },
    { key: 'fromName', label: 'From name', when: ({ kind }) => kind !== '' },
  ],
  () => ({ ...{ kind: '', domain: '', from: '', fromName: '' }, ...CONN().mail, key: '' }),
)

const mailSave = action('mailSave', EDIT, async () => {
  const { kind, key, domain, from, fromName } = service.read()
  // Read before `connSet` writes the new entry. An empty key field keeps the old key only for the
  // same service: changing from `brevo` to `sendgrid` without typing one saves an empty key, and
  // `mailService` then reports none.
  const before = await connection('mail')
  // The key of one service means nothing to another.
  const kept = before.kind === kind ? (before.key ?? '') : ''
  const entry = { kind, domain: domain.trim(), from: from.trim(), fromName: fromName.trim() }
  const isKept = await connSet('mail', { ...entry, key: key.trim() || kept })
  service.renew()
  toast('Email service saved on this computer', 'ok')
  if (!isKept) toast('This computer can’t protect the key: type it again after each start', 'bad')
})

export const drawService = (head: Html): Html => html`
  <section class="card" id="mail-service">
    ${head}
    <div class="in stack">
      <p class="muted">Kept on this computer only. Automation rules send their emails through it, too.</p>
      <fieldset ${refusal(EDIT) && 'disabled'}>${service.draw()}</fieldset>
      <div class="row"><button class="btn" ${onClick(mailSave)}>Save</button></div>
    </div>
  </section>`
