import { Refusal } from '../core/access/access'
import { audit } from '../core/audit'
import type { Company } from '../core/company'
import { collection } from '../core/kinds/collections'
import { storeRecord } from '../core/kinds/storing'
import { allBy, byId, put, whole } from '../core/records/records'
import { feature } from '../core/settings/features'
import { T } from '../core/trade/doctypes'
import { live } from '../core/trade/documents'
import { periodEnd, today } from '../core/values/dates'
import { type Figure, gid, num } from '../core/values/values'
import { serialsIn } from '../documents/serials'

feature('svc', { group: 'Selling', label: 'Field service, repairs & warranty' })

/** A machine or device that a customer has. */
export interface ServiceEquipment {
  id: string
  customerId: string
  name: string
  serial: string
  /** When it was sold or installed. */
  installed: string
  /** The last day of its warranty; empty where it has none. */
  warrantyTo: string
  /** Months from one maintenance to the next; 0 where none is planned. */
  every: Figure
  location: string
  /** What was sold, and on which document. */
  itemId: string
  docId: string
  created: string
  /** The last maintenance that older versions noted here: jobs tell of those since. */
  lastService?: string
}

declare module '../core/company' {
  interface Collections {
    svcAssets: ServiceEquipment
  }
}
declare module '../core/stock/items' {
  interface Item {
    /** Months of warranty that it is sold with. */
    warrantyM?: Figure
  }
}

collection('svcAssets', {
  one: 'Equipment',
  many: 'Equipment',
  modules: 'sales stock',
  unbooked: true,
  dates: [],
  refs: ['assetId'],
  tell: ['serial'],
  fixed: ['itemId', 'docId', 'lastService'],
  lacking: { serial: '', installed: '', warrantyTo: '', every: 0, location: '', itemId: '', docId: '', created: '' },
})

export const newEquipment = (): ServiceEquipment => ({
  id: `sa${gid()}`,
  customerId: '',
  name: '',
  serial: '',
  installed: today(),
  warrantyTo: '',
  every: 0,
  location: '',
  itemId: '',
  docId: '',
  created: today(),
})

/** Stores new equipment, or what was changed of some. */
export function assetSave(company: Company, draft: ServiceEquipment, changes: Partial<ServiceEquipment> = draft) {
  if (!byId(company.customers, draft.customerId)) throw new Refusal('Choose the customer', { field: 'customerId' })
  if (!draft.name.trim()) throw new Refusal('Name the equipment', { field: 'name' })
  storeRecord(company, 'svcAssets', draft, changes, asset => {
    const { id, serial } = asset
    if (serial && allBy(company.svcAssets, 'serial', serial).some(other => other.id !== id))
      throw new Refusal(`Serial ${serial} is already registered`, { field: 'serial' })
    asset.every = num(asset.every)
  })
}

/** Registers all that was sold with a serial number and isn't known yet. Answers how much. */
export function assetsFromSales(company: Company): number {
  const found = new Map<string, ServiceEquipment>()
  for (const doc of company.docs) {
    const { id: docId, type, date, partyId } = doc
    if (!partyId || !((T[type]?.sale ?? 0) > 0) || !live(doc)) continue
    for (const { serial: serials, itemId = '', desc } of doc.lines)
      for (const serial of serialsIn(serials)) {
        if (found.has(serial) || allBy(company.svcAssets, 'serial', serial).length) continue
        const item = byId(company.items, itemId)
        const months = num(item?.warrantyM)
        found.set(serial, {
          ...newEquipment(),
          ...{ customerId: partyId, name: desc || item?.name || 'Equipment', serial, installed: date, itemId, docId },
          warrantyTo: months ? periodEnd(date, months) : '',
        })
      }
  }
  if (found.size)
    whole(company, () => {
      put(company, 'svcAssets', [...found.values()])
      audit(company, 'Sold equipment registered', found.size)
    })
  return found.size
}

export const underWarranty = (asset: ServiceEquipment | undefined, date = today()) =>
  Boolean(asset?.warrantyTo) && date <= (asset?.warrantyTo ?? '')
