/*
 * Draws the line of choices that limits a staff report by department, site, status and name or
 * code, and clears them again. A change goes straight to repSet under the name of its filter
 * field, and the line is drawn from the filter handed in. An empty value means no limit
 * throughout.
 */
import { action, CHECKED, onChange, onClick, VALUE } from '../../core/ui/actions'
import { type Called, textsIn, typedNames } from '../../core/ui/forms/options'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { EMP_STATUS } from '../../payroll/status'
import type { ReportFilter } from '../filter'
import { limit, repSet } from '../open.view'
import type { ReportKind } from '../reports'

/**
 * Empties the four limits in one go. The tick for draft pay runs isn't among them and so stays as
 * it was.
 */
const repEverybody = action('repEverybody', { view: 'rep' }, () => limit({ dept: '', site: '', status: '', who: '' }))

type Choices = readonly (readonly [value: string, name: Called])[]

function drawChoice(key: 'dept' | 'site' | 'status', label: string, all: string, choices: Choices, chosen = ''): Html {
  // The empty value comes first, so it is the selected option when nothing has been chosen.
  const options = [['', all] as const, ...choices].map(
    ([value, name]) => html`<option value="${value}" ${value === chosen && 'selected'}>${name}</option>`,
  )
  return html`<select id="rep-${key}" aria-label="${label}" title="${label}" ${onChange(repSet, key, VALUE)}>${options}</select>`
}

/** Limits a report to some of the employees. What is chosen here stays for the next one. */
export function drawStaffFilter({ staff, drafts: hasDrafts }: ReportKind, filter: ReportFilter): Html {
  const { dept, site, status, who, drafts } = filter
  // Offers what employees really have in this field, whether or not they pass the other limits.
  const inUse = (key: 'dept' | 'site') => typedNames(textsIn(CO().employees, key))
  return html`
    <div class="listline">
      ${drawChoice('dept', 'Department', 'All departments', inUse('dept'), dept)}
      ${drawChoice('site', 'Site', 'All sites', inUse('site'), site)}
      ${drawChoice('status', 'Status', staff === 'all' ? 'All staff' : 'Working staff', Object.entries(EMP_STATUS), status)}
      <input class="search" type="search" id="rep-who" value="${who}" aria-label="Employee" placeholder="Employee name or code"
        ${onChange(repSet, 'who', VALUE)}>
      ${
        hasDrafts &&
        html`<label class="tick"><input type="checkbox" id="rep-drafts" ${drafts && 'checked'} ${onChange(repSet, 'drafts', CHECKED)}> include draft pay runs</label>`
      }
      ${(dept || site || status || who) && html`<button class="btn low" ${onClick(repEverybody)}>Clear</button>`}
    </div>`
}
