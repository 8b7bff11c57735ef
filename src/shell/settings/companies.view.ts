/*
 * Draws the Workspaces tab of Settings, where companies are listed, opened, added and deleted, and
 * a notice that leads from the sample company to the field for a new one. The name typed and the
 * country picked go into the screen state, and addCo reads them from there, not from the page.
 * Adding and deleting both change which company is open, so the order of their steps matters.
 * Nothing of this shows until install has added the menu item, the card and the notice.
 */
import { coAllowed } from '../../core/access/access'
import { addCompany, deleteCompany, demandRemovable, isDemoCo, isSample, ownCompanies } from '../../core/companies'
import { COUNTRIES } from '../../core/money/countries'
import { packFor } from '../../core/money/packs'
import { ST } from '../../core/store'
import { action, onChange, onClick, onEnter, onInput, VALUE } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { enter } from '../../core/ui/focus'
import { mayDrop } from '../../core/ui/forms/unfinished'
import { render } from '../../core/ui/page'
import { CO, openCompany, S, SET } from '../../core/ui/state'
import { html, typed } from '../../core/values/html'
import { colorFor, initials } from '../../core/values/values'
import { mayEdit, startScreen } from '../menu/menu.view'
import { MENU_ITEMS } from '../menu/menubar.view'
import { openSettings, SET_CARDS } from '../settings.view'
import { notices, switchCo } from '../window.view'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The name of a company that isn't made yet. */
    newCo?: string
    /** Its country, if it isn't that of the open one. */
    newCoIn?: string
  }
}

const EDIT = { edit: 'set' }
const DELETE = { edit: 'set', right: 'del' } as const

/**
 * Keeps the name as it is typed, because drawCompanies fills the field from S.newCo whenever it
 * draws the page again.
 */
const typeCo = action('typeCo', EDIT, (name: string) => {
  S.newCo = name
})

/**
 * Until a country is picked, S.newCoIn stays undefined: the list then selects the country of the
 * open company, and addCo passes undefined on to addCompany.
 */
const countryCo = action('countryCo', EDIT, (iso: string) => {
  S.newCoIn = iso
})

const addCo = action('addCo', EDIT, async () => {
  const name = S.newCo ?? ''
  // A name of blanks alone skips this question and goes to addCompany as it is. Otherwise a no
  // from mayDrop ends here, before anything is made.
  if (name.trim() && !(await mayDrop())) return
  // CO() is still the company that was open before. The new one has to be opened first, so that
  // the Company tab shows its details.
  openCompany(addCompany(CO(), name, S.newCoIn))
  openSettings('company')
  // The tab has to be drawn before its phone field can be found and entered.
  render()
  enter(document.getElementById('company-phone'))
  toast('Company created – add your details', 'ok')
})

/** Leads to the field for its name. */
export const newCompany = action('newCompany', EDIT, () => {
  openSettings('ws')
  render()
  enter(document.getElementById('newCo'))
})

const nameOf = (id: string) => ST.meta.companies.find(company => company.id === id)?.name

const delCo = action('delCo', DELETE, async (id: string) => {
  demandRemovable(id)
  // The user can take any time to answer, and the list of companies may change meanwhile, so the
  // test is made before the question and again after it.
  if (!(await askConfirm(`Delete ${nameOf(id)} and all its data? This cannot be undone.`))) return
  demandRemovable(id)
  const next = ownCompanies().find(company => company.id !== id)
  // Has to come before deleteCompany, which gets CO(): with A open and B beside it, deleting A
  // opens B first, and CO() is then B. Deleting a company that isn't open switches nothing.
  if (id === ST.meta.current && next) openCompany(next.id)
  deleteCompany(CO(), id)
})

/**
 * A company missing from ST.cos gets no TEST mark, as there is nothing to test. Delete is offered
 * only while the user has more than one company of his own.
 */
function drawCompany({ id, name }: (typeof ST.meta.companies)[number]) {
  const isOpen = id === ST.meta.current
  return html`
    <li>
      <span class="mark" style="--c: ${colorFor(name)}" aria-hidden="true">${initials(name)}</span>
      <b dir="auto">${typed(name)}</b>
      ${ST.cos[id] && isDemoCo(ST.cos[id]) && html`<span class="pill">TEST</span>`}
      ${isOpen && html`<span class="pill st-paid">Open now</span>`}
      <div class="row push">
        ${!isOpen && coAllowed(id) && html`<button class="btn" ${onClick(switchCo, id)}>Open</button>`}
        ${ownCompanies().length > 1 && coAllowed(id) && html`<button class="btn quiet" ${onClick(delCo, id)}>Delete</button>`}
      </div>
    </li>`
}

const drawCompanies = () => html`
  <p class="muted">Each company has its own customers, items, stock, documents and settings. Switch from the box at the top of the sidebar.</p>
  <ul class="rows">${ST.meta.companies.map(drawCompany)}</ul>
  ${
    mayEdit('set') &&
    html`
      <div class="row">
        <select id="newCoIn" aria-label="Country" title="Sets currency, tax and tax-number rules – you can change them later" ${onChange(countryCo, VALUE)}>
          ${COUNTRIES.map(({ iso, n, code }) => html`<option value="${iso}" ${iso === (S.newCoIn ?? SET().country) && 'selected'}>${n} – ${typed(code)}${!packFor(iso).full && ' (basic)'}</option>`)}
        </select>
        <input id="newCo" aria-label="New company name" placeholder="New company name" dir="auto" value="${S.newCo}" ${onInput(typeCo, VALUE)} ${onEnter(addCo)}>
        <button class="btn pri" ${onClick(addCo)}>+ Add company</button>
      </div>`
  }`

/** Whoever starts the program finds invented figures, and needs the way to his own. */
const drawSample = () =>
  ST.meta.companies.length === 1 &&
  isSample(CO()) &&
  S.view === startScreen() &&
  mayEdit('set') &&
  html`
    <p class="note row">
      <span>This is a sample company to look around in. Yours begins empty.</span>
      <button class="btn low" ${onClick(newCompany)}>Make my company</button>
    </p>`

export function install() {
  MENU_ITEMS.push({ key: 'newCompany', label: 'New company', on: onClick(newCompany) })
  SET_CARDS.push({ tab: 'ws', draw: drawCompanies })
  // The notice decides at each drawing whether it applies, so it goes away once there is a second
  // company.
  notices.push(drawSample)
}
