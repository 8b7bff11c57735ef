/*
 * Keeps the advanced search as JSON text under the key `adv` in the state of both document lists,
 * so that either of them is limited in the same way. The dialog fills its draft from that text,
 * `advGo` writes it back through `search`, and `inSearch` turns it into the filter that picks the
 * rows. An empty text means no search, and that is what clearing stores. `install` has to run
 * before the clearing of one list can reach the other.
 */
import type { Doc } from '../../core/trade/documents'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, closeModal, openModal } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import type { Filter } from '../../core/ui/list/filters'
import { listClear, listFilter, stateOf } from '../../core/ui/list/state'
import { CO, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { ebOn } from '../../shell/layout.view'
import { go } from '../../shell/menu/menu.view'
import { drawColors } from './highlight.view'
import { ADV_F, type AdvSearch, advOk, advWords, isActive } from './search'

/** The lists of documents. What is searched for in one is in the others, too, until it is cleared. */
const LISTS = ['docs', 'ebdocs']

/**
 * Gives undefined where the text is missing or empty; `JSON.parse` would throw on an empty one.
 */
const searchIn = (list: string): AdvSearch | undefined => {
  const text = stateOf(list).chosen.adv
  return text ? JSON.parse(text) : undefined
}

/**
 * An empty `hl` leaves an empty string, which the filter drops. The colour itself isn't named
 * here; `drawSought` shows it as a swatch.
 */
const wordsOf = (search: AdvSearch) =>
  [...advWords(search), search.hl && (search.hl === 'none' ? 'no highlight' : 'highlight')].filter(Boolean)

/** Limits a list to what the advanced search finds. */
export const inSearch = (list: string): Filter<Doc> => ({
  key: 'adv',
  label: 'Advanced search',
  apart: true,
  options() {
    const search = searchIn(list)
    // The one choice offered is the search in force. Parsing it and writing it again gives the
    // same text that was stored, so the value of the option equals the chosen one.
    return search ? [[JSON.stringify(search), wordsOf(search).join(' · ')]] : []
  },
  // The text is parsed and its rules are prepared once per call; the function that comes back is
  // then asked about single documents.
  keeps: chosen => advOk(CO(), JSON.parse(chosen)),
})

/**
 * Sets both lists together. The dialog reads just the list in view, so a search written to one
 * alone would seem lost in the other.
 */
function search(text: string) {
  for (const list of LISTS) listFilter(list, 'adv', text)
}

const advClear = action('advClear', {}, () => {
  search('')
  closeModal()
})

/**
 * The rows of the dialog and the keys `field0` to `text2` follow from this. A further row also
 * needs its default field in `usual`.
 */
const ROWS = [0, 1, 2] as const
type Row = (typeof ROWS)[number]
type Asked = Record<`field${Row}` | `text${Row}`, string> & { hl: string }

const asked = form<Asked>(
  'adv',
  ROWS.flatMap(at => [
    { key: `field${at}`, label: 'Field', options: () => Object.entries(ADV_F).map(([key, { name }]) => [key, name]) },
    { key: `text${at}`, label: 'contains' },
  ]),
)

const advHl = action('advHl', {}, (hl: string) => {
  // The colour has no input among the form's fields, so it is written straight into the draft.
  asked.draft().hl = hl
})

const advGo = action('advGo', {}, () => {
  const draft = asked.read()
  // Empty rows are kept, so that a reopened dialog shows each rule in the row where it was typed;
  // `usedRules` passes over them. A text of mere blanks is trimmed to '' and so counts as empty.
  const rules = ROWS.map(at => ({ field: draft[`field${at}`], text: draft[`text${at}`].trim() }))
  const wanted = { rules, hl: draft.hl }
  // Three empty texts with an `hl` of '' leave nothing out, so '' is stored, just as Clear does.
  search(isActive(wanted) ? JSON.stringify(wanted) : '')
  closeModal(true)
  // The menu bar offers it everywhere.
  if (!['sales', 'purch', 'ebdocs'].includes(S.view)) go(ebOn() ? 'ebdocs' : 'sales')
})

function drawSearch() {
  // `drawColors` is given "any" for '', '' for "none", and otherwise the colour itself. Its clicks
  // go the other way and turn '' into "none", because '' already means any colour in a search.
  const { hl } = asked.draft()
  return html`
    <div class="stack">
      <p>Leave a box empty to ignore it. All filled rules must match.</p>
      ${ROWS.map(at => html`<div class="row">${asked.drawInput(`field${at}`)} <span>contains</span> ${asked.drawInput(`text${at}`)}</div>`)}
      <div class="row">
        <span>Highlight colour:</span>
        <button class="btn" aria-pressed="${String(!hl)}" ${onClick(advHl, '')}>Any</button>
        ${drawColors(hl === 'none' ? '' : hl || 'any', color => onClick(advHl, color || 'none'))}
      </div>
    </div>`
}

export const advSearch = action('advSearch', { view: ['sales', 'purch'] }, () => {
  const { rules, hl } = searchIn(S.view === 'ebdocs' ? 'ebdocs' : 'docs') ?? { rules: [], hl: '' }
  // With no search in force, the three rows start with these fields and empty texts.
  const usual = ['party', 'item', 'ref']
  const draft = ROWS.flatMap(at => [
    [`field${at}`, rules[at]?.field ?? usual[at]],
    [`text${at}`, rules[at]?.text ?? ''],
  ])
  asked.start({ ...Object.fromEntries(draft), hl })
  openModal('Advanced search', drawSearch, {
    start: 'adv-text0',
    footer: () => html`
      ${cancelButton()}
      <button class="btn" ${onClick(advClear)}>Clear</button>
      <button class="btn pri" ${onClick(advGo)}>Search</button>`,
  })
})

export const searchLabel = (list: string) => `Advanced search${searchIn(list) ? ' ●' : ''}`

/** Tells above a list what it is limited to. */
export const drawSought = (list: string) => (): Html | false => {
  const search = searchIn(list)
  return (
    search !== undefined &&
    html`
      <p class="note row">
        <span>Advanced search: <b dir="auto">${wordsOf(search).join(' · ')}</b></span>
        ${search.hl.startsWith('#') && html`<i class="swatch" style="--hl: ${search.hl}"></i>`}
        <button class="btn low" ${onClick(advClear)}>Clear</button>
      </p>`
  )
}

export function install() {
  // Whoever clears one of the lists is done with the search in all of them.
  listClear.wrap(inner => list => {
    // This comes before the clearing itself; lists that hold no documents skip it.
    if (LISTS.includes(list)) search('')
    return inner(list)
  })
}
