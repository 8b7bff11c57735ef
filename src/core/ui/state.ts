import { coAllowed, Refusal } from '../access/access'
import type { Company } from '../company'
import { money as moneyText, qfmt } from '../money/money'
import { runEach } from '../records/lists'
import { F as isOn } from '../settings/features'
import { chooseMeta, ST } from '../store'
import { fdate as dateText, ftime as timeText } from '../values/dates'
import type { Html } from '../values/html'

/** What is on the screen besides the data: filters, drafts, selections. Each module adds its own, as optional fields. */
export interface ScreenState {
  /** The open screen. */
  view: string
}
export const S: ScreenState = { view: '' }

/** What stays on the screen when another company opens, because it belongs to none. */
export const KEPT: (keyof ScreenState)[] = ['view']
/** What stays there for whoever signs in next. */
export const SHARED: (keyof ScreenState)[] = []

/** Drops what the screen knows of a company or of a user, so that nobody finds it in another's place. */
export function forgetScreen(kept = KEPT) {
  const state: Partial<ScreenState> = S
  for (const key of Object.keys(S) as (keyof ScreenState)[]) if (!kept.includes(key)) delete state[key]
}

/** The company on the screen. Rules never ask for it: they are told which company they work on. */
export const CO = () => ST.cos[ST.meta.current] as Company
export const SET = () => CO().settings
export const F = (key: string) => isOn(CO(), key)
export const money = (amount: unknown, currency?: string) => moneyText(CO(), amount, currency)
export const fdate = (date: unknown) => dateText(CO(), date)
export const ftime = (moment: string | number | Date, withSeconds?: boolean) => timeText(CO(), moment, withSeconds)

/** "1 entry", "1,200 entries" */
export const counted = (count: number, one: string, many = `${one}s`) =>
  `${qfmt(CO(), count)} ${count === 1 ? one : many}`

/** Texts that change with the company's settings are functions. */
export const wordsOf = <Text extends string | Html>(text: Text | (() => Text)): Text =>
  typeof text === 'function' ? text() : text

/** What follows when a company was opened, created, restored, or took the place of a deleted one. */
export const companyOpened: (() => void)[] = []

/** Shows a company. Nothing of the one before stays on the screen. */
export function openCompany(id: string) {
  if (!coAllowed(id)) throw new Refusal('Your user cannot open this company')
  if (!ST.cos[id]) throw new Refusal('This company is no longer there')
  if (id !== ST.meta.current) chooseMeta({ current: id })
  forgetScreen()
  runEach(companyOpened)
}
