/*
 * Draws the settings tab for the employee app and sends people's data from there. The settings are
 * kept in the company, while the secret goes to this computer's connections, under the company's
 * id on the server. An update by hand and the automatic one after salaries both read that secret
 * and end in push; only the one by hand asks for the host first. Printing slips creates missing
 * PINs before it draws anything.
 */
import { CONN, connection, connSet } from '../../cloud/connections.view'
import { allOf, Refusal, refusal } from '../../core/access/access'
import type { Company } from '../../core/company'
import { action, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { storedForm } from '../../core/ui/forms/form'
import { paperLooks } from '../../core/ui/output/paper'
import { htmlToPDF } from '../../core/ui/output/pdf'
import { perform } from '../../core/ui/page'
import { CO, fdate, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { activeEmps } from '../../payroll/employees'
import { salariesDone } from '../../payroll/pay/runs'
import { qrImage } from '../../printing/payqr'
import { SET_CARDS } from '../../shell/settings.view'
import { eaPins, eaPush, isReady } from './app'
import { type EmployeeApp, eaLink, eaSet, PUBLISHING } from './settings'
import looks from './slips.css?raw'
import { appCode } from './snapshot'

/**
 * Merged into the store's own type, so that names beginning with empapp: are accepted there and
 * hold a secret.
 */
declare module '../../cloud/connections.view' {
  interface ConnectionStore {
    /** Each company has a secret of its own, under its id on the server. */
    [company: `empapp:${string}`]: { secret: string }
  }
}

/**
 * The name rests on the id in the settings, so each company finds its own secret.
 */
const nameFor = ({ settings }: Company) => `empapp:${settings.empApp.cid}` as const
/**
 * Tells only whether a secret is kept, so the form can say so without showing it.
 */
const hasSecret = () => Boolean(CONN()[nameFor(CO())]?.secret)

/**
 * The form has one field more than the settings: the secret is split off again in save.
 */
interface Choices extends EmployeeApp {
  secret: string
}

async function save({ secret, ...changes }: Partial<Choices>) {
  const company = CO()
  // Taken before eaSet, to compare the old address with the new one and to name it in the warning.
  const before = company.settings.empApp
  // Comes before the secret is stored: if the settings are refused, this throws and the secret is
  // not kept either.
  eaSet(company, changes)
  // The warning comes only if codes were noted as sent. A new address does not empty the old
  // project.
  if (company.settings.empApp.url !== before.url && Object.keys(before.codes).length)
    toast(`${before.url} keeps what was sent there: delete that project yourself`, 'bad')
  // An empty field means that nothing was typed, so the kept secret stays. It can be replaced
  // here, but not cleared.
  if (!secret) return
  if (!(await connSet(nameFor(company), { secret })))
    toast('This computer can’t protect the secret: type it again after each start', 'bad')
}

const fields = storedForm<Choices>(
  'empapp',
  [
    { key: 'url', label: 'Supabase project URL', width: 'wide', hint: 'https://' },
    { key: 'key', label: 'Supabase anon (public) key', width: 'wide' },
    {
      key: 'secret',
      label: 'Company secret (10+ characters, keep private)',
      kind: 'password',
      width: 'wide',
      beside: () => (hasSecret() ? html`<span class="muted small">kept – type to replace it</span>` : html``),
    },
    { key: 'appUrl', label: 'Employee app address', width: 'wide', hint: 'https://' },
    {
      key: 'notice',
      label: 'Notice shown to all employees (optional)',
      width: 'full',
      hint: 'e.g. Salary will be paid on 5th',
    },
    {
      key: 'auto',
      label: 'Update the app automatically after salaries are paid or the sheet is approved',
      kind: 'checkbox',
      width: 'full',
    },
  ],
  () => ({ ...SET().empApp, secret: '' }),
  changes =>
    save(
      Object.fromEntries(
        Object.entries(changes).map(([key, value]) => [
          key,
          typeof value === 'string' && key !== 'secret' ? value.trim() : value,
        ]),
      ),
    ),
)

/**
 * People who share a code are reported after the others were sent, so this message does not mean
 * that the update failed.
 */
async function push(company: Company, secret: string): Promise<number> {
  const { count, shared } = await eaPush(company, secret)
  if (shared.length) toast(`Not sent, because they share a code – ${shared.join(' · ')}`, 'bad')
  return count
}

const update = action('eaPush', PUBLISHING, async () => {
  // Held through all the waiting below, so the secret and the data belong to the same company even
  // if another one is opened meanwhile.
  const company = CO()
  const { secret = '' } = await connection(nameFor(company))
  // Without complete settings no host is asked for, and eaPush then says what has to be filled in.
  // Outside the desktop program the answer is undefined, which lets the update go on.
  const allowed =
    !isReady(company, secret) ||
    (await globalThis.desktop?.allowHost(company.settings.empApp.url, 'staff').catch(({ message }) => {
      throw new Refusal(message)
    }))
  // Only a clear false stops the update; undefined does not.
  if (allowed === false) throw new Refusal('Not allowed – nothing sent')
  toast(`${await push(company, secret)} employees updated in the app`, 'ok')
})

/** After salaries became final or were paid, whoever did it. Without its secret, this computer can't. */
function follow(company: Company) {
  if (!company.settings.empApp.auto) return
  // The approval or payment neither waits for the sending nor fails with it.
  setTimeout(
    () =>
      perform(async () => {
        const { secret = '' } = await connection(nameFor(company))
        if (isReady(company, secret)) await push(company, secret)
      }),
    300,
  )
}

const makePins = action('eaPins', PUBLISHING, () => toast(`${eaPins(CO())} PINs created`, 'ok'))

/**
 * Slips to a page: 17 employees give three pages, with 8, 8 and 1.
 */
const SLIPS = 8

/**
 * Expects that everybody active has a PIN already, which printSlips sees to.
 */
function drawSlips(): Html[] {
  const company = CO()
  // One picture serves all slips, because the link is the company's. Only code and PIN differ from
  // person to person.
  const image = qrImage(eaLink(company))
  const slips = activeEmps(company).map(
    employee => html`
      <section>
        ${image && html`<img src="${image}" alt="">`}
        <div>
          <h2 dir="auto">${SET().name}</h2>
          <p>Employee app · تطبيق الموظف · ملازم ایپ</p>
          <h1 dir="auto">${employee.name}</h1>
          <p>Code: <b>${appCode(employee)}</b> &nbsp; PIN: <b>${employee.pin}</b></p>
          <p>Scan the QR, then “Add to Home screen”. Keep your PIN secret.</p>
          <p lang="ur" dir="rtl">کیو آر اسکین کریں، کوڈ اور پن لکھیں۔</p>
        </div>
      </section>`,
  )
  return Array.from(
    { length: Math.ceil(slips.length / SLIPS) },
    (_, page) => html`<div class="paper pinslips">${slips.slice(SLIPS * page, SLIPS * (page + 1))}</div>`,
  )
}

/**
 * Needs the right to print besides those for publishing, since the slips show everybody's PIN.
 */
const printSlips = action(
  'eaSlips',
  () => allOf(PUBLISHING, { right: 'print' }),
  async () => {
    // Checked first, so that with nobody active no PINs are created and no empty PDF is made.
    if (!activeEmps(CO()).length) throw new Refusal('Add at least one employee')
    // Must come before drawSlips, which prints the PINs it finds. Existing ones stay, so slips
    // handed out earlier remain valid.
    eaPins(CO())
    await htmlToPDF(drawSlips(), 'employee-app-PIN-slips.pdf', { paper: 'A4' })
  },
)

const STEPS = [
  'Create a free project with the hosted database service.',
  'In its SQL editor, run the employee app’s setup script supabase-setup.sql from the employee-app folder.',
  'Copy the project URL and the anon public key from the project’s API settings into the fields.',
  'Choose a company secret and press “Update employee app now”.',
  'Upload the employee-app folder to your company’s website and enter that address as the employee app address.',
  'Print the PIN slips. Employees scan the QR, sign in and add the app to their home screen.',
]

/**
 * Without the right to publish, the fields are disabled but still shown. The link to share appears
 * only once there is one.
 */
function drawApp(): Html {
  const { last, cid } = SET().empApp
  const { employees } = CO()
  const link = eaLink(CO())
  return html`
    <div class="cards">
      <section class="w8 stack">
        <h2>Employee self-service app</h2>
        <p class="muted">Each employee opens the app on Android (or iPhone) with their code + PIN and sees only their own attendance, salary slips, fines, uniform, bonus, advances and ledger – in English, Urdu or Arabic. Data is copied to your own Supabase project; employees can never see other people or change anything.</p>
        <fieldset ${refusal(PUBLISHING) && 'disabled'}>${fields()}</fieldset>
        <div class="row">
          <button class="btn pri" ${onClick(update)}>Update employee app now</button>
          <button class="btn" ${onClick(printSlips)}>Print PIN slips with QR</button>
          <button class="btn" ${onClick(makePins)}>Create missing PINs</button>
        </div>
        <p class="muted">${activeEmps(CO()).length} active employees · ${employees.filter(({ pin }) => pin).length} have PINs · last update ${last ? `${fdate(last.slice(0, 10))}, ${new Date(last).toTimeString().slice(0, 5)}` : 'never'}${cid && ` · company ID ${cid}`}</p>
      </section>
      <section>
        <h2>One-time setup (10 minutes)</h2>
        <ol>${STEPS.map(step => html`<li>${step}</li>`)}</ol>
        ${link && html`<div class="form"><label class="full">Link to share:<input readonly value="${link}" id="ea-link"></label></div>`}
      </section>
    </div>`
}

/**
 * Should run once: each call adds to the shared lists, and a second one would add the tab again
 * and send twice after each approval.
 */
export function install() {
  paperLooks.push(looks)
  SET_CARDS.push({ tab: 'empapp', draw: drawApp })
  // From here on, follow hears of salaries that became final or were paid, and checks for itself
  // whether the company wants automatic updates.
  salariesDone.push(follow)
}
