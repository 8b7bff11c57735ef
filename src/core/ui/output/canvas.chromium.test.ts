/*
 * Draws coloured tables through htmlToCanvasPages and reads the pictures back as text, so that
 * page cuts, repeated heads and scaling can be compared as heights of colour. The helpers build
 * papers of known measures, and stripes sums up each finished canvas in one string.
 */
import { expect, test } from 'vitest'
import '../looks/base.css'
import { type Html, html } from '../../values/html'
import { htmlToCanvasPages } from './canvas'

/** The colours down the middle of each page, each with its height in pixels of the screen. */
async function stripes(...papers: Html[]) {
  const pages: string[] = []
  for await (const canvas of htmlToCanvasPages(papers)) {
    const { data } = canvas.getContext('2d')?.getImageData(canvas.width / 2, 0, 1, canvas.height) ?? { data: [] }
    const found: [color: string, height: number][] = []
    for (let at = 0; at < data.length; at += 4) {
      // A channel counts when it is full and the next one, going round, is empty: #00f has blue
      // 255 and red 0. White has no empty channel, so nothing is found.
      const color = ['red', 'green', 'blue'].find(
        (_, part) => data[at + part] === 255 && data[at + ((part + 1) % 3)] === 0,
      )
      const last = found.at(-1)
      // Two dots make a pixel of the screen, so each adds a half.
      if (last?.[0] === (color ?? 'white')) last[1] += 0.5
      else found.push([color ?? 'white', 0.5])
    }
    pages.push(found.map(([color, height]) => `${color} ${Math.round(height)}`).join(', '))
  }
  return pages
}

const row = (color: string, height: number) =>
  html`<tr style="height: ${height}px; background: ${color}"><td></td></tr>`
const table = (color: string, rows: number) => html`
  <div class="paper" style="width: 794px; padding: 50px">
    <table style="width: 100%; border-spacing: 0">
      <thead>${row('#00f', 40)}</thead>
      <tbody>${Array.from({ length: rows }, (_, at) => row(at % 2 ? '#fff' : color, 150))}</tbody>
    </table>
  </div>`

// Padding, head and eight rows take 50 + 40 + 1200 pixels, but a page has 1123. Six rows fit, and
// the white sixth runs into the 133 left over: 283.
test('a long table is cut between its rows and goes on below its head', async () => {
  expect(await stripes(table('#f00', 8))).toEqual([
    'white 50, blue 40, red 150, white 150, red 150, white 150, red 150, white 283',
    'white 50, blue 40, red 150, white 883',
  ])
})

// The zoom is taken off before drawing and the page grows instead: rows keep their 150, and the
// heights add up to 1195, not 1123.
test('what is a little too long becomes smaller instead', async () => {
  expect(await stripes(table('#f00', 7))).toEqual([
    'white 50, blue 40, red 150, white 150, red 150, white 150, red 150, white 150, red 150, white 55',
  ])
})

test('two at once keep their pages apart', async () => {
  const both = await Promise.all([stripes(table('#f00', 1), table('#f00', 1)), stripes(table('#0f0', 1))])
  const page = (color: string) => `white 50, blue 40, ${color} 150, white 883`
  expect(both).toEqual([[page('red'), page('red')], [page('green')]])
})
