/**
 * Parts each .paper that is longer than its page into as many as it takes, so that preview, print and PDF show the same
 * pages. Tables go on below their head, and what has `data-every` comes back on every page: a head or a foot, or what lies
 * over the paper.
 */
export function breakPapers(page: ParentNode, height: number) {
  for (const paper of page.querySelectorAll<HTMLElement>(':is(main, .preview) > .paper')) {
    const tables = [...paper.querySelectorAll<HTMLTableElement>(':scope > table')]
    for (const table of tables) fitTable(table, paper)
    fitPage(paper, height)
    for (const table of tables) keepColumns(table)
    const pages = [paper]
    while (heightOf(paper) > height + ROUNDING) {
      // Below the last block there is the foot, or only the edge of the paper.
      const last = blocksOf(paper).at(-1)
      const end = topOf(paper) + height - (last ? bottomOf(paper) - bottomOf(last) : 0)
      // What stays is laid out already: moving it on from page to page would take long.
      const full = takePage(paper, { end, tall: height / 2 })
      // Nothing of it can be parted.
      if (!full) break
      paper.before(full)
      pages.splice(-1, 0, full)
      keepWhole(full, height)
    }
    if (pages.length > 1) for (const [at, page] of pages.entries()) numberPage(page, at + 1, pages.length)
    if (Number.isFinite(height)) keepWhole(paper, height)
  }
}

/** How small a paper may become to fit on one page, step by step. */
const SMALLER = [0.97, 0.94, 0.91, 0.88]

/** What is a little too long for one page becomes smaller: the next would hold a signature and nothing else. */
function fitPage(paper: HTMLElement, height: number) {
  const { offsetWidth, offsetHeight, style } = paper
  if (offsetHeight <= height + ROUNDING || offsetHeight > height * 1.2) return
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
export function keepColumns(table: HTMLTableElement) {
  const heads = [...(table.tHead?.rows[0]?.cells ?? [])]
  // To a fraction of a pixel, or the longest word of a column would be broken.
  const widths = heads.map(head => getComputedStyle(head).width)
  for (const [at, { style }] of heads.entries()) style.width = widths[at] ?? ''
  table.style.tableLayout = 'fixed'
}

/** Some papers tell which page it is. */
function numberPage(page: Element, no: number, count: number) {
  const place = page.querySelector(':scope > .pageno')
  if (place) place.textContent = `Page ${no} of ${count}`
}

const isLying = (block: Element) => getComputedStyle(block).position === 'absolute'

/** What stands on a paper once, from top to bottom. */
const blocksOf = (paper: Element) =>
  [...paper.children].filter(block => !isLying(block) && !block.matches('[data-every]'))

/** Takes off what stands above the end of the page. */
function takePage(paper: HTMLElement, page: Page): HTMLElement | undefined {
  const blocks = blocksOf(paper)
  const all = [...paper.children]
  const upper = takeBlocks(blocks, page)
  if (!upper) return
  const full = paper.cloneNode() as HTMLElement
  for (const part of all)
    if (blocks.includes(part)) full.append(...upper.splice(0, 1))
    else full.append(part.matches('[data-every]') ? part.cloneNode(true) : part)
  return full
}

function takeBlocks(blocks: readonly Element[], page: Page): Element[] | undefined {
  const at = keepEnd(
    blocks,
    blocks.findIndex(block => bottomOf(block) > page.end),
    page,
  )
  const crossing = blocks[at]
  if (!crossing) return
  const part = partOff(crossing, page, at === 0)
  if (part) return [...blocks.slice(0, at), part]

  // The first block stays, or no page would ever be done. A footer doesn't go alone.
  const from = Math.max(crossing.matches('footer') ? at - 1 : at, 1)
  if (from === blocks.length) return
  const [last, ...others] = blocks.slice(0, from).reverse()
  // What sums up a table takes its last row along.
  const rows = isTable(last) ? rowsOf(last) : []
  const upper = rows.length > 1 ? tableWith(last as HTMLTableElement, rows.slice(0, -1)) : (last as Element)
  return [...others.reverse(), upper]
}

/** What stands below the last table stays together: the last page has the totals, not only a signature. */
function keepEnd(blocks: readonly Element[], at: number, { end }: Page): number {
  const from = blocks.findLastIndex(isTable) + 1
  const [top, table, first, last] = [blocks[0], blocks[from - 1], blocks[from], blocks.at(-1)]
  if (at <= from || !isTable(table) || !top || !first || !last) return at
  // It comes below the head of the table and its last row.
  const above = [table.tHead, rowsOf(table).at(-1)].reduce((sum, part) => sum + (part ? heightOf(part) : 0), 0)
  return bottomOf(last) - topOf(first) + above <= end - topOf(top) ? from : at
}

const isTable = (block: Element | undefined): block is HTMLTableElement => block?.tagName === 'TABLE'

const rowsOf = (table: HTMLTableElement) => [...(table.tBodies[0]?.rows ?? [])]

/** What of a block stands on this page; nothing when it stays in one piece. */
function partOff(block: Element, page: Page, isFirst: boolean): Element | undefined {
  if (isTable(block)) return partTable(block, page, isFirst)
  const flow = block.querySelector('[data-flow]')
  if (!flow || !isParted(block, page, isFirst)) return
  // What stands beside the text comes at its end, and leaves it the whole width until then.
  const others = [...block.children].filter(other => other !== flow)
  for (const other of others) other.remove()
  const part = block.cloneNode() as Element
  const text = partText(flow, Math.min(page.end, bottomOf(flow) - A_FEW_LINES))
  leaveHeads(text, flow)
  part.append(text)
  block.append(...others)
  return part
}

/** A head goes with the text below it. */
function leaveHeads(text: Element, rest: Element) {
  for (let last = text.lastElementChild; last; last = text.lastElementChild) {
    const isHead = last.matches(NEEDS_NEXT)
    if (!isHead && last.textContent?.trim()) return
    last.remove()
    if (isHead) rest.prepend(last)
  }
}

const isParted = (block: Element, { end, tall }: Page, isFirst: boolean) =>
  isFirst || (heightOf(block) > tall && end - topOf(block) > A_FEW_LINES)

function partTable(table: HTMLTableElement, page: Page, isFirst: boolean): Element | undefined {
  const rows = rowsOf(table)
  let at = rows.findIndex(row => bottomOf(row) > page.end)
  const crossing = rows[at]
  if (!crossing) return
  if (heightOf(crossing) > page.tall && isParted(crossing, page, isFirst && at === 0)) {
    const part = crossing.cloneNode() as Element
    part.append(...[...crossing.cells].map(cell => partText(cell, page.end)))
    return tableWith(table, [...rows.slice(0, at), part])
  }
  while (at > 0 && rows[at - 1]?.matches(NEEDS_NEXT)) at--
  if (at === 0 && !isFirst) return
  return tableWith(table, rows.slice(0, Math.max(at, 1)))
}

/** The same table with some of its rows. */
function tableWith(table: HTMLTableElement, rows: readonly Element[]): Element {
  const part = table.cloneNode() as Element
  const body = table.tBodies[0]?.cloneNode() as Element
  body.append(...rows)
  if (table.tHead) part.append(table.tHead.cloneNode(true))
  part.append(body)
  return part
}

/** The same block with those lines of its text that stand above the end of the page. */
function partText(block: Element, end: number): Element {
  const range = block.ownerDocument.createRange()
  const texts = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT)
  let text = texts.nextNode() as Text | null
  const isAbove = () => range.getBoundingClientRect().bottom <= end
  for (; text; text = texts.nextNode() as Text | null) {
    range.selectNodeContents(text)
    if (!isAbove()) break
  }
  range.selectNodeContents(block)
  if (text) {
    // The first letter that stands below.
    let [from, to] = [0, text.length - 1]
    range.setStart(text, 0)
    while (from < to) {
      const middle = (from + to) >> 1
      range.setEnd(text, middle + 1)
      if (isAbove()) from = middle + 1
      else to = middle
    }
    range.setStart(block, 0)
    range.setEnd(text, from)
  }
  const part = block.cloneNode() as Element
  part.append(range.extractContents())
  return part
}
