/*
 * Prints Arabic beside the English words of papers for companies that have `bilingualFull` on.
 * `install` adds one pass to `paperPasses`. That pass completes the title of a paper and wraps its
 * `caption` function, so each label drawn through `caption` afterwards is looked up in the table
 * here. Labels that the table doesn't know are printed as before.
 */
import type { Company } from '../core/company'
import { firstSettings } from '../core/settings/settings'
import { T } from '../core/trade/doctypes'
import { html } from '../core/values/html'
import { type Paper, paperPasses } from './paper'

/**
 * Merges the field into the shared `Settings` type. This exists for the type checker only; the
 * value itself comes from `firstSettings` below.
 */
declare module '../core/settings/settings' {
  interface Settings {
    /** Whether papers say everything in Arabic, too, and not only their title and total. */
    bilingualFull: boolean
  }
}
firstSettings({ bilingualFull: false })

/** What papers say in Arabic. The words of titles stand beside the types of documents. */
const ARABIC: Record<string, string> = {
  'no.': 'الرقم',
  'invoice no.': 'رقم الفاتورة',
  'invoice no': 'رقم الفاتورة',
  'invoice #': 'رقم الفاتورة',
  'note no': 'رقم الإشعار',
  'order no': 'رقم الطلب',
  'do no': 'رقم إشعار التسليم',
  'p.o. no.': 'رقم أمر الشراء',
  'purchase order no': 'رقم أمر الشراء',
  'original invoice': 'الفاتورة الأصلية',
  reference: 'المرجع',
  ref: 'المرجع',
  date: 'التاريخ',
  'invoice date': 'تاريخ الفاتورة',
  'due date': 'تاريخ الاستحقاق',
  'shipping date': 'تاريخ الشحن',
  'delivery date': 'تاريخ التسليم',
  'valid until': 'صالح حتى',
  terms: 'الشروط',
  'payment terms': 'شروط الدفع',
  'payment term': 'شروط الدفع',
  'shipping term': 'شروط الشحن',
  salesperson: 'مندوب المبيعات',
  'sales rep.': 'مندوب المبيعات',
  project: 'المشروع',
  currency: 'العملة',

  'bill to': 'فاتورة إلى',
  'ship to': 'الشحن إلى',
  customer: 'العميل',
  supplier: 'المورّد',
  trn: 'الرقم الضريبي',
  'trn no': 'الرقم الضريبي',
  'customer trn': 'الرقم الضريبي للعميل',
  'company reg. no': 'رقم السجل التجاري',
  tel: 'هاتف',
  fax: 'فاكس',
  email: 'البريد الإلكتروني',
  website: 'الموقع الإلكتروني',

  code: 'الرمز',
  item: 'الصنف',
  description: 'الوصف',
  'item & description': 'الصنف والوصف',
  'item / description': 'الصنف والوصف',
  'batch / exp.': 'الدفعة / الصلاحية',
  godown: 'المستودع',
  unit: 'الوحدة',
  weight: 'الوزن',
  qty: 'الكمية',
  quantity: 'الكمية',
  rate: 'النسبة',
  price: 'السعر',
  'price inc tax': 'السعر شامل الضريبة',
  'unit price': 'سعر الوحدة',
  disc: 'الخصم',
  'disc %': 'الخصم %',
  discount: 'الخصم',
  vat: 'الضريبة',
  tax: 'الضريبة',
  'item tax': 'الضريبة',
  'vat %': 'الضريبة %',
  'tax %': 'الضريبة %',
  'tax amt': 'مبلغ الضريبة',
  'tax amount': 'مبلغ الضريبة',
  'vat amount': 'مبلغ الضريبة',
  amount: 'المبلغ',
  net: 'الصافي',
  'net amount': 'المبلغ الصافي',

  'sub total': 'المجموع الفرعي',
  'sub-total': 'المجموع الفرعي',
  subtotal: 'المجموع الفرعي',
  shipping: 'الشحن',
  'freight / delivery': 'الشحن والتوصيل',
  rounding: 'التقريب',
  total: 'الإجمالي',
  'total (aed)': 'الإجمالي (درهم)',
  'total (inc tax)': 'الإجمالي شامل الضريبة',
  'grand total': 'الإجمالي الكلي',
  'total qty': 'إجمالي الكمية',
  'total weight': 'إجمالي الوزن',
  paid: 'المدفوع',
  'amount paid': 'المبلغ المدفوع',
  balance: 'الرصيد',
  'balance due': 'الرصيد المستحق',
  'deposit required': 'الدفعة المقدمة',
  'amount in words': 'المبلغ كتابةً',
  'total in words': 'الإجمالي كتابةً',

  'tax category': 'فئة الضريبة',
  taxable: 'الخاضع للضريبة',
  'taxable amount': 'المبلغ الخاضع للضريبة',
  standard: 'النسبة الأساسية',
  'zero-rated': 'نسبة الصفر',
  exempt: 'معفى',
  'out of scope': 'خارج النطاق',
  'reverse charge': 'احتساب عكسي',

  notes: 'ملاحظات',
  reason: 'السبب',
  'terms & conditions': 'الشروط والأحكام',
  'bank details': 'البيانات البنكية',
  'scan to pay': 'امسح للدفع',
  signature: 'التوقيع',
  'authorised signature': 'التوقيع المعتمد',
  'authorized signature': 'التوقيع المعتمد',
  'authorised signatory': 'المفوّض بالتوقيع',
  'received by': 'المستلم',
  'prepared by': 'أعدّه',
  stamp: 'الختم',
  'company stamp': 'ختم الشركة',
  page: 'صفحة',
}

/** What a label means in Arabic, whatever it says in brackets: a currency, for one. */
function inArabic(label: string): string | undefined {
  // "Invoice No:" is looked up as "invoice no". Keys of the table must therefore be in lower case
  // and without a colon at the end, or they are never found.
  const plain = label.trim().replace(/:$/, '').toLowerCase()
  // The whole label goes first, because some entries have brackets of their own: "Total (AED)"
  // finds "total (aed)", while "Total (USD)" finds nothing and falls back to "total".
  return ARABIC[plain] ?? ARABIC[plain.replace(/ \([^)]*\)$/, '')]
}

const bilOn = ({ settings }: Company) => settings.bilingualFull

/** Writes the Arabic words beside the paper's own. Its title and total may have them already. */
function addArabic(paper: Paper) {
  // `caption` is taken out before it is replaced. The new function calls this earlier one; if it
  // called `paper.caption`, it would call itself without end.
  const { company, doc, title, caption } = paper
  if (!bilOn(company)) return
  // Arabic that the title already has wins, then that of the document type. `||` lets an empty
  // text fall through, too, and an unknown type ends with an empty one.
  paper.title = { ...title, ar: title.ar || (T[doc.type]?.ar ?? '') }
  paper.caption = text => {
    // The lookup sees the label as it arrives. If a layout has wrapped this function and renamed
    // "Qty" to "Total", the Arabic is that of "Total".
    const arabic = inArabic(text)
    return arabic ? html`${caption(text)} <span class="also" lang="ar" dir="rtl">${arabic}</span>` : caption(text)
  }
}

/**
 * Call it once: a second pass would wrap `caption` again and print the Arabic of a label twice.
 */
export function install() {
  paperPasses.push(addArabic)
}
