import type { Collections, Company } from '../company'
import { derived } from './derived'
import { differences, FEW, follows, refiled } from './lists'
import { snapshot } from './noticed'
import { byId } from './records'

/**
 * The records of a list that pass a test, in their order. After a change, only those are tested that came, and those
 * that `touches` names: where the test follows from other lists, too.
 */
export function recordsThat<N extends keyof Collections>(
  name: N,
  fits: (record: Collections[N], company: Company) => unknown,
  touches: (company: Company, before: Company) => Iterable<Collections[N] | undefined> = () => [],
) {
  type Row = Collections[N] & { readonly id: string }
  interface Found {
    rows: readonly Row[]
    before: Company
  }
  const allOf = (company: Company) => company[name] as unknown as readonly Row[]
  const known = derived((company, last?: Found): Found => {
    const all = allOf(company)
    const before = snapshot(company)
    const changed = last && [...differences(allOf(last.before), all), ...touches(company, last.before)]
    if (!changed || changed.length > FEW) return { rows: all.filter(row => fits(row, company)), before }
    const ids = new Set(changed.map(row => row?.id))
    const came = [...ids].flatMap(id => byId(all, id) ?? []).filter(row => fits(row, company))
    const rows = refiled(
      last.rows,
      changed as Row[],
      came,
      (other, row) => all.lastIndexOf(other) > all.lastIndexOf(row),
    )
    follows(last.rows, rows, [...changed, ...came])
    return { rows, before }
  })
  return (company: Company): readonly Collections[N][] => known(company).rows
}
