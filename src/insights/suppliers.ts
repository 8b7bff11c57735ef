import type { Company } from '../core/company'
import { type Party, partyNamed } from '../core/trade/parties'

const digits = (text = '') => text.replace(/\D/g, '')

/** The supplier whom a document names: by his tax number, or else by his name. */
export function matchSupplier(
  { suppliers }: Company,
  { trn, supplier }: { trn: string; supplier: string },
): Party | undefined {
  const number = digits(trn)
  const registered = number ? suppliers.find(({ taxId }) => digits(taxId) === number) : undefined
  return registered ?? partyNamed(suppliers, supplier)
}
