/*
 * Pins down how values are read, rounded and shown: numbers, dates, times, money and amounts in
 * words. Most cases are tables of an input beside its exact result, run against a default company,
 * a Kuwaiti one, or one made on the spot with a single setting changed. Tests of dates typed
 * without a year stop the clock first, and a hook starts it again after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { newCompany } from '../company'
import { curDec, fmtNumber, money, moneyRound, qfmt, rfmt } from '../money/money'
import { ebWords, words } from '../money/words'
import {
  addDays,
  addMonths,
  daysBetween,
  fdate,
  monthText,
  readDate,
  readMonth,
  readTime,
  weekStart,
  xDate,
} from './dates'
import { initials, num, r2, readNumber } from './values'

const company = newCompany({})
const kuwaiti = newCompany({ settings: { currency: 'KWD', currencySymbol: '', decimals: 3, symPos: 'after' } })

// `num` reads as far as the text is a number and turns the rest into 0, where `readNumber` below
// answers NaN for "12 pcs".
test.each([
  ['12abc', 12],
  [' 3.5', 3.5],
  ['1e3', 1000],
  ['', 0],
  ['Infinity', 0],
  [undefined, 0],
  [true, 0],
])('num reads %j as %d', (text, number) => expect(num(text)).toBe(number))

test('dates keep to the calendar', () => {
  expect(addDays('2025-03-30', 1)).toBe('2025-03-31')
  // A day that the next month lacks becomes its last one: 31 January gives 28 February, or 29 in
  // 2024.
  expect(['2025-01-31', '2024-01-31', '2025-12-15'].map(date => addMonths(date, 1))).toEqual([
    '2025-02-28',
    '2024-02-29',
    '2026-01-15',
  ])
  expect([addMonths('2025-03-31', -1), addMonths('2025-01-15', -1)]).toEqual(['2025-02-28', '2024-12-15'])
  expect([daysBetween('2025-01-01', '2024-12-31'), daysBetween('2025-03-01', '2025-04-01')]).toEqual([-1, 31])
  // Weeks begin on Monday, so Sunday 3 January 2027 still belongs to 28 December 2026.
  expect([weekStart('2026-12-28'), weekStart('2027-01-03')]).toEqual(['2026-12-28', '2026-12-28'])
  expect([fdate(company, '2026-10-31'), fdate(company, undefined), addDays('', 15)]).toEqual(['31 Oct 2026', '', ''])
})

// Without this, a clock stopped by one test would go on deciding what "today" is in the next ones.
afterEach(() => vi.useRealTimers())

test.each([
  ['dd/mm/yyyy', '5/1/2027 05.01.27 050127 5-1 ٥/١/٢٧ 2027-01-05 5/jan/27 5-January', '2027-01-05'],
  ['mm/dd/yyyy', '1/5/2027 010527 01052027 1/5 jan-5-2027 2027-1-5', '2027-01-05'],
  ['yyyy-mm-dd', '2027-01-05 27.1.5 270105 20270105 1/5 5/1/2027 2027/jan/5', '2027-01-05'],
  [
    'dd MMM yyyy',
    '31/2/2026 1/13/2026 5 2026 5/2026 jan/2026 5/1/126 5/1/1026 soon 5/foo/26 31/dec/mon/2026',
    undefined,
  ],
])('dates of companies with %s are typed in that order: %s', (dateFmt, typed, date) => {
  // Month 11 is December. Late on the last day of 2026, "5-1" has to mean the coming January, so
  // taking the current year would fail here.
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23) })
  const read = typed.split(' ').map(text => readDate(newCompany({ settings: { dateFmt } }), text))
  expect(read).toEqual(read.map(() => date))
})

test.each([
  ['2024-05-07', ['7/5/24', '07.05.2024', '2024-5-7', '7 May 2024', '07/05/2024 13:44', '2024-05-07T09:00:00', 45419]],
  ['', ['7 May', 'Total', '', null, '31/02/2024', 45419000000]],
])('dates in files from elsewhere begin with the day: %s', (day, cells) => {
  // What can't be read gives an empty text, not undefined as with `readDate`. A plain number
  // counts days as spreadsheets do: 45419 is 7 May 2024.
  expect(cells.map(cell => xDate(cell))).toEqual(cells.map(() => day))
})

test('a month is typed as people write it', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23) })
  const typed = [
    '1/2027',
    '01/27',
    '012027',
    '0127',
    '2027-01',
    'Jan 2027',
    'jan',
    '1',
    '٠١/٢٠٢٧',
    monthText('2027-01'),
  ]
  expect(typed.map(readMonth)).toEqual(typed.map(() => '2027-01'))
  // Nothing typed stays an empty text; the four that are no month give undefined, which is what
  // spreading `Array(4)` yields.
  expect(['', '13/2026', '2026', 'soon', '1/2/2026'].map(readMonth)).toEqual(['', ...Array(4)])
})

test('times are read as people type them', () => {
  const typed = { '9': '09:00', '930': '09:30', '0930': '09:30', '9:30': '09:30', '14.05': '14:05', '9.30 pm': '21:30' }
  // Keys such as "9" and "930" are moved to the front of an object, but keys and values share that
  // order, so the pairs still match.
  expect(Object.keys(typed).map(readTime)).toEqual(Object.values(typed))
  expect(['12am', '12 p.m.', '', '25', '9:60', '13pm', 'noon'].map(readTime)).toEqual([
    '00:00',
    '12:00',
    '',
    ...Array(4),
  ])
})

test('a date reads back as it is shown', () => {
  const [near, far] = ['2026-12-28', '1985-02-28']
  for (const dateFmt of ['dd MMM yyyy', 'dd/mm/yyyy', 'mm/dd/yyyy', 'yyyy-mm-dd']) {
    const own = newCompany({ settings: { dateFmt } })
    // Day 28 can't pass for a month, so a reader that swapped the two couldn't return the same
    // date.
    expect([near, far, ''].map(date => readDate(own, fdate(own, date)))).toEqual([near, far, ''])
  }
})

test.each([
  [0.125, 2, 0.13],
  [-0.125, 2, -0.13],
  [2.675, 2, 2.68],
  [1.005, 2, 1],
  [0.1 + 0.2, 2, 0.3],
  [-2.5, 0, -3],
  [7988756.5249999985, 2, 7988756.53],
  ['12 AED', 2, 0],
])('moneyRound(%d, %d) is %d', (amount, decimals, rounded) => expect(moneyRound(amount, decimals)).toBe(rounded))

// `Math.round` takes -12.5 to -12, hence -0.12, while `moneyRound` above takes the same amount
// away from zero to -0.13.
test('r2 rounds halves upwards', () => expect([r2(0.125), r2(-0.125)]).toEqual([0.13, -0.12]))

test('amounts are shown with the decimals and symbol of their own currency', () => {
  // An amount that rounds to zero loses its minus: -0.004 is shown as 0.00.
  expect([money(company, -1234.5), money(company, 100, 'USD'), money(company, -0.004)]).toEqual([
    '− AED 1,234.50',
    '$ 100.00',
    'AED 0.00',
  ])
  // A screen rounds half a coin as papers and totals do.
  expect([money(company, 42926.7 * 11.95), money(company, 1.005)]).toEqual(['AED 512,974.07', 'AED 1.01'])
  // The invisible marks isolate the Arabic symbol, so that its direction doesn't reorder the
  // figure beside it.
  expect([money(company, 1.2345, 'KWD'), money(company, 1500.4, 'JPY')]).toEqual(['\u2068د.ك\u2069 1.235', '¥ 1,500'])
  // An unknown code stands as its own symbol with two decimals, even in a company that uses three.
  expect([money(kuwaiti, 0.004), money(kuwaiti, 7, 'XYZ'), curDec(kuwaiti, 'AED')]).toEqual([
    '0.004 \u2068د.ك\u2069',
    '7.00 XYZ',
    2,
  ])
})

test('numbers follow the company', () => {
  const german = newCompany({ settings: { numFmt: 'de-DE' } })
  const odd = newCompany({ settings: { numFmt: 'no such tag' } })
  expect([fmtNumber(german, 1234567.891), qfmt(german, 1000.25), qfmt(german, 12), qfmt(german, 2.9999)]).toEqual([
    '1.234.567,89',
    '1.000,25',
    '12',
    '3',
  ])
  // `Intl` throws a RangeError for a malformed tag, so a bad setting must fall back to a usable
  // format.
  expect(fmtNumber(odd, 1005.5)).toBe('1,005.50')
  // What binary fractions add is no decimal.
  expect([rfmt(odd, 3.6725), rfmt(odd, 1574.4742 / 428.72), rfmt(german, 0.1 + 0.2)]).toEqual([
    '3.6725',
    '3.6725',
    '0,3',
  ])
})

// Rounding comes before the split into whole and coins: 999.995 becomes one thousand, not 999 and
// a hundred fils. The sign isn't spoken, and without a currency the company's own is used.
test.each([
  [1234.5, 'AED', 'One thousand two hundred and thirty-four and fifty fils only'],
  [-7.25, 'USD', 'Seven and twenty-five cents only'],
  [0.5, '', 'Zero and fifty fils only'],
  [999.995, 'AED', 'One thousand only'],
  [1_000_000_001, 'AED', 'One billion one only'],
  [12.345, 'KWD', 'Twelve and three hundred and forty-five fils only'],
  [1500.4, 'JPY', 'One thousand five hundred only'],
  [3.05, 'SAR', 'Three and five halala only'],
])('%d %s in words', (amount, currency, text) => expect(words(company, amount, currency)).toBe(text))

// Billion is the largest step, so 2e12 reads as two thousand of them. A currency without known
// names is called by its code, and its coins are cents.
test.each([
  [1250.5, 'AED', 'One Thousand Two Hundred Fifty Dirham and Fifty Fils Only'],
  [-0.999, '', 'One Dirham Only'],
  [0, 'AED', 'Zero Dirham Only'],
  [2e12, 'SAR', 'Two Thousand Billion Riyal Only'],
  [0.125, 'KWD', 'Zero Dinar and One Hundred Twenty Five Fils Only'],
  [21.07, 'XYZ', 'Twenty One XYZ and Seven Cents Only'],
])('%d %s on a tax invoice', (amount, currency, text) => expect(ebWords(company, amount, currency)).toBe(text))

test('words say the coins of a currency, and what the figure beside them says', () => {
  // Two decimals in the settings don't change the coin: half a dinar is still 500 fils, not 50.
  expect(ebWords(newCompany({ settings: { currency: 'KWD', decimals: 2 } }), 7.5)).toBe(
    'Seven Dinar and Five Hundred Fils Only',
  )
  expect(words(newCompany({ settings: { decimals: 0 } }), 100.6)).toBe('One hundred and one only')
})

// A space is not empty, so the "?" doesn't step in, and splitting leaves no word to take a letter
// from.
test('initials', () => expect(['amal bin said', 'Élan', ' ', ''].map(initials)).toEqual(['AB', 'É', '', '?']))

// One comma before exactly three digits parts thousands, so "1,234" is 1234, but "0,125" starts
// with a zero and is a decimal. Thirteen digits are refused as a scanned barcode.
test('a typed number is read with the separators of its country, and nonsense is refused', () => {
  const typed: [text: string, value: number][] = [
    ['1,234.50', 1234.5],
    ['12,34,567', 1234567],
    ['1.234,50', 1234.5],
    ['1.234.567', 1234567],
    ['1 234,5', 1234.5],
    ['1,234', 1234],
    ['12,5', 12.5],
    ['0,125', 0.125],
    ['.5', 0.5],
    ['−3', -3],
    ['١٢٫٥', 12.5],
    ['', 0],
    ['6290000000000', Number.NaN],
    ['12 pcs', Number.NaN],
    ['1-2', Number.NaN],
    ['-', Number.NaN],
    ['1e5', Number.NaN],
    ['12..50', Number.NaN],
    ['10.50.00', Number.NaN],
    ['1,234,5', Number.NaN],
  ]
  // The text is compared along with its value so that a failure names the input; `toEqual` counts
  // NaN as equal to NaN.
  for (const [text, value] of typed) expect([text, readNumber(text)]).toEqual([text, value])
})
