import type { PrintRequest } from '../host'

/** Sizes in mm, upright. */
const SIZES: Readonly<Record<string, readonly [width: number, height: number]>> = {
  A3: [297, 420],
  A4: [210, 297],
  A5: [148, 210],
  Letter: [215.9, 279.4],
  Legal: [215.9, 355.6],
}

/** Width and height in mm. A receipt is as long as what stands on it. */
export function paperSize({
  receipt,
  paper = 'A4',
  landscape,
  size,
}: PrintRequest): readonly [width: number, height: number] {
  if (size) return size
  if (receipt) return [Number(receipt), Number.POSITIVE_INFINITY]
  const [width, height] = SIZES[paper] ?? [210, 297]
  return landscape ? [height, width] : [width, height]
}

/** Millimetres as pixels of a screen. */
export const inPixels = (mm: number) => (mm / 25.4) * 96

/** What stands where on a paper: pixels from its upper edge. */
export interface PaperMap {
  height: number
  /** The blank space at its upper and lower edge. */
  above: number
  below: number
  /** Where it may be cut: the ends of rows and blocks, in order. */
  ends: readonly number[]
  /** The heads of tables, each with the end of its table. */
  heads: readonly { from: number; to: number; end: number }[]
}

export type Strip = readonly [from: number, to: number]

/** A paper made as long as the page may come out longer by that. */
const ROUNDING = 2

/**
 * Parts a paper into pages of a height. Each page is a list of strips, to be put one below the other: it begins with
 * the paper's blank space and the head of the table that goes on. No row is cut that fits on a page.
 */
export function partPaper({ height, above, below, ends, heads }: PaperMap, page: number): Strip[][] {
  if (height <= page + ROUNDING) return [[[0, height]]]
  const pages: Strip[][] = []
  const bottom = height - below
  // A head that takes much of the page would leave no room for rows.
  const low = heads.filter(head => head.to - head.from < page / 4)
  for (let from = 0; from < bottom - 1; ) {
    const head = low.find(({ to, end }) => to <= from && from < end - 1)
    const repeated: Strip[] = []
    if (from && above) repeated.push([0, above])
    if (from && head) repeated.push([head.from, head.to])
    const room = repeated.reduce((left, [top, end]) => left - (end - top), page - below)
    const most = from + room
    const to = most >= bottom ? bottom : (ends.findLast(end => end > from + room * 0.4 && end <= most) ?? most)
    pages.push([...repeated, [from, to]])
    from = to
  }
  return pages
}
