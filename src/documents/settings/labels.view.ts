/*
 * Adds three cards to the labels tab of the settings: titles of document types, words on printed
 * documents, and the company's own address lines. The first two are forms that read the current
 * settings and merge changes back into them, the third is an editable list of rows.
 */
import { changeSettings } from '../../core/settings/changesettings'
import { T, typeName } from '../../core/trade/doctypes'
import { storedForm } from '../../core/ui/forms/form'
import { CO, SET } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { settingsRows } from '../../shell/settings/rows.view'
import { lockable, SET_CARDS } from '../../shell/settings.view'
import { DEF_LABELS, L } from './labels'

type Words = Record<string, string>

/**
 * Changed titles are laid over the existing ones, because writing the changes alone would lose the
 * rest. The label is a function, so a renamed type shows its current name.
 */
const titles = storedForm<Words>(
  'title',
  Object.keys(T).map(key => ({ key, label: () => typeName(CO(), key) })),
  () => SET().titles,
  changes => changeSettings(CO(), { titles: { ...SET().titles, ...(changes as Words) } }),
)

/** An emptied field gets the usual word again. */
const labels = storedForm<Words>(
  'label',
  Object.entries(DEF_LABELS).map(([key, label]) => ({ key, label })),
  () => Object.fromEntries(Object.keys(DEF_LABELS).map(key => [key, L(CO(), key) ?? ''])),
  changes => changeSettings(CO(), { labels: { ...SET().labels, ...(changes as Words) } }),
)

const details = settingsRows('customFields', {
  fields: [
    { key: 'label', label: 'Label', hint: 'Label' },
    { key: 'value', label: 'Value', hint: 'Value' },
  ],
  blank: { label: '', value: '' },
  add: '+ Add company field',
})

/**
 * Gives back a function, so the fields are drawn anew with the card and not once at install.
 */
const drawPart = (title: string, fields: () => Html, hint?: string) => () =>
  html`
  <section class="stack">
    <div><h2>${title}</h2>${hint && html`<p class="muted">${hint}</p>`}</div>
    ${fields()}
  </section>`

export function install() {
  const parts = [
    drawPart('Document titles', () => lockable(titles())),
    drawPart('Field labels', () => lockable(labels())),
    drawPart('Company custom fields', details, 'printed under your address, e.g. Trade licence, IBAN'),
  ]
  SET_CARDS.push(...parts.map(draw => ({ tab: 'labels', draw })))
}
