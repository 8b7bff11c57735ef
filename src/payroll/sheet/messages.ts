/*
 * Builds the text that tells an employee of his salary. The company's own text for a language
 * comes before the standard one, its placeholders are filled in, and the chosen languages are
 * joined with an empty line between them.
 */
import type { Company } from '../../core/company'
import { money } from '../../core/money/money'
import type { Employee } from '../../core/staff'
import { monthText } from '../../core/values/dates'

// What an employee is told when his salary was paid.

export const MSG_LANGS = { en: 'English', ur: 'Urdu', ar: 'Arabic' } as const
export type MsgLang = keyof typeof MSG_LANGS

declare module '../../core/staff' {
  interface PayrollSettings {
    /** The company's own texts, and the languages that a message has. */
    msg?: Readonly<Partial<Record<MsgLang, string>>>
    msgLangs?: readonly MsgLang[]
  }
}

const DEF_MSG: Readonly<Record<MsgLang, string>> = {
  en: 'Dear {name}, your salary for {month} of {amount} has been transferred. Thank you. – {company}',
  ur: 'محترم {name}، آپ کی {month} کی تنخواہ {amount} منتقل کر دی گئی ہے۔ شکریہ – {company}',
  ar: 'عزيزي {name}، تم تحويل راتبك عن شهر {month} بمبلغ {amount}. شكراً لك – {company}',
}

export const msgText = ({ settings }: Company, lang: MsgLang) => settings.payroll.msg?.[lang] ?? DEF_MSG[lang]

export const msgLangs = ({ settings }: Company): readonly MsgLang[] =>
  settings.payroll.msgLangs ?? (Object.keys(MSG_LANGS) as MsgLang[])

/** In all languages that the company chose, one below the other. */
export function salaryMsg(company: Company, { name, code }: Employee, amount: number, month: string): string {
  // The keys are the placeholders that a text can use, so a new one needs just an entry here.
  const values: Readonly<Record<string, string>> = {
    name,
    code,
    month: monthText(month),
    company: company.settings.name,
    amount: money(company, amount),
  }
  // An unknown placeholder stays as written. Object.hasOwn keeps names that every object inherits,
  // such as {constructor}, from counting as known. As a function gives the replacement, a “$” in a
  // name has no special meaning.
  const fill = (text: string) =>
    text.replace(/\{(\w+)\}/g, (token, key) => (Object.hasOwn(values, key) ? (values[key] ?? '') : token))
  return msgLangs(company)
    .map(lang => fill(msgText(company, lang)))
    .join('\n\n')
}
