import { describe, expect, test } from 'vitest'
import { type Html, html, raw, typed } from '../values/html'
import { tongueOf } from './tongue'
import type { Words } from './words'

/**
 * `{}` in a key is a gap. In the translation `{1}` puts in its content as it is, while `[1]`
 * translates it first: “Edit invoice” has both words in Arabic. Brackets round a key, as in
 * `[Open]`, give the wording for buttons. Bars separate the plural forms.
 */
const words: Words = {
  Total: 'الإجمالي',
  Invoice: 'فاتورة',
  'VAT return': 'VAT – الإقرار',
  Open: 'مفتوح',
  '[Open]': 'فتح',
  Reason: 'السبب',
  'Filter{}': 'تصفية{1}',
  '{} created': 'تم إنشاء {1}',
  'Delete this {}?': 'حذف [1]؟',
  '{} documents': 'مستند واحد|مستندان|{1} مستندات|{1} مستندًا|{1} مستند',
  'Showing the first <b>{}</b> of <b>{}</b>': 'من <b>{2}</b> يظهر أول <b>{1}</b>',
  'Open {}': 'فتح {1}',
  Edit: 'تعديل',
  'Edit {}': 'تعديل [1]',
  '{} invoice': '{1} فاتورة',
  '{} invoices': '{1} فواتير',
  'A & "B"': 'أ & "ب"',
}
const speaker = tongueOf('ar', words)
/**
 * Writes markup as `inWords` does, but with this speaker, so no test depends on `learn` or
 * `speak`.
 */
const shown = (markup: Html) => markup.write(undefined, speaker)

// Some texts fit more than one key or only seem to fit: “Edit invoice” must take `Edit {}`, not
// `{} invoice`, and “Delivery documents” stays English because that gap wants a number. 1,205
// takes the form for few, as its last two digits are 05. A month is translated within a date, but
// “May” alone stays.
test.each([
  ['Total', 'الإجمالي'],
  ['+ total:', '+ الإجمالي:'],
  ['Total (1,200)', 'الإجمالي (1,200)'],
  ['Total · 2027-01', 'الإجمالي · \u20682027-01\u2069'],
  ['Total · 3 Jan', 'الإجمالي · \u20683 يناير\u2069'],
  ['  Total\n', '  الإجمالي\n'],
  ['INV-0012 created', 'تم إنشاء \u2068INV-0012\u2069'],
  ['Delete this invoice?', 'حذف \u2068فاتورة\u2069؟'],
  ['2 documents', 'مستندان'],
  ['Edit invoice', 'تعديل \u2068فاتورة\u2069'],
  ['0 documents', '\u20680\u2069 مستند'],
  ['Total: 5 documents', 'الإجمالي: \u20685\u2069 مستندات'],
  ['Delivery documents', 'Delivery documents'],
  ['← Total', '\u200F→\u200F الإجمالي'],
  ['Invoice INV-0012', 'فاتورة \u2068INV-0012\u2069'],
  ['Open INV-0012', 'فتح \u2068INV-0012\u2069'],
  ['12 Jan 2027 created', 'تم إنشاء \u206812 يناير 2027\u2069'],
  ['May created', 'تم إنشاء \u2068May\u2069'],
  ['1,205 documents', '\u20681,205\u2069 مستندات'],
  ['12 Jan 2027', '12 يناير 2027'],
  ['January 2027', 'يناير 2027'],
  ['Mon', 'الاثنين'],
  ['Total · Al Noor Trading', 'الإجمالي · Al Noor Trading'],
  ['VAT return', '\u200FVAT – الإقرار'],
  ['Al Noor Trading', 'Al Noor Trading'],
  ['1,200.50', '1,200.50'],
])('%j becomes %j', (english, arabic) => expect(speaker.say(english)).toBe(arabic))

describe('markup', () => {
  test('a phrase is said whole, and its gaps go where the language has them', () => {
    // The class keeps its English, since only title, placeholder, aria-label and alt are
    // translated. The button ends the first phrase, and its title is a phrase of its own, where
    // characters isolate the gap because an attribute can't hold `<bdi>`.
    const drawn = html`<p class="${'Total'}">Showing the first <b>${5}</b> of <b>${12}</b> <button title="Open ${'Total'}">${'Total'}</button></p>`
    expect(shown(drawn)).toBe(
      '<p class="Total">من <b><bdi>12</bdi></b> يظهر أول <b><bdi>5</bdi></b> <button title="فتح \u2068Total\u2069">الإجمالي</button></p>',
    )
  })

  test('what is added to a word keeps its distance, and in a button no more than that', () => {
    expect(shown(html`<p>Filter${' (2)'}</p>`)).toBe('<p>تصفية<bdi>\u200F (2)</bdi></p>')
    expect(shown(html`<button>Open ${'INV-1'}</button>`)).toBe('<button>فتح \u2068INV-1\u2069</button>')
  })

  test('what somebody typed stays, and is still only text', () => {
    expect(shown(html`<td>${typed('Total')}</td><td title="${typed('"Total"')}">${'<i>Total</i>'}</td>`)).toBe(
      '<td>Total</td><td title="\u200E&quot;Total&quot;\u200E">\u200E&lt;i&gt;Total&lt;/i&gt;\u200E</td>',
    )
    // `cut` passes over everything up to the closing tag of a textarea. A `value`, or a gap in the
    // tag itself, is no text to translate either.
    expect(shown(html`<textarea id="a">${'Total'}</textarea><input value="${'Total'}" ${'Total'}>`)).toBe(
      '<textarea id="a">Total</textarea><input value="Total" Total>',
    )
  })

  // Without the marks, a sign or full stop at the edge of a Latin text would jump to its other
  // side. The Arabic name needs none.
  test('names, phone numbers and signs keep their order between words from right to left', () => {
    const drawn = html`<b>${typed('Noor L.L.C.')}</b><b>${typed('+971 4 000')}</b><b>${'-5.00'}</b><b>${typed('نور.')}</b>`
    expect(shown(drawn)).toBe(
      '<b>\u200ENoor L.L.C.\u200E</b><b>\u200E+971 4 000\u200E</b><b>\u200E-5.00</b><b>نور.</b>',
    )
  })

  test('an icon before a word and a figure behind it are no part of the phrase', () => {
    expect(shown(html`<button>${html`<svg></svg>`} Total</button>`)).toBe('<button><svg></svg> الإجمالي</button>')
    expect(shown(html`<${raw('b')} title="${'Total'}">Total</${raw('b')}>`)).toBe('<b title="الإجمالي">الإجمالي</b>')
    // The list has no `Reason: {}`, so the word is translated alone and what follows the colon
    // stays.
    expect(shown(html`<b>Reason: ${'late'}</b>`)).toBe('<b>السبب: late</b>')
  })

  test('a button says what it does, and a state what it is', () => {
    // The closing tag ends the button's wording as well, so the last “Open” is a state again.
    const button = html`${'Open'} <button title="${'Open'}"><i></i> ${'Open'}</button> <button>+ Open</button> <b>Open</b>`
    expect(shown(button)).toBe('مفتوح <button title="فتح"><i></i> فتح</button> <button>+ فتح</button> <b>مفتوح</b>')
    // A button in a column head names the column, and one with `aria-pressed` names a choice: both
    // take the wording for a state.
    expect(shown(html`<th><button>${'Open'}</button></th>`)).toBe('<th><button>مفتوح</button></th>')
    expect(shown(html`<button aria-pressed="true">${'Open'}</button>`)).toBe(
      '<button aria-pressed="true">مفتوح</button>',
    )
  })

  test('words with marks of markup in them stay text', () => {
    // `keyOf` turns `&amp;` back into `&` to find the key, and the translation is escaped again
    // when written.
    expect(shown(html`<b>A &amp; "B"</b>`)).toBe('<b>أ &amp; &quot;ب&quot;</b>')
  })

  test('each number has its form', () => {
    const documents = (count: number) => shown(html`<i>${count} documents</i>`)
    // One count for each of the five forms. Those for 1 and 2 have no gap, so the figure itself
    // disappears.
    expect([1, 2, 3, 11, 100].map(documents)).toEqual([
      '<i>مستند واحد</i>',
      '<i>مستندان</i>',
      '<i><bdi>3</bdi> مستندات</i>',
      '<i><bdi>11</bdi> مستندًا</i>',
      '<i><bdi>100</bdi> مستند</i>',
    ])
  })
})
