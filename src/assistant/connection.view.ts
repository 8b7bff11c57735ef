import { Refusal, refusal } from '../core/access/access'
import { audit } from '../core/audit'
import { isDesktop } from '../core/host'
import { savedSteps } from '../core/saving/cycle'
import { ST } from '../core/store'
import { action, CHECKED, onChange, onClick } from '../core/ui/actions'
import { cancelButton, openModal, toast } from '../core/ui/dialogs'
import { copyText } from '../core/ui/output/copytext'
import { keptHere } from '../core/ui/prefs'
import { CO, companyOpened } from '../core/ui/state'
import { html } from '../core/values/html'
import { SET_CARDS } from '../shell/settings.view'
import { aiSnapshot } from './summary'

/** The companies that assistants on this computer may read of, by id. Others who work with the same data choose for theirs. */
const { read, set } = keptHere<Record<string, true>>('ql-ai')

const isOn = () => read()[ST.meta.current] === true

/** Settles when nothing is on its way to the file any more: a summary must not come after its end. */
let last: Promise<unknown> = Promise.resolve()

function tell(text: () => Promise<string | null>): Promise<void> {
  const told = last.then(async () => {
    if (!(await globalThis.desktop?.aiSummary(await text()))) throw new Refusal('The summary is too long to be written')
  })
  last = told.catch(() => {})
  return told
}

/** How long after the last save the summary follows, in ms. */
const WAIT = 4000
let timer: ReturnType<typeof setTimeout> | undefined

/** A summary that can't be written follows with the next save. */
function writeSoon() {
  if (!isOn() || !isDesktop()) return
  clearTimeout(timer)
  timer = setTimeout(() => {
    // By the time that it is made, another company may be open.
    const company = CO()
    if (isOn()) tell(() => aiSnapshot(company)).catch(console.error)
  }, WAIT)
}

function choose(ids: readonly string[], on: boolean) {
  set(kept => {
    for (const id of ids)
      if (on) kept[id] = true
      else delete kept[id]
  })
}

/** Whoever lets an assistant read something sees it himself. Everybody who looks after the settings may end that. */
const access = (on: boolean) => (on ? ({ edit: 'set', right: 'cost', view: 'books' } as const) : { edit: 'set' })

const HERE = 'Available in the desktop app.'
function demandDesktop() {
  if (!globalThis.desktop) throw new Refusal(HERE)
  return globalThis.desktop
}

const aiSet = action('aiSet', access, async (on: boolean) => {
  demandDesktop()
  const [id, company] = [ST.meta.current, CO()]
  clearTimeout(timer)
  choose([id], on)
  await tell(async () => (on ? aiSnapshot(company) : null)).catch(error => {
    if (on) choose([id], false)
    throw error
  })
  audit(company, `AI connection ${on ? 'on' : 'off'}`)
  toast(on ? 'AI connection on – summary file written' : 'AI connection off – summary file deleted', 'ok')
})

/** What was told of a company goes with it. */
function forgetDeleted() {
  const gone = Object.keys(read()).filter(id => !ST.cos[id])
  if (!gone.length) return
  choose(gone, false)
  tell(async () => null).catch(console.error)
  writeSoon()
}

const copyConfig = action('copyConfig', {}, async (text: string) => {
  await copyText(text)
  toast('Copied', 'ok')
})

const aiConfig = action('aiConfig', { view: 'set' }, async () => {
  const { exe, mcp, snap } = await demandDesktop().aiConnection()
  const server = { command: exe, args: [mcp], env: { QL_SNAPSHOT: snap } }
  const text = JSON.stringify({ mcpServers: { 'quarlo-erp': server } }, null, 2)
  const body = () => html`
    <p>Add this to the AI app's MCP settings (Claude Desktop: Settings → Developer → Edit config), then restart it. The assistant can then answer questions such as “who owes us the most?” or “sales by month this year”. It can only read the summary – it cannot change anything.</p>
    <div class="form"><label class="full"><textarea id="ai-config" class="code" rows="12" readonly aria-label="Settings of the AI app">${text}</textarea></label></div>`
  openModal('Connect an AI assistant', body, {
    nofocus: true,
    footer: () => html`${cancelButton('Close')}<button class="btn pri" ${onClick(copyConfig, text)}>Copy</button>`,
  })
})

const drawCard = () => html`
  <section class="topic" id="ai-connection">
    <div>
      <h2>AI connection (MCP)</h2>
      <label class="tick long">
        <input type="checkbox" id="ai-on" ${isOn() && 'checked'} ${(!isDesktop() || refusal(access(!isOn()))) && 'disabled'} ${onChange(aiSet, CHECKED)}>
        <span>Let an AI assistant on this computer (Claude Desktop and others) <b>read</b> a summary of this company: totals, documents, balances, stock and accounts</span>
      </label>
      <p class="muted">The summary is a file on this computer only, updated as you work, deleted when you switch this off. Salaries and employee details are not in it. The assistant cannot change anything.</p>
    </div>
    ${isDesktop() ? html`<button class="btn" ${onClick(aiConfig)}>How to connect</button>` : html`<p class="muted">${HERE}</p>`}
  </section>`

export function install() {
  savedSteps.push(writeSoon)
  companyOpened.push(forgetDeleted)
  SET_CARDS.push({ tab: 'data', draw: drawCard })
}
