import { companyOf, grpMembers } from '../../books/group/group'
import { currentUser } from '../../core/access/access'
import { isPrepared, workAhead } from '../../core/records/ahead'
import { kept } from '../../core/records/kept'
import { JV_VER, ST } from '../../core/store'
import { type Field, storedForm } from '../../core/ui/forms/form'
import { renderSoon } from '../../core/ui/page'
import { CO, KEPT, S } from '../../core/ui/state'
import { today } from '../../core/values/dates'
import { PERIODS, type PeriodKey, periodOf } from '../../core/values/periods'
import { COST_CENTRE, filled, isOffered, type ReportFilter, type ReportPick } from '../filter'
import { COMPARISON, CURRENCY, ENTITY, GROUP, PICKS } from './choice'

/** What somebody chose on the Insights screen. */
interface InsightsState extends ReportFilter {
  preset: PeriodKey | 'custom'
}

declare module '../../core/ui/state' {
  interface ScreenState {
    bi?: Partial<InsightsState>
  }
}
KEPT.push('bi')

const OFFERED = ['month', 'last', 'q', 'year', 'lyear'] as const

/** Here, figures needn't be compared with anything. */
const COMPARED = { ...COMPARISON, all: 'No comparison' }
const CHOICES = PICKS.map(pick => (pick === COMPARISON ? COMPARED : pick))

export function biState(): InsightsState {
  const { preset = 'year', ...chosen } = { cmp: 'ly', ...S.bi }
  const days = preset === 'custom' ? {} : periodOf(CO(), preset)
  return { preset, ...filled(CO(), { ...chosen, ...days }, CHOICES) }
}

const pickField = (pick: ReportPick, label = pick.label): Field<InsightsState> => ({
  key: pick.key,
  label,
  options: () => [...(pick.all ? [['', pick.all] as const] : []), ...(pick.options?.(CO()) ?? [])],
  when: ({ ent }) => isOffered(CO(), pick) && !(pick === COST_CENTRE && ent === GROUP),
})

const isCustom = ({ preset }: InsightsState) => preset === 'custom'

export const drawChoice = storedForm<InsightsState>(
  'bi',
  [
    {
      key: 'preset',
      label: 'Period',
      options: () => [...OFFERED.map(key => [key, PERIODS[key]] as const), ['custom', 'Custom']],
    },
    { key: 'from', label: 'From', kind: 'date', when: isCustom },
    { key: 'to', label: 'To', kind: 'date', when: isCustom },
    pickField(COMPARED),
    pickField(ENTITY),
    pickField(COST_CENTRE, 'Branch / department'),
    pickField(CURRENCY),
  ],
  biState,
  changes => {
    // Own days begin with those that are shown.
    S.bi = { ...biState(), ...changes, ...(changes.ent === GROUP && { cc: '' }) }
  },
)

/** An answer to what is chosen, which stays until something else is, or anything changes in any company. */
export function answering<Answer>(make: (choice: InsightsState) => Answer) {
  const answer = kept<Answer>()
  return () => {
    const choice = biState()
    const from = [CO(), JV_VER, today(), currentUser(), JSON.stringify(choice)]
    return answer(from, () => make(choice))
  }
}

/** So many documents can be gone through before anybody notices. */
const FEW = 3000
const read = new WeakSet<object>()

/** Whether figures of companies are there at once. Otherwise they are worked out, and then the screen is drawn again. */
export function areReady(ids: readonly string[]): boolean {
  const left = ids
    .map(companyOf)
    .filter(company => company.docs.length > FEW && !(isPrepared(company) && (company === CO() || read.has(company))))
  for (const company of left.filter(isPrepared))
    void workAhead(company).finally(() => {
      read.add(company)
      renderSoon()
    })
  return !left.length
}

/** The companies whose figures are shown. */
export const shownCompanies = ({ ent }: InsightsState) => (ent === GROUP ? grpMembers() : [ent || ST.meta.current])
