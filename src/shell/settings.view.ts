import { type Access, Refusal, refusal } from '../core/access/access'
import { changeSettings } from '../core/settings/changesettings'
import type { Settings } from '../core/settings/settings'
import { action, FILES, onClick, onFiles } from '../core/ui/actions'
import { attempt } from '../core/ui/attempt'
import { toast } from '../core/ui/dialogs'
import { type Field, storedForm } from '../core/ui/forms/form'
import { shrink } from '../core/ui/output/pictures'
import { CO, F, KEPT, S, SET } from '../core/ui/state'
import { drawTabs } from '../core/ui/tabs'
import { type Html, html } from '../core/values/html'
import { go, NAV, VIEWS } from './menu/menu.view'
import { MENU_ITEMS } from './menu/menubar.view'

declare module '../core/ui/state' {
  interface ScreenState {
    /** The open tab of Settings. */
    setTab?: string
  }
}

export interface SettingsTab extends Pick<Access, 'view'> {
  key: string
  title: string
  /** The switch that it needs. */
  feature?: string
}

/** In the order of the tab row. A tab appears with its first card. */
export const SET_TABS: SettingsTab[] = [
  { key: 'company', title: 'Company' },
  { key: 'features', title: 'Features on / off' },
  { key: 'docopt', title: 'Document checklist' },
  { key: 'region', title: 'Country, currency & tax' },
  { key: 'look', title: 'Layout & colours' },
  { key: 'number', title: 'Numbering' },
  { key: 'labels', title: 'Labels & fields' },
  { key: 'lists', title: 'Lists & stock' },
  { key: 'payroll', title: 'Payroll', feature: 'hr' },
  { key: 'empapp', title: 'Employee app', feature: 'hr', view: 'payroll' },
  { key: 'peppol', title: 'Peppol PINT-AE', feature: 'peppol' },
  { key: 'posset', title: 'POS', feature: 'pos' },
  { key: 'qr', title: 'Payment QR & email' },
  { key: 'users', title: 'Users & permissions' },
  { key: 'ws', title: 'Workspaces' },
  { key: 'data', title: 'Backup & data' },
]

/** What stands on the tabs, in module order. */
export const SET_CARDS: { tab: string; draw: () => Html | false }[] = []

/** Why the user can't change what he sees. */
const locked = () => refusal({ edit: 'set' })

/** What only shows its values to whoever may not change them. */
export const lockable = (fields: Html) => html`<fieldset ${locked() && 'disabled'}>${fields}</fieldset>`

const change = (changes: Partial<Settings>): unknown => changeSettings(CO(), changes)

/** Fields of the company's settings, for a card. Each is saved as soon as it is left. */
export function settingsForm(key: string, fields: readonly Field<Settings>[], save = change) {
  const draw = storedForm<Settings>(key, fields, SET, save)
  return (part?: string) => lockable(draw(part))
}

/** The same for settings that stand together in one, such as `qr`. */
export function settingsGroup<Key extends keyof Settings>(key: Key, fields: readonly Field<Settings[Key] & object>[]) {
  const group = () => SET()[key] as Settings[Key] & object
  const draw = storedForm(key, fields, group, changes => changeSettings(CO(), { [key]: { ...group(), ...changes } }))
  return (part?: string) => lockable(draw(part))
}

type Picture = 'logo' | 'logo2' | 'signature' | 'chop' | 'letterhead'

const upImg = action('upImg', { edit: 'set' }, async ([file]: File[], key: Picture, most: number) => {
  if (!file) return
  const company = CO()
  const picture = await shrink(file, most, key === 'letterhead' ? 'image/jpeg' : 'image/png').catch(error => {
    throw error instanceof Refusal ? new Refusal('Could not read that image') : error
  })
  changeSettings(company, { [key]: picture })
  toast('Image saved', 'ok')
})

const noImg = action('noImg', { edit: 'set' }, (key: Picture) => changeSettings(CO(), { [key]: '' }))

/** A field for a picture, which is kept with at most so many pixels on its longer side. */
export const pictureField = (
  key: Picture,
  label: string,
  hint: string,
  most = 420,
): Field<Settings> & { key: Picture } => ({
  key,
  label,
  draw: settings => html`
    <div class="field picture">
      <div><b>${label}</b><p>${hint}</p></div>
      ${settings[key] ? html`<img src="${settings[key]}" alt="${label}">` : html`<p>None</p>`}
      <div class="row">
        <label class="btn">Upload
          <input type="file" class="said" id="up_${key}" accept="image/*" ${onFiles(upImg, FILES, key, most)}>
        </label>
        ${settings[key] && html`<button class="btn quiet" ${onClick(noImg, key)}>Remove</button>`}
      </div>
    </div>`,
})

const setTab = action('setTab', {}, (key: string) => {
  S.setTab = key
})

/** Opens Settings on a tab. */
export const openSettings = action('ebSet', { view: 'set' }, (tab: string) => {
  go('set')
  setTab(tab)
})

const isShown = ({ key, feature, view }: SettingsTab) =>
  (!feature || F(feature)) && !refusal({ view }) && SET_CARDS.some(({ tab }) => tab === key)

/** The tabs that the user sees. */
export const settingsTabs = () => SET_TABS.filter(isShown)

/** The cards of a tab without the frame around them. */
export const drawTab = (key: string) => SET_CARDS.filter(({ tab }) => tab === key).map(({ draw }) => attempt(draw))

/** What the menu bar calls tabs, where that isn't their title. */
const IN_MENU: Partial<Record<string, string>> = {
  company: 'Company details',
  docopt: 'Document checklist (what is printed)',
  labels: 'Labels & extra fields',
  qr: 'Payment QR & e-mail text',
}

export function install() {
  KEPT.push('setTab')
  MENU_ITEMS.push(
    ...SET_TABS.map(tab => ({
      key: tab.key,
      label: IN_MENU[tab.key] ?? tab.title,
      on: onClick(openSettings, tab.key),
      when: () => isShown(tab),
    })),
  )
  NAV.push({
    k: 'set',
    n: 'Settings',
    ic: '⚙',
    c: '#475569',
    sub: 'Company, features, document options, numbering, payroll, POS, users and backup',
  })
  VIEWS.set = () => {
    const tabs = settingsTabs()
    const open = tabs.find(({ key }) => key === S.setTab) ?? tabs[0]
    return {
      html: html`
        <section class="card">
          ${drawTabs(tabs, open?.key, setTab)}
          <div class="in stack" role="tabpanel" aria-label="${open?.title}" id="tab-${open?.key}">
            ${locked() && html`<p class="muted">${locked()}</p>`}
            ${open && drawTab(open.key)}
          </div>
        </section>`,
    }
  }
}
