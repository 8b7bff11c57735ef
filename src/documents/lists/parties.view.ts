/*
 * Builds the customer and the supplier list from one description and registers a view and a menu
 * entry for each. The two differ in their records, their wording and the function that works out a
 * balance. Both are made when the module loads, so the company and its settings are read through
 * functions at drawing time.
 */
import type { Company } from '../../core/company'
import { html } from '../../core/html'
import { qfmt } from '../../core/money/money'
import { derived } from '../../core/store'
import { custBalance, type Party, suppBalance } from '../../core/trade/parties'
import { list } from '../../core/ui/list/list'
import { CO, money, SET } from '../../core/ui/state'
import { binAct } from '../../shell/bin.view'
import { NAV, VIEWS } from '../../shell/menu.view'

function partyList(of: 'customers' | 'suppliers') {
  const selling = of === 'customers'
  const balance = selling ? custBalance : suppBalance
  // Adds up every party's balance, with credits reducing it: 100, 0 and -20 come to 80. Starting
  // from 0 gives a company without parties a total of 0.
  const total = derived((company: Company) => company[of].reduce((sum, { id }) => sum + balance(company, id), 0))
  return list<Party>({
    key: of,
    title: selling ? 'Customers' : 'Suppliers',
    of,
    // Read at each call, so the list follows when another company is opened.
    rows: () => CO()[of],
    hint: () => `Search name, code, group, phone, ${SET().trnLabel}`,
    columns: [
      { key: 'name', label: 'Name', value: ({ name }) => name, room: 5 },
      { key: 'code', label: 'Code', value: ({ code }) => code, behind: 'name' },
      { key: 'region', label: 'Region', value: ({ region }) => region, behind: 'name' },
      {
        key: 'group',
        label: 'Group',
        value: ({ group }) => group,
        draw: name => html`<span class="pill">${name}</span>`,
        room: 2,
        extra: true,
      },
      { key: 'contact', label: 'Contact', value: ({ contact }) => contact, room: 3 },
      { key: 'email', label: 'Email', value: ({ email }) => email, behind: 'contact' },
      { key: 'phone', label: 'Phone', kind: 'code', value: ({ phone }) => phone },
      { key: 'taxId', label: () => SET().trnLabel, kind: 'code', value: ({ taxId }) => taxId, extra: true },
      { key: 'address', label: 'Address', value: ({ address }) => address, room: 3, extra: true },
      {
        key: 'balance',
        label: selling ? 'They owe' : 'You owe',
        kind: 'money',
        // Worked out from the company by id; the party's record isn't asked for it.
        value: ({ id }) => balance(CO(), id),
        total: true,
      },
    ],
    // Leaves the found rows aside, so the count and the total stay the same while somebody
    // searches.
    summary: (_, all) => html`
      <b>${qfmt(CO(), all.length)}</b> records · total ${selling ? 'receivable' : 'payable'} <b>${money(total(CO()))}</b>`,
    empty: 'No records yet. Add your first one or import from Excel.',
  })
}

export const customers = partyList('customers')
export const suppliers = partyList('suppliers')

export function install() {
  NAV.push(
    {
      k: 'cust',
      n: 'Customers',
      ic: 'C',
      c: '#e11d48',
      sub: 'Customers, balances, credit limits, statements and labels',
    },
    { k: 'supp', n: 'Suppliers', ic: 'S', c: '#7c3aed', sub: 'Suppliers, what you owe and their statements' },
  )
  // Each view has its own way to the bin, opened for its kind of record.
  VIEWS.cust = () => ({ fill: true, acts: [binAct('customers')], html: customers.draw() })
  VIEWS.supp = () => ({ fill: true, acts: [binAct('suppliers')], html: suppliers.draw() })
}
