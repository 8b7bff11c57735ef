/*
 * Describes what a company does with personal data and who helps with it, and turns that into a
 * privacy notice. The descriptions are not stored: ropaDefault and subprocessors build their rows
 * at each call from the settings, the cloud link, the document readers and the carriers found in
 * the documents. privacyNotice reads both and joins them into plain text, so a changed setting
 * shows in the table and in the notice the next time they are built.
 */
import type { Company } from '../core/company'
import { inText } from '../core/kinds/collections'
import { derived } from '../core/records/derived'
import { CLOUD } from '../core/serverlink'
import { firstSettings } from '../core/settings/settings'
import { dsrDays, leadYears, retentionYears } from './settings'

declare module '../core/settings/settings' {
  interface Settings {
    /** Others who work with the company's data: name, what they do, and where. */
    subprocs: readonly (readonly [name: string, role: string, region: string])[]
  }
}
// subprocessors spreads this list without a check, so it has to start as an array.
firstSettings({ subprocs: [] })

/** A use of personal data, as the law wants it written down. */
export interface ProcessingRecord {
  /**
   * Heading of the record on the screen; the other fields are listed under it.
   */
  act: string
  purpose: string
  /**
   * Several grounds are parted by exactly '; ', since privacyNotice splits there to name each
   * once.
   */
  basis: string
  data: string
  people: string
  keep: string
  /**
   * NOBODY where the data goes to no one; privacyNotice leaves out exactly that text.
   */
  to: string
  transfer: string
}

/**
 * A link with an empty url counts as no link.
 */
const isLinked = () => Boolean(CLOUD()?.url)

/** Each tells whether documents go to a service outside that reads them. */
export const documentReaders: (() => boolean)[] = []
/**
 * With no reader entered the answer is false. A single one that says yes is enough to add the AI
 * record and its provider.
 */
const readsWithAI = () => documentReaders.some(reads => reads())

/** What the company does with personal data, as far as the program knows. */
export function ropaDefault(company: Company): ProcessingRecord[] {
  // With 7 years, billing reads '7 years after the last entry' and payroll '7 years after
  // leaving'. Leads follow a period of their own, leadYears.
  const years = retentionYears(company)
  const { country } = company.settings
  return [
    {
      act: 'Billing and accounting',
      purpose: 'Invoices, payments, tax records',
      basis: 'Contract; legal obligation (tax law)',
      data: 'Names, addresses, tax numbers, contact details, amounts',
      people: 'Customers, suppliers',
      keep: `${years} years after the last entry`,
      to: `Tax authority on request${isLinked() ? '; Supabase (hosting)' : ''}`,
      transfer: isLinked() ? 'Depends on the Supabase region you chose' : 'None – kept on this computer',
    },
    {
      act: 'Payroll and HR',
      purpose: 'Pay salaries, social insurance, legal HR records',
      basis: 'Contract; legal obligation',
      data: 'Identity, ID / passport numbers, bank, salary, attendance',
      people: 'Employees',
      keep: `${years} years after leaving`,
      to: 'Banks / exchange houses (salary files), social-insurance bodies',
      transfer: isLinked() ? 'Depends on the Supabase region' : 'None',
    },
    {
      act: 'Leads and marketing',
      purpose: 'Follow up enquiries, send offers when allowed',
      basis: 'Consent or legitimate interest – check your law',
      data: 'Name, phone, e-mail, notes',
      people: 'Prospects',
      keep: `${leadYears(company)} years without activity`,
      to: NOBODY,
      transfer: 'None',
    },
    ...(readsWithAI()
      ? [
          {
            act: 'Reading supplier documents with AI',
            purpose: 'Fill bills from photos / scans',
            basis: 'Legitimate interest',
            data: 'Supplier invoices (may hold names)',
            people: 'Suppliers',
            keep: 'Not kept by Quarlo after reading',
            to: 'Anthropic (Claude API)',
            transfer: `Yes – outside ${country || 'AE'} (USA)`,
          },
        ]
      : []),
  ]
}

/**
 * Stands below ropaDefault, which reads it when called and not while the module loads. A call
 * before this line has run would throw.
 */
const NOBODY = '—'

/** Who has carried e-invoices. */
const carriers = derived(({ docs }: Company) => [...new Set(docs.flatMap(({ einv }) => einv?.via ?? []))])

/** Others who work with the company's data. */
export function subprocessors(company: Company): readonly { name: string; role: string; region: string }[] {
  // Providers known to the program come first, the company's own subprocs last. Each is a tuple of
  // name, role and region, in that order, until the final map names the parts; a tuple in another
  // order would mix them up unnoticed. An empty dataRegion is replaced by the text that asks for
  // it.
  const { subprocs, dataRegion } = company.settings
  const unknown = 'Region chosen when the project was made – record it in Settings → Privacy'
  return [
    ...(isLinked() ? [['Supabase Inc.', 'Database hosting for the web portal', dataRegion || unknown] as const] : []),
    ...(readsWithAI()
      ? [['Anthropic PBC', 'Reading photos / scans of supplier documents (only when you press Read)', 'USA'] as const]
      : []),
    ...carriers(company).map(name => [name, 'Delivering e-invoices', 'See your contract with them'] as const),
    ...subprocs,
  ].map(([name, role, region]) => ({ name, role, region }))
}

/**
 * Keeps the order of first appearance and merges equal texts only: 'Contract', 'legal obligation
 * (tax law)', 'Contract', 'legal obligation' become 'Contract; legal obligation (tax law); legal
 * obligation'.
 */
const distinct = (texts: readonly string[]) => [...new Set(texts)].join('; ')

/** What the company tells people about their data, to begin with. */
export function privacyNotice(company: Company): string {
  // An empty email leaves a placeholder in brackets in the notice, while an empty phone drops the
  // words about calling.
  const { name, email, phone } = company.settings
  const records = ropaDefault(company)
  const others = subprocessors(company).map(({ name, role }) => `${name} (${role})`)
  return [
    `Privacy notice – ${name}`,
    '',
    `Why we use personal data: ${distinct(records.map(({ purpose }) => inText(purpose)))}.`,
    `Legal basis: ${distinct(records.flatMap(({ basis }) => basis.split('; ')))}.`,
    `How long we keep it: business records for ${retentionYears(company)} years.`,
    `Who receives it: ${distinct(records.map(({ to }) => to).filter(to => to !== NOBODY))}.`,
    ...(others.length ? [`Service providers: ${others.join('; ')}.`] : []),
    `Your rights: you can ask for a copy of your data, its correction, export or deletion, and object to marketing. ` +
      `Write to ${email || '[your e-mail]'}${phone && ` or call ${phone}`}. We answer within ${dsrDays(company)} days. ` +
      'You can also complain to the data-protection authority.',
    '',
    '(This text is a template made by Quarlo. Check it against the law that applies to you.)',
  ].join('\n')
}

/** A table as other programs read it: every field stands in quotes. */
export const csvOf = (rows: readonly (readonly string[])[]) =>
  `\uFEFF${rows.map(row => row.map(text => `"${text.replaceAll('"', '""')}"`).join(',')).join('\r\n')}`
