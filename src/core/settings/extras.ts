import type { Company } from '../company'
import { choose } from '../records/records'
import type { Figure } from '../values/values'
import { firstSettings } from './settings'

/** Where things stand on the bank's cheque, in millimetres from its upper left corner: the baseline of a text begins there. */
export interface ChequeLayout {
  /** Width and height of the cheque. */
  w: Figure
  h: Figure
  dateX: Figure
  dateY: Figure
  payX: Figure
  payY: Figure
  wordsX: Figure
  wordsY: Figure
  amtX: Figure
  amtY: Figure
  /** Whether cheques are crossed, unless somebody says otherwise. */
  acPayee: boolean
}

/** What the everyday tools propose. */
export interface ToolSettings {
  /** Of a trip, for each kilometre. */
  mileRate: Figure
  /** Interest on late payments: percent a year, and the days after the due date for which there is none. */
  intRate: Figure
  intGrace: Figure
  chq: ChequeLayout
}

declare module './settings' {
  interface Settings {
    extras: ToolSettings
  }
}
firstSettings({
  extras: {
    mileRate: 0.5,
    intRate: 12,
    intGrace: 0,
    chq: {
      ...{ w: 178, h: 84, dateX: 132, dateY: 12, payX: 24, payY: 27, wordsX: 24, wordsY: 37, amtX: 140, amtY: 46 },
      acPayee: true,
    },
  },
})

/** Keeps what somebody chose in a tool. Whoever may use it may do so. */
export const xset = (company: Company, changes: Partial<ToolSettings>) =>
  choose(company, { extras: { ...company.settings.extras, ...changes } })
