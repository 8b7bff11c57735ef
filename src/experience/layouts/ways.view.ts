import { mayClick, onClick } from '../../core/ui/actions'
import { picture } from '../../core/ui/icons'
import { type Html, html } from '../../core/values/html'
import { moduleOf } from '../../documents/access.view'
import { newDoc } from '../../documents/editor/draft.view'
import { expModal } from '../../finance/expenses/expense.view'
import { goToStaff } from '../../payroll/screens/staff.view'
import { go, mayOpen } from '../../shell/menu/menu.view'

/** Somewhere to go, or something to begin. */
export interface Way {
  label: string
  on: Html
  /** The screen that it belongs to: who can't open that doesn't see it. */
  of: string
  /** A character: `picture` draws it. */
  ic: string
  color?: string
  /** A count or an amount, in place of the picture. */
  figure?: string
  note?: string | false
}

export const toScreen = (of: string, ic: string, label: string): Way => ({ of, ic, label, on: onClick(go, of) })
export const toWrite = (type: string, ic: string, label: string): Way => ({
  of: moduleOf(type),
  ic,
  label,
  on: onClick(newDoc, type),
})
export const toStaff = (of: 'hr' | 'payroll', tab: string, ic: string, label: string): Way => ({
  of,
  ic,
  label,
  on: onClick(goToStaff, tab),
})
export const toSpend = (): Way => ({ of: 'exp', ic: '💸', label: 'Expense', on: onClick(expModal) })

export const openWays = (ways: readonly (Way | false)[]): Way[] =>
  ways.filter((way): way is Way => way !== false && mayOpen(way.of) && mayClick(way.on))

/** Large buttons side by side. `steps` follow each other. */
export const drawWays = (ways: readonly (Way | false)[], look: 'steps' | '' = '') => html`
  <div class="tasks ${look}">${openWays(ways).map(
    ({ label, on, ic, color, figure, note }) => html`
      <button class="task" style="${color && `--c: ${color}`}" ${on}>
        ${figure ? html`<b>${figure}</b>` : html`<i>${picture(ic)}</i>`}<span dir="auto">${label}</span>${note && html`<small>${note}</small>`}
      </button>`,
  )}</div>`
