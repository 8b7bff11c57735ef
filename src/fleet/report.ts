/*
 * Offers a report of what each vehicle cost in a period, a row per vehicle and a foot for the
 * fleet. fleetCost does the counting; here the figures are only put in columns. The cells, the
 * headings and the column numbers of the foot must keep the same order.
 */
import type { Company } from '../core/company'
import { fdate } from '../core/values/dates'
import { r2 } from '../core/values/values'
import type { ReportFilter } from '../reports/filter'
import { amounts, numbers, type Report, texts, totals } from '../reports/report'
import { report } from '../reports/reports'
import { fleetCost } from './log'
import { vehName } from './vehicles'

function costs(company: Company, { from, to }: ReportFilter): Report {
  const rows = company.vehicles.map(vehicle => {
    const { km, litres, kmL, fuel, svc, fines, other, total, perKm } = fleetCost(company, vehicle, { from, to })
    return {
      cells: [vehName(company, vehicle.id), km, litres, kmL && r2(kmL), fuel, svc, fines, other, total, perKm],
      link: { of: 'vehicles' as const, id: vehicle.id },
    }
  })
  // Columns 3 and 9, km / L and cost per km, are left out, since ratios can't be added up.
  const foot = totals(rows, [1, 2, 4, 5, 6, 7, 8])
  const [km, total] = [Number(foot[1]), Number(foot[8])]
  // Weighs vehicles by distance: 300 for 1,000 km and 100 for 3,000 km give 400 / 4,000 = 0.10.
  // Without any km there is no figure.
  foot[9] = km ? total / km : undefined
  return {
    title: `Fleet cost · ${fdate(company, from)} – ${fdate(company, to)}`,
    cols: [
      ...[...texts('Vehicle'), ...numbers('km', 'Litres', 'km / L')],
      ...amounts('Fuel', 'Service & repairs', 'Fines & tolls', 'Insurance & registration', 'Total', 'Cost per km'),
    ],
    rows,
    foot,
    note: 'Amounts = the linked expenses before tax, as in the books. km from odometer readings.',
  }
}

export function install() {
  report({
    key: 'fleetcost',
    group: 'Expenses',
    title: 'Fleet cost per vehicle',
    description: 'Fuel, service, fines, km per litre and cost per km',
    feature: 'fleet',
    build: costs,
  })
}
