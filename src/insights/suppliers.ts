import type { Company } from '../core/company'
import { waitingOf } from '../core/kinds/newrecords'
import { type Party, partyNamed } from '../core/trade/parties'

const digits = (text = '') => text.replace(/\D/g, '')

/** The supplier whom a document names: by his tax number, or else by his name. He may still wait for approval. */
export function matchSupplier(
  company: Company,
  { trn, supplier }: { trn: string; supplier: string },
): Party | undefined {
  const number = digits(trn)
  for (const suppliers of [company.suppliers, waitingOf(company, 'suppliers')]) {
    const registered = number ? suppliers.find(({ taxId }) => digits(taxId) === number) : undefined
    const found = registered ?? partyNamed(suppliers, supplier)
    if (found) return found
  }
}
