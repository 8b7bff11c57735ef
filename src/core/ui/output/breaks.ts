/**
 * Parts each .paper that is longer than its page into as many as it takes, so that preview, print and PDF show the same
 * pages. Tables go on below their head, and what lies over the paper with `data-every` comes back on every page.
 */
export function breakPapers(page: ParentNode, height: number) {
  for (let paper of page.querySelectorAll<HTMLElement>('main > .paper')) {
    const tables = [...paper.querySelectorAll<HTMLTableElement>(':scope > table')]
    for (const table of tables) fitTable(table, paper)
    fitPage(paper, height)
    for (const table of tables) keepColumns(table)
    while (heightOf(paper) > height + ROUNDING) {
      const next = paper.cloneNode() as HTMLElement
      const end = topOf(paper) + height - Number.parseFloat(getComputedStyle(paper).paddingBottom)
      next.append(...takeRest(paper, { end, tall: height / 2 }))
      // Nothing of it can be parted.
      if (!next.childElementCount) break
      next.prepend(...[...paper.querySelectorAll(':scope > [data-every]')].map(lying => lying.cloneNode(true)))
      paper.after(next)
      keepWhole(paper, height)
      paper = next
    }
    if (Number.isFinite(height)) keepWhole(paper, height)
  }
}

/** How small a paper may become to fit on one page, step by step. */
const SMALLER = [0.97, 0.94, 0.9]

/** What is a little too long for one page becomes smaller: the next would hold a signature and nothing else. */
function fitPage(paper: HTMLElement, height: number) {
  const { offsetWidth, offsetHeight, style } = paper
  if (offsetHeight <= height + ROUNDING || offsetHeight > height * 1.15) return
  const { width } = style
  for (const zoom of SMALLER) {
    style.zoom = String(zoom)
    style.width = `${offsetWidth / zoom}px`
    if (heightOf(paper) <= height) return
  }
  style.zoom = ''
  style.width = width
}

/** Or the browser would part it once more when it prints, and lay out some of it wrongly. */
function keepWhole({ style }: HTMLElement, height: number) {
  style.height = `${Math.floor(height) / (Number(style.zoom) || 1)}px`
  style.minHeight = '0'
  style.contain = 'size'
}

/** A page may come out longer by that. */
const ROUNDING = 2

/** Where a page ends, and the height from which on a block isn't kept in one piece. */
interface Page {
  end: number
  tall: number
}

/** What would look lost at the end of a page. */
const NEEDS_NEXT = 'h1, h2, h3, h4, .heading'

/** Fewer lines of a block than fit into that aren't worth parting it. */
const A_FEW_LINES = 60

const topOf = (part: Element) => part.getBoundingClientRect().top
const bottomOf = (part: Element) => part.getBoundingClientRect().bottom
const heightOf = (part: Element) => part.getBoundingClientRect().height

/** The width that an element has for what stands in it. */
export function roomIn(box: Element): number {
  const { paddingLeft, paddingRight } = getComputedStyle(box)
  return box.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
}

/** With many columns a table may be wider than the paper, and no figure must be cut. */
function fitTable(table: HTMLElement, paper: HTMLElement) {
  const room = roomIn(paper)
  if (table.offsetWidth > room) table.style.zoom = String(room / table.offsetWidth)
}

/** On every page its columns are as wide as on the first. */
function keepColumns(table: HTMLTableElement) {
  const heads = [...(table.tHead?.rows[0]?.cells ?? [])]
  // To a fraction of a pixel, or the longest word of a column would be broken.
  const widths = heads.map(head => getComputedStyle(head).width)
  for (const [at, { style }] of heads.entries()) style.width = widths[at] ?? ''
  table.style.tableLayout = 'fixed'
}

/** Takes off what reaches below the end of the page. */
function takeRest(paper: HTMLElement, page: Page): Element[] {
  const blocks = [...paper.children].filter(block => getComputedStyle(block).position !== 'absolute')
  const at = blocks.findIndex(block => bottomOf(block) > page.end)
  const crossing = blocks[at]
  if (!crossing) return []
  const rest = partOff(crossing, page, at === 0)
  if (rest) return [rest, ...blocks.slice(at + 1)]

  // The first block stays, or no page would ever be done. A footer doesn't go alone.
  const from = Math.max(crossing.matches('footer') ? at - 1 : at, 1)
  const moved = blocks.slice(from)
  const before = blocks[from - 1]
  // What sums up a table takes its last row along.
  const rows = isTable(before) ? rowsOf(before) : []
  return rows.length > 1 ? [tableWith(before as HTMLTableElement, rows.slice(-1)), ...moved] : moved
}

const isTable = (block: Element | undefined): block is HTMLTableElement => block?.tagName === 'TABLE'

const rowsOf = (table: HTMLTableElement) => [...(table.tBodies[0]?.rows ?? [])]

/** What of a block belongs to the next page; nothing when it stays in one piece. */
function partOff(block: Element, page: Page, isFirst: boolean): Element | undefined {
  if (isTable(block)) return partTable(block, page, isFirst)
  const flow = block.querySelector('[data-flow]')
  if (!flow || !isParted(block, page, isFirst)) return
  const next = block.cloneNode() as Element
  const rest = flow.cloneNode() as Element
  // What stands beside the text comes at its end, and leaves it the whole width.
  next.append(rest, ...[...block.children].filter(other => other !== flow))
  rest.append(textBelow(flow, Math.min(page.end, bottomOf(flow) - A_FEW_LINES)))
  return next
}

const isParted = (block: Element, { end, tall }: Page, isFirst: boolean) =>
  isFirst || (heightOf(block) > tall && end - topOf(block) > A_FEW_LINES)

function partTable(table: HTMLTableElement, page: Page, isFirst: boolean): Element | undefined {
  const rows = rowsOf(table)
  let at = rows.findIndex(row => bottomOf(row) > page.end)
  const crossing = rows[at]
  if (!crossing) return
  if (heightOf(crossing) > page.tall && isParted(crossing, page, isFirst && at === 0))
    return tableWith(table, [partRow(crossing, page.end), ...rows.slice(at + 1)])
  while (at > 0 && rows[at - 1]?.matches(NEEDS_NEXT)) at--
  if (at === 0 && !isFirst) return
  return tableWith(table, rows.slice(Math.max(at, 1)))
}

/** The same table with other rows. */
function tableWith(table: HTMLTableElement, rows: readonly Element[]): Element {
  const next = table.cloneNode() as Element
  const body = table.tBodies[0]?.cloneNode() as Element
  body.append(...rows)
  if (table.tHead) next.append(table.tHead.cloneNode(true))
  next.append(body)
  return next
}

function partRow(row: HTMLTableRowElement, end: number): Element {
  const next = row.cloneNode() as Element
  for (const cell of row.cells) {
    const rest = cell.cloneNode() as Element
    rest.append(textBelow(cell, end))
    next.append(rest)
  }
  return next
}

/** Takes the lines of a text off that stand below the end of the page. */
function textBelow(block: Element, end: number): DocumentFragment {
  const range = block.ownerDocument.createRange()
  const texts = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    range.selectNodeContents(text)
    if (range.getBoundingClientRect().bottom <= end) continue
    // The first letter that stands below.
    let [from, to] = [0, text.length - 1]
    range.setStart(text, 0)
    while (from < to) {
      const middle = (from + to) >> 1
      range.setEnd(text, middle + 1)
      if (range.getBoundingClientRect().bottom > end) to = middle
      else from = middle + 1
    }
    range.setStart(text, from)
    range.setEnd(block, block.childNodes.length)
    return range.extractContents()
  }
  return block.ownerDocument.createDocumentFragment()
}
