/*
 * Makes the sample customers, suppliers and salespersons. The position of a row gives a party its
 * id, and other sample files name parties by these ids, `cu2` or `su0` for instance, so the rows
 * must keep their order. `party` fills in what both kinds share, and its two callers add terms,
 * discount and tax number.
 */
import type { Party } from '../trade/parties'
import type { Salesperson } from '../trade/salespersons'

// Nobody has these telephone numbers, and no mail reaches a domain that ends in ".example".

type CustomerRow = [
  ...[name: string, contact: string, email: string, region: string],
  ...[group: string, disc: number, priceList: string, creditLimit: number],
]
/**
 * `pl1` and `pl2` are ids of price lists in the sample settings and must match them.
 */
const CUSTOMERS: CustomerRow[] = [
  ['Zarqan Contracting LLC', 'Omar Haddad', 'omar@zarqan.example', 'Dubai', 'Contractors', 0, 'pl2', 150000],
  ['Marsavel Trading LLC', 'Priya Menon', 'priya@marsavel.example', 'Sharjah', 'Wholesale', 2, 'pl1', 80000],
  ['Dhowbridge Supplies LLC', 'Yusuf Karimi', 'yusuf@dhowbridge.example', 'Ajman', 'Wholesale', 5, 'pl1', 60000],
  ['Handy Nook Hardware', 'Grace Mendoza', 'grace@handynook.example', 'Sharjah', 'Retail', 0, '', 30000],
  ['Falajstone Interiors LLC', 'Daniel Okoro', 'daniel@falajstone.example', 'Abu Dhabi', 'Contractors', 0, '', 40000],
]

type SupplierRow = [
  ...[name: string, contact: string, email: string, region: string],
  ...[group: string, terms: number, taxId: string],
]
/**
 * The tax numbers written out here contain the number of the supplier's code: 100999020100003 has
 * the 201 of `S-201`.
 */
const SUPPLIERS: SupplierRow[] = [
  ['Torqline Power Tools LLC', 'Anil Thomas', 'anil@torqline.example', 'Dubai', 'Tools', 30, '100999020100003'],
  ['Hadidwerk Steel Works LLC', 'Samir Aziz', 'samir@hadidwerk.example', 'Sharjah', 'Metal', 30, '100999020200003'],
  ['Nahrwatt Electricity & Water', 'Customer care', 'care@nahrwatt.example', 'Dubai', 'Utilities', 15, ''],
]

/** What customers and suppliers have in common; `n` keeps their codes, telephones and boxes apart. */
const party = (
  id: string,
  code: string,
  n: number,
  who: Pick<Party, 'name' | 'contact' | 'email' | 'group'>,
  region: string,
) => ({
  ...who,
  id,
  code: `${code}-${n}`,
  phone: `+971 4 000 0${n}`,
  address: `PO Box 999${n}\n${region}, United Arab Emirates`,
  region,
  notes: '',
  openBal: 0,
})

/**
 * Customers count from 101 and suppliers from 201, so a hundred customers fit before their
 * telephones and boxes meet those of the suppliers.
 */
export const customers = (): Party[] =>
  CUSTOMERS.map(([name, contact, email, region, group, disc, priceList, creditLimit], i) => {
    // The first customer gets 100999010100003, and its first ten digits, 1009990101, become the
    // `endpoint`. The length of fifteen digits holds as long as `101 + i` has three.
    const taxId = `1009990${101 + i}00003`
    return {
      ...party(`cu${i}`, 'C', 101 + i, { name, contact, email, group }, region),
      ship: '',
      ship2: '',
      ship3: '',
      terms: 15,
      disc,
      priceList,
      creditLimit,
      taxId,
      vatTreat: 'registered',
      endpoint: taxId.slice(0, 10),
    }
  })

export const suppliers = (): Party[] =>
  SUPPLIERS.map(([name, contact, email, region, group, terms, taxId], i) => ({
    ...party(`su${i}`, 'S', 201 + i, { name, contact, email, group }, region),
    taxId,
    terms,
    disc: 0,
  }))

/**
 * The recurring invoice for helmets names `sp1`, so these ids must stay.
 */
export const salespersons = (): Salesperson[] => [
  { id: 'sp0', name: 'Nadia Farouk', phone: '+971 50 000 0301', email: 'nadia@crescent.example', commission: 3 },
  { id: 'sp1', name: 'Rahul Iyer', phone: '+971 50 000 0302', email: 'rahul@crescent.example', commission: 2.5 },
]
