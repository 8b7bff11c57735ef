import type { Company } from '../core/company'
import { plain } from '../core/money/money'
import { type Html, html, typed } from '../core/values/html'

/** What a chart shows side by side, each in its colour. */
export interface Series {
  n: string
  /** One value for each label. */
  v: number[]
  c: string
  /** Drawn as a line instead of bars. */
  line?: boolean
}

export interface Part {
  n: string
  v: number
  c: string
}

/** Colours for categories, which take them in turn. */
export const CAT_COLORS = [
  '#f97316',
  '#e11d48',
  '#7c3aed',
  '#2563eb',
  '#0891b2',
  '#16a34a',
  '#ca8a04',
  '#db2777',
  '#0d9488',
  '#9333ea',
  '#65a30d',
  '#dc2626',
  '#0284c7',
  '#475569',
  '#be123c',
] as const

/** The next step of 1, 2, 5 or 10 times a power of ten that isn't smaller. */
export function niceStep(least: number): number {
  if (!(least > 0)) return 1
  // Ten digits, so that 200.00000000000003 stays 200.
  const [digits, power] = least.toExponential(9).split('e')
  return Number(`${[1, 2, 5].find(step => Number(digits) <= step) ?? 10}e${power}`)
}

/** A figure for where there is little room: "1.5k", "15k", "2M". */
export function short(n: number): string {
  const size = Math.abs(n)
  const text = shortSize(size)
  return n < 0 && text !== '0' ? `−${text}` : text
}

/** Each limit is where rounding would reach the next form. */
function shortSize(size: number): string {
  if (size >= 999_500) return `${Math.round(size / 1e5) / 10}M`
  if (size >= 9950) return `${Math.round(size / 1e3)}k`
  return size >= 999.5 ? `${(size / 1e3).toFixed(1)}k` : String(Math.round(size))
}

/** Room around the bars: for the axis, the names of the columns, and a little air. */
const [LEFT, RIGHT, TOP, BOTTOM] = [52, 10, 12, 26]

interface ChartOptions {
  w?: number
  h?: number
  /** What it is, for those who can't see it. */
  label?: string
  /** Somebody typed the names below the bars. */
  named?: true
}

/** Bars and lines over one axis, with a legend. There is a value for each label. */
export function barChart(
  company: Company,
  labels: readonly string[],
  series: readonly Series[],
  { w = 640, h = 240, label = 'Chart', named }: ChartOptions = {},
): Html {
  const { low, high, step } = axis(series.flatMap(({ v }) => v))
  const y = (value: number) => px(TOP + ((high - value / step) / (high - low)) * (h - TOP - BOTTOM))
  const column = (w - LEFT - RIGHT) / labels.length
  const middle = (i: number) => px(LEFT + (i + 0.5) * column)
  const called = (name = '') => (named ? typed(name) : name)
  const tip = (i: number, { n, v }: Series) => html`<title>${called(labels[i])} · ${n}: ${plain(company, v[i])}</title>`

  const grid = Array.from({ length: high - low + 1 }, (_, i) => {
    const value = (low + i) * step
    return html`
      <path class="${value ? 'grid' : 'grid zero'}" d="M${LEFT} ${y(value)}H${w - 6}"/>
      <text x="${LEFT - 6}" y="${y(value) + 4}" text-anchor="end">${Number.isInteger(value) ? short(value) : value}</text>`
  })

  const barred = series.filter(({ line }) => !line)
  const width = px(Math.max(1, Math.min(18, (column - 8) / barred.length - 2)))
  const bars = barred.map((one, at) => {
    const left = (at - barred.length / 2) * (width + 3) + 1.5
    const bar = (value: number, i: number) => {
      const top = y(Math.max(value, 0))
      const height = px(y(Math.min(value, 0)) - top)
      return html`<rect x="${px(middle(i) + left)}" y="${top}" width="${width}" height="${height}" rx="2">${tip(i, one)}</rect>`
    }
    return html`<g style="--c: ${one.c}">${one.v.map(bar)}</g>`
  })

  const lines = series
    .filter(({ line }) => line)
    .map(one => {
      const point = (value: number, i: number) => {
        const isLast = i === one.v.length - 1
        return html`<circle class="${isLast && 'last'}" cx="${middle(i)}" cy="${y(value)}" r="${isLast ? 4.5 : 3}">${tip(i, one)}</circle>`
      }
      const points = one.v.map((value, i) => `${middle(i)},${y(value)}`).join(' ')
      return html`<g style="--c: ${one.c}"><polyline points="${points}"/>${one.v.map(point)}</g>`
    })

  const every = labels.length > 16 ? 2 : 1
  const letters = Math.floor((column * every) / 6.2)
  const names = labels.map(
    (name, i) =>
      i % every === 0 &&
      html`<text x="${middle(i)}" y="${h - 8}" text-anchor="middle">${called(cut(name, letters))}</text>`,
  )

  return html`
    <svg class="chart" viewBox="0 0 ${w} ${h}" role="img" aria-label="${label}">${grid}${bars}${lines}${names}</svg>
    <div class="row">${series.map(({ n, c, line }) => html`<span class="key ${line && 'line'}" style="--c: ${c}">${n}</span>`)}</div>`
}

/** The first and last line of an axis that holds all values and zero, counted in steps. */
function axis(values: readonly number[]) {
  // Sums carry binary noise, which would cost a whole step.
  const exact = values.map(value => Number(value.toPrecision(12)))
  const [least, most] = [Math.min(0, ...exact), Math.max(1, ...exact)]
  const step = niceStep((most - least) / 4)
  return { low: Math.floor(least / step), high: Math.ceil(most / step), step }
}

const px = (length: number) => Number(length.toFixed(1))

const cut = (text: string, letters: number) =>
  text.length > letters ? `${text.slice(0, Math.max(1, letters - 1)).trim()}…` : text

/** Shares of a whole as a ring, the largest of them named beside it. */
export function donut(
  company: Company,
  parts: readonly Part[],
  { label = 'Breakdown', center = 'Total' }: { label?: string; center?: string } = {},
): Html {
  const total = parts.reduce((sum, { v }) => sum + v, 0)
  if (total <= 0) return html`<p class="empty">Nothing to show for this period</p>`
  // What is below zero counts in the total, but has no share that could be drawn.
  const drawn = parts.filter(({ v }) => v > 0)
  const whole = drawn.reduce((sum, { v }) => sum + v, 0)
  const gap = drawn.length > 1 ? 0.004 : 0
  let start = 0
  const slices = drawn.map(({ n, v, c }) => {
    const share = v / whole
    const length = Math.max(share - gap, share / 2)
    const slice = html`<circle cx="80" cy="80" r="51" pathLength="1" stroke-dasharray="${length.toFixed(5)} 1" transform="rotate(${(start * 360 - 90).toFixed(2)} 80 80)" style="--c: ${c}"><title>${n}: ${plain(company, v)}</title></circle>`
    start += share
    return slice
  })
  return html`
    <div class="row ringrow">
      <svg class="ring" viewBox="0 0 160 160" role="img" aria-label="${label}">
        ${slices}
        <text x="80" y="76" text-anchor="middle">${center}</text>
        <text class="total" x="80" y="93" text-anchor="middle">${short(total)}</text>
      </svg>
      <ul class="rows">${parts
        .slice(0, 7)
        .map(
          ({ n, v, c }) =>
            html`<li><span class="key" style="--c: ${c}" title="${n}">${n}</span><b class="n">${short(v)}</b></li>`,
        )}</ul>
    </div>`
}
