import { create } from 'qrcode'
import type { Company } from '../core/company'
import { isOwed } from '../core/money/money'
import { docOpt } from '../core/settings/docoptions'
import { T } from '../core/trade/doctypes'
import { type Doc, heldAs } from '../core/trade/documents'
import { html } from '../core/values/html'
import { r2 } from '../core/values/values'
import { fillTokens } from '../documents/tokens'

export interface PaymentCode {
  /** The code as the address of a picture; empty when there is none. */
  img: string
  /** What it says. */
  text: string
}

/** What a customer scans to pay an amount, as the company has chosen it. */
export function qrData(company: Company, doc: Doc, amount: number): PaymentCode {
  const text = payText(company, doc, amount)
  return { img: text && qrImage(text), text }
}

/** What the paper shows for paying the balance: a code or, where the company prefers it, only its text. */
export function paymentQR(company: Company, doc: Doc, balance: number): PaymentCode | undefined {
  const { pay, prices } = T[doc.type] ?? {}
  const isAsked = prices && (pay || doc.type === 'PI' || doc.type === 'QT') && heldAs(doc) !== 'cancelled'
  if (!isAsked || !doc.showQR || !isOwed(company, balance, doc.cur) || !docOpt(company, doc.type, 'qr')) return
  if (company.settings.qr.show === 'link') {
    const text = payText(company, doc, balance)
    return text ? { img: '', text } : undefined
  }
  const code = qrData(company, doc, balance)
  return code.img ? code : undefined
}

function payText(company: Company, doc: Doc, amount: number): string {
  const { type, paypal, custom } = company.settings.qr
  if (type === 'paypal' && paypal) {
    const [user, currency] = [paypal.trim(), doc.cur || company.settings.currency].map(encodeURIComponent)
    return `https://paypal.me/${user}/${r2(amount)}${currency}`
  }
  if (type === 'custom') return fillTokens(company, custom, doc)
  if (type !== 'link') return ''
  // A customer called "A & B" must not add something to the address.
  const isAddress = /^\s*[a-z][\w+.-]*:\/\//i.test(custom)
  const write = (value: string) => (isAddress ? encodeURIComponent(value.replace(/\s/g, '')) : value)
  return fillTokens(company, custom, doc, write).replace(/\s/g, '')
}

/** Modules of white that a reader needs around the code. */
const MARGIN = 4

/** Drawn from its modules: the library's own pictures come too late for a paper that is written in one go. */
export function qrImage(text: string): string {
  try {
    const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules
    let path = ''
    for (let y = 0; y < size; y++)
      for (const { 0: dark, index } of data
        .subarray(y * size, (y + 1) * size)
        .join('')
        .matchAll(/1+/g))
        path += `M${index} ${y}h${dark.length}v1h-${dark.length}z`
    const side = size + 2 * MARGIN
    const svg = html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="-${MARGIN} -${MARGIN} ${side} ${side}" width="240" height="240"><path fill="#fff" d="M-${MARGIN}-${MARGIN}h${side}v${side}h-${side}z"/><path d="${path}"/></svg>`
    return `data:image/svg+xml,${encodeURIComponent(svg.text)}`
  } catch {
    // More text than a code can hold.
    return ''
  }
}
