/*
 * Checks how the placeholders of a text are filled from a document and what becomes of the text as
 * a payment code. The cases share one invoice of AED 200.50 and a company that has received 50 for
 * it, so 150.50 is open. They go from fillTokens through qrData to paymentQR, which also decides
 * whether a paper asks for payment at all.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../core/company'
import type { Settings } from '../core/settings/settings'
import type { Doc } from '../core/trade/documents'
import { fillTokens } from '../documents/tokens'
import { paymentQR, qrData } from './payqr'

/**
 * The customer's name holds a placeholder, which must come out as typed and not be filled in turn.
 */
const doc: Doc = {
  id: 'd',
  number: 'TI/7',
  type: 'TI',
  date: '2026-01-31',
  partyName: 'Khan & {company}',
  showQR: true,
  lines: [{ qty: 1, price: 200.5 }],
}
/**
 * Only the first payment names the document: 200.50 - 50 = 150.50. The 9 on account leave its
 * balance alone.
 */
const payments = [
  { id: 'p', docId: 'd', date: '2026-02-01', amount: 50 },
  { id: 'q', docId: '', partyId: 'c', date: '2026-02-01', amount: 9 },
]
/**
 * In a replacement string "$&" would stand for the matched text, so this name shows that values
 * are put in literally.
 */
const company = (qr: Partial<Settings['qr']> = {}) =>
  newCompany({
    payments,
    settings: { name: 'Gulf $& Sons', qr: { type: 'none', paypal: '', custom: '', show: 'qr', ...qr } },
  })

test.each([
  ['{total} = {amount}', 'AED 150.50 = AED 150.50'],
  ['{type} {number} of {date}, due {due}.', 'Tax Invoice TI/7 of 31 Jan 2026, due .'],
  ['{customer} from {company} {other}', 'Khan & {company} from Gulf $& Sons {other}'],
])('%s says what the document says', (text, filled) => expect(fillTokens(company(), text, doc)).toBe(filled))

test('a text fits without a document and with a draft', () => {
  expect(fillTokens(company(), '{company}:{number}{amount}')).toBe('Gulf $& Sons:')
  expect(fillTokens(company(), '{total}', { ...doc, id: '' })).toBe('AED 200.50')
})

// Links lose their white space. In an address the values are encoded as well, so that "&" and "/"
// can't add a parameter or a path.
test.each<[Partial<Settings['qr']>, string]>([
  [{ type: 'paypal', paypal: 'gulf/1?' }, 'https://paypal.me/gulf%2F1%3F/150.5AED'],
  [{ type: 'paypal' }, ''],
  [{ type: 'link', custom: 'Pay {amount} for {number}' }, 'PayAED150.50forTI/7'],
  [
    { type: 'link', custom: 'https://pay.example/?to={customer}&for={number}' },
    'https://pay.example/?to=Khan%26%7Bcompany%7D&for=TI%2F7',
  ],
  [{ type: 'custom', custom: 'Pay {amount}' }, 'Pay AED 150.50'],
  [{ custom: 'Pay {amount}' }, ''],
])('payment code for %j', (qr, text) => {
  const code = qrData(company(qr), doc, 150.5)
  expect([code.text, code.img.slice(0, 19)]).toEqual([text, text && 'data:image/svg+xml,'])
})

test('the paper asks for payment only where something can be paid', () => {
  const paying = company({ type: 'custom', custom: 'Pay {amount}' })
  expect(paymentQR(paying, doc, 150.5)?.img).toBeTruthy()
  // The balance of 1 only settles that something is owed; {amount} is filled from the document and
  // still says 150.50.
  expect(paymentQR(company({ type: 'custom', custom: 'Pay {amount}', show: 'link' }), doc, 1)).toEqual({
    img: '',
    text: 'Pay AED 150.50',
  })
  const silent = [
    paymentQR(paying, doc, 0.004),
    paymentQR(paying, { ...doc, showQR: false }, 9),
    paymentQR(paying, { ...doc, status: 'cancelled' }, 9),
    paymentQR(company(), doc, 9),
  ]
  // A code of error correction level M holds at most 2331 bytes, so 3000 letters make create
  // throw. qrImage then gives an empty picture and paymentQR nothing.
  const tooLong = company({ type: 'custom', custom: 'x'.repeat(3000) })
  expect([...silent, paymentQR(paying, { ...doc, type: 'SO' }, 9), paymentQR(tooLong, doc, 9)]).toEqual(
    Array(6).fill(undefined),
  )
})
