/*
 * Lays out a cheque on a page of its own size, as printing does, and measures where its texts
 * really begin. The places are turned from pixels into millimetres and compared with the ones that
 * a company without settings of its own has.
 */
import { expect, test } from 'vitest'
import { newCompany } from '../../core/company'
import { inPixels } from '../../core/output/pages'
import { openPapers } from '../../core/ui/output/paper'
import { fitPages } from '../../core/ui/output/print'
import { chequePaper } from './chequepaper'

test('each text of a cheque begins where the company has it, to a fifth of a millimetre', async () => {
  const cheque = { payee: 'شركة الأمل للتجارة', amount: 987_654.32, date: '2026-03-07', chqNo: '', crossed: true }
  const request = { size: [178, 84] } as const
  const { frame, page } = await openPapers([chequePaper(newCompany({}), cheque)], '', request)
  fitPages(page, request)
  const places = [...page.querySelectorAll<HTMLElement>('.cheque > p')].map(text => {
    const range = page.createRange()
    range.selectNodeContents(text)
    // What has no height stands on the baseline.
    const mark = page.createElement('i')
    mark.style.display = 'inline-block'
    // The payee and the amount stand in an element of their own, and the mark has to go in there
    // to share their baseline.
    const [first = text] = text.children
    // Measured before the mark goes in, so that the mark can't change it.
    const { left } = range.getBoundingClientRect()
    first.prepend(mark)
    return [left, mark.getBoundingClientRect().bottom].map(pixels => pixels / inPixels(1))
  })
  frame.remove()
  // Eight digits of the date, 132 to 167 mm across, then the payee, the words and the amount.
  const expected = [...Array.from({ length: 8 }, (_, box) => [132 + 5 * box, 12]), [24, 27], [24, 37], [140, 46]]
  expect(places).toHaveLength(expected.length)
  for (const [at, place] of expected.entries())
    for (const side of [0, 1])
      expect(Math.abs((places[at]?.[side] ?? 0) - (place[side] ?? 0)), `${at}`).toBeLessThan(0.2)
})
