/*
 * Draws the settings card where an Admin lists, adds, switches and deletes approval rules. The new
 * rule lives as a draft in a standing form: its plain fields are drawn by that form, while its
 * steps have markup of their own, whose actions change the draft directly. Saving hands the draft
 * to `addRule`; the list is drawn from the settings of the open company. Nothing appears until
 * `install` has put the card among the settings cards.
 */
import { isAdmin } from '../core/access/access'
import { listed } from '../core/language/language'
import { byId } from '../core/records/records'
import { action, CHECKED, onChange, onClick, VALUE } from '../core/ui/actions'
import { askConfirm, toast } from '../core/ui/dialogs'
import type { Field } from '../core/ui/forms/form'
import { standingForm } from '../core/ui/forms/standing'
import { icon } from '../core/ui/icons'
import { CO, money, SET } from '../core/ui/state'
import { type Html, html, typed } from '../core/values/html'
import { SET_CARDS } from '../shell/settings.view'
import { whoLabel } from './approvers'
import { APPR_KINDS, apprKind } from './kinds'
import {
  type ApprovalRule,
  type ApprovalStep,
  addRule,
  apprWhoOptions,
  blankRule,
  deleteRule,
  RULING,
  switchRule,
} from './rules'

/**
 * Steps are not among these fields: `drawStep` draws them and `changeStep` changes them. The label
 * of the amount is a function, as the currency depends on which company is open when it is asked
 * for.
 */
const fields: Field<ApprovalRule>[] = [
  { key: 'name', label: 'Name', hint: 'e.g. Big purchases' },
  { key: 'kind', label: 'Applies to', options: () => APPR_KINDS.map(({ key, label }) => [key, label]) },
  { key: 'min', label: () => `From amount (${SET().currency})`, kind: 'money' },
  { key: 'disc', label: '…or discount % at least (documents)', kind: 'number' },
  { key: 'esc', label: 'Escalate to Admin after (days, 0 = never)', kind: 'number' },
  {
    key: 'exemptAdmin',
    label: 'Entries made by the Admin do not need approval',
    kind: 'checkbox',
    width: 'full',
  },
]
const ruleForm = standingForm('apprRule', fields, blankRule)

/**
 * Changes a step of the draft in place; the company's settings stay untouched until the rule is
 * saved. A position without a step is ignored.
 */
function changeStep(at: number, change: (step: ApprovalStep) => void) {
  const step = ruleForm.draft().steps[at]
  if (step) change(step)
}

const apprMode = action('apprMode', RULING, (at: number, mode: string) =>
  changeStep(at, step => {
    step.mode = mode === 'all' ? 'all' : 'any'
  }),
)

const apprWho = action('apprWho', RULING, (at: number, key: string, on: boolean) =>
  changeStep(at, step => {
    // Taking the key out first keeps it from standing there twice. With `['admin']`, ticking
    // `role:Sales` gives `['admin', 'role:Sales']`, and ticking it again leaves the same.
    // Unticking concatenates an empty list, which adds nothing.
    step.who = step.who.filter(other => other !== key).concat(on ? key : [])
  }),
)

const apprRuleSave = action('apprRuleSave', RULING, () => {
  addRule(CO(), ruleForm.read())
  // Has to come after `addRule`, which throws when the name or all approvers are missing: the
  // draft then stays for its user to complete.
  ruleForm.renew()
  toast('Rule saved', 'ok')
})

const apprRuleToggle = action('apprRuleToggle', RULING, (id: string) => switchRule(CO(), id))

const apprRuleDel = action('apprRuleDel', RULING, async (id: string) => {
  // Held from before the question, since another company may be open by the time it is answered.
  const company = CO()
  const rule = byId(company.settings.apprRules, id)
  const question = `Delete rule “${rule?.name}”? Items already waiting keep their steps.`
  // `deleteRule` looks the id up again, so nothing happens if the rule has gone while the question
  // was open.
  if (rule && (await askConfirm(question))) deleteRule(company, id)
})

function drawRule({ id, name, kind, min, disc, esc, exemptAdmin, steps, on }: ApprovalRule): Html {
  // Parts that don't apply are falsy and filtered out. With a `min` of 0, a `disc` of 10, an `esc`
  // of 0 and no `exemptAdmin`, it reads “any amount · discount ≥ 10% · Admin entries skip”.
  const when = [
    min ? `from ${money(min)}` : 'any amount',
    disc > 0 && `discount ≥ ${disc}%`,
    esc > 0 && `escalate after ${esc} days`,
    exemptAdmin !== false && 'Admin entries skip',
  ]
    .filter(Boolean)
    .join(' · ')
  // A missing `on` counts as on, as in `switchRule` and `apprRuleFor`.
  const isOff = on === false
  return html`
    <tr id="rule-${id}" class="${isOff && 'muted'}">
      <td dir="auto"><b>${typed(name)}</b></td>
      <td>${apprKind(kind)?.label ?? kind}</td>
      <td class="rest" title="${when}">${when}</td>
      <td>${steps.map(
        ({ mode, who }, at) =>
          html`<div dir="auto">${at + 1}. ${mode === 'all' ? 'all' : 'any'}: ${typed(listed(who.map(whoLabel)))}</div>`,
      )}</td>
      <td>
        <button class="btn low" ${onClick(apprRuleToggle, id)}>${isOff ? 'Turn on' : 'Turn off'}</button>
        <button class="btn low quiet" ${onClick(apprRuleDel, id)}>Del</button>
      </td>
    </tr>`
}

/**
 * `at` counts from 0 and goes to the actions like that, while people see it from 1. Only the
 * options of users carry a role, which is then shown after the name. Later steps may stay empty,
 * as `addRule` drops steps without anybody.
 */
const drawStep = ({ who, mode }: ApprovalStep, at: number) => html`
  <div class="ticks">
    <h3>Step ${at + 1}${at > 0 && ' (optional)'}</h3>
    <select id="apprStep${at}" aria-label="Step ${at + 1}" ${onChange(apprMode, at, VALUE)}>
      <option value="any" ${mode === 'any' && 'selected'}>any one of</option>
      <option value="all" ${mode === 'all' && 'selected'}>all of</option>
    </select>
    ${apprWhoOptions().map(
      ([key, name, role]) => html`
        <label class="tick">
          <input type="checkbox" id="apprStep${at}-${key}" ${who.includes(key) && 'checked'} ${onChange(apprWho, at, key, CHECKED)}>
          <span dir="auto">${role ? html`${typed(name)} (${role})` : name}</span>
        </label>`,
    )}
  </div>`

const drawNew = () => html`
  <details id="appr-new">
    <summary>${icon('chevron-down')} + Add a rule</summary>
    <div class="stack">
      ${ruleForm.draw()}
      <div class="form">${ruleForm.draft().steps.map(drawStep)}</div>
      <div><button class="btn pri" ${onClick(apprRuleSave)}>Save rule</button></div>
    </div>
  </details>`

function drawRules(): Html | false {
  // This only hides the card from others; what is stored is guarded by `demand(RULING)` in
  // `addRule` and `change`.
  if (!isAdmin()) return false
  const { apprRules } = SET()
  return html`
    <section class="stack">
      <h2>Approval rules</h2>
      <p class="muted">When an entry matches a rule it waits for approval before it counts in the books. The strictest matching rule is used. Nobody approves their own entry.</p>
      ${
        apprRules.length
          ? html`
            <div class="tbl"><table>
              <thead><tr><th>Rule</th><th>Applies to</th><th>When</th><th>Steps</th><th><span class="said">Actions</span></th></tr></thead>
              <tbody>${apprRules.map(drawRule)}</tbody>
            </table></div>`
          : html`<p>No rules yet.</p>`
      }
      ${drawNew()}
    </section>`
}

export function install() {
  SET_CARDS.push({ tab: 'users', draw: drawRules })
}
