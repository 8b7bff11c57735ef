/*
 * Lets somebody tick parties in a list, choose a label sheet and who gets a label, and make a PDF
 * of them. Ticks are kept in the screen state and shared by the list column and the dialog.
 * Opening the dialog fills its form from the stored settings; its main button reads the form,
 * picks the parties, stores sheet and border, closes the dialog and prints.
 */
import { Refusal, refusal } from '../core/access/access'
import { shortFor } from '../core/language/language'
import { changeSettings } from '../core/settings/changesettings'
import { firstSettings } from '../core/settings/settings'
import { partyList, type Side } from '../core/trade/doctypes'
import type { Party } from '../core/trade/parties'
import { action, CHECKED, onChange, onClick, ROW } from '../core/ui/actions'
import { closeModal, mainButton, openModal } from '../core/ui/dialogs'
import { form } from '../core/ui/forms/form'
import { textsIn } from '../core/ui/forms/options'
import type { Column } from '../core/ui/list/columns'
import { htmlToPDF } from '../core/ui/output/pdf'
import { CO, S, SET } from '../core/ui/state'
import { html } from '../core/values/html'
import type { Figure } from '../core/values/values'
import { LBL_SHEETS, lblPages } from './labels'

declare module '../core/settings/settings' {
  interface Settings {
    /** How address labels were printed last. */
    lblCfg: { sheet: string; border: boolean }
  }
}
firstSettings({ lblCfg: { sheet: LBL_SHEETS[0].id, border: false } })

declare module '../core/ui/state' {
  interface ScreenState {
    /** Parties that were ticked for labels. */
    labelSel?: Record<string, boolean>
  }
}

/**
 * Unticking leaves an entry with false behind, so the value is compared and not just the presence
 * of the id.
 */
const isTicked = ({ id }: Party) => S.labelSel?.[id] === true

/**
 * Makes a new object instead of changing the old one; the other ticks are carried over.
 */
const labelTick = action('labelTick', {}, (id: string, on: boolean) => {
  S.labelSel = { ...S.labelSel, [id]: on }
})

/** Ticks parties for address labels. */
export const labelColumn = (side: Side): Column<Party> => ({
  key: 'label',
  label: () => shortFor('Label', 'Labels'),
  kind: 'code',
  value: isTicked,
  draw: (_, party) => html`
    <input type="checkbox" id="label-${side}-${party.id}" aria-label="Address label for ${party.name}" ${isTicked(party) && 'checked'}
      ${onChange(labelTick, ROW, CHECKED)}>`,
  unsought: true,
  control: true,
})

interface Choices {
  sheet: string
  who: string
  start: Figure
  border: boolean
}

/** Who may get a label: value and words. */
function circles(side: Side): (readonly [value: string, words: string])[] {
  // Counts ticks among the parties of this side that are still there, so ids left in the screen
  // state from elsewhere do not add to the number.
  const parties = CO()[partyList(side)]
  const ticked = parties.filter(isTicked).length
  return [
    ...(ticked ? [['ticked', `Ticked rows (${ticked})`] as const] : []),
    ['all', `All (${parties.length})`],
    ...textsIn(parties, 'group').map(name => [`g:${name}`, `Group: ${name}`] as const),
  ]
}

/**
 * A group arrives as "g:Trade", and slice(2) leaves "Trade". The prefix keeps a group that is
 * itself called "all" or "ticked" apart from those two choices.
 */
const isIn = (circle: string, party: Party) =>
  circle === 'all' || (circle === 'ticked' ? isTicked(party) : party.group?.trim() === circle.slice(2))

/**
 * Can stand above formFor because function declarations are hoisted; as an arrow function in a
 * const, formFor would not be ready yet.
 */
const choices = { c: formFor('c'), s: formFor('s') }

function formFor(side: Side) {
  return form<Choices>(`labels${side}`, [
    {
      key: 'sheet',
      label: 'Label sheet',
      options: () => LBL_SHEETS.map(({ id, name }) => [id, name] as const),
      width: 'full',
    },
    { key: 'who', label: 'Who', options: () => circles(side), width: 'wide' },
    { key: 'start', label: 'Start at label no.', kind: 'number' },
    { key: 'border', label: 'Draw a thin border (for plain paper)', kind: 'checkbox', width: 'full' },
  ])
}

const PRINT = (side: Side) => ({ right: 'print', view: side === 'c' ? 'cust' : 'supp' }) as const

/**
 * Parties are picked from the list as it is when the button is pressed, not as it was when the
 * dialog opened.
 */
const lblGo = action('lblGo', PRINT, async (side: Side) => {
  const { sheet: id, who, start, border } = choices[side].read()
  // An id that no sheet has falls back to the first sheet, and the id stored below is that of the
  // sheet really used.
  const sheet = LBL_SHEETS.find(sheet => sheet.id === id) ?? LBL_SHEETS[0]
  const parties = CO()[partyList(side)].filter(party => isIn(who, party))
  // Comes before settings are stored and the dialog is closed, so an empty choice changes nothing.
  if (!parties.length) throw new Refusal('No records to print')
  // Whoever only looks at the company changes nothing in it.
  if (!refusal({ edit: 'set' })) changeSettings(CO(), { lblCfg: { sheet: sheet.id, border } })
  closeModal(true)
  await htmlToPDF(lblPages(parties, sheet, start, border), 'address-labels.pdf', { paper: sheet.paper })
})

export const labelsPDF = action('labelsPDF', PRINT, (side: Side) => {
  const { sheet, border } = SET().lblCfg
  // The first circle is "ticked" if there are ticks and "all" otherwise. The start goes back to 1
  // each time, since just sheet and border are remembered.
  choices[side].start({ sheet, border, who: circles(side)[0]?.[0] ?? 'all', start: 1 })
  const draw = () => html`
    <div class="stack">
      <p>Prints on ready-cut label sheets. Print at <b>100 % / actual size</b> (not “fit to page”).</p>
      ${choices[side].draw()}
      <p class="muted small">Start at label no.: Skip labels already used on a part sheet</p>
    </div>`
  openModal('Print address labels', draw, { nofocus: true, footer: mainButton('Make PDF', onClick(lblGo, side)) })
})
