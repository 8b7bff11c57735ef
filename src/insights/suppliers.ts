import type { Company } from '../core/company'
import type { Party } from '../core/trade/parties'

const digits = (text = '') => text.replace(/\D/g, '')
const plain = (text: string) => text.trim().toLowerCase()

/** The supplier whom a document names: by his tax number, or else by his name. */
export function matchSupplier(
  { suppliers }: Company,
  { trn, supplier }: { trn: string; supplier: string },
): Party | undefined {
  const [number, name] = [digits(trn), plain(supplier)]
  return (
    (number && suppliers.find(({ taxId }) => digits(taxId) === number)) ||
    (name && suppliers.find(party => plain(party.name) === name)) ||
    undefined
  )
}
