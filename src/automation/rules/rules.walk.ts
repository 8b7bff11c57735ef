import type { Company } from '../../core/company'
import { newRule, storeRule } from './rules'
import { autoRun } from './run'

/** The run ends before it answers: without a service there are no e-mails to wait for. */
export default function addRules(company: Company) {
  for (const rule of [
    { when: 'overdue', n: 1 },
    { when: 'lowstock', do: 'task' },
    { when: 'quote', n: 1 },
  ] as const) {
    const draft = { ...newRule(), name: rule.when, ...rule }
    storeRule(company, draft, draft)
  }
  void autoRun(company, { mail: {}, saved: async () => {} })
}
