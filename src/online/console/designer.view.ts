/*
 * Lets a developer design the printed layout of one type of document, or of all, beside a live
 * preview. begin() turns the layout in force into a draft of plain fields and ticks, the actions
 * change that draft, and designed() turns it back into a layout for both the preview and
 * laySave(). The draft belongs to the type noted in S.layBegun; clearing that note makes the next
 * drawing begin a new draft. Drawing needs no session of its own, but saving and resetting demand
 * one and go through asOperator().
 */
import { Refusal } from '../../core/access/access'
import { shortFor } from '../../core/language/language'
import { T, typeName } from '../../core/trade/doctypes'
import { action, CHECKED, onChange, onClick, VALUE } from '../../core/ui/actions'
import { askConfirm, toast } from '../../core/ui/dialogs'
import { type Form, form } from '../../core/ui/forms/form'
import { fill, type Input, inputDrawer } from '../../core/ui/forms/input'
import { icon } from '../../core/ui/icons'
import { preview } from '../../core/ui/output/preview'
import { CO, S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { readNumber } from '../../core/values/values'
import {
  columnName,
  type DocLayout,
  GRIDS,
  isFullColor,
  LAY_FONTS,
  LAY_PARTS,
  LAY_SECS,
  type LayoutStyle,
  layFor,
  savedLayouts,
  type TextBlock,
  wholeLayout,
} from '../../printing/designed/layout'
import { isClosed, laySafeCSS, MOST_CSS } from '../../printing/designed/safecss'
import { paperFor, paperOf, renderPaper } from '../../printing/render'
import { laySample } from '../../printing/settings/sample'
import { asOperator, DEV_TABS } from './console.view'
import { saveLayout } from './layouts'
import { devSession } from './operator'

/** A layout as it is filled in. */
interface Edited extends Omit<DocLayout, 'labels' | 'style' | 'hide' | 'colsHide'>, LayoutStyle {
  /** "Old = New", one a line. */
  labels: string[]
  /** What is printed. */
  parts: string[]
  /**
   * Names of the ticked columns. As with parts and sections, this says what is shown, while the
   * stored layout says what is hidden; begin() and designed() turn one into the other.
   */
  columns: string[]
  /**
   * Which keys of `order` are shown, those of text blocks included. The order itself is kept
   * apart, in `order`.
   */
  sections: string[]
}

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The type of documents whose layout is designed; "*" stands for all. */
    layType?: string
    /** The one that was begun. */
    layBegun?: string
  }
}

/**
 * Stands among the saved layouts like a type, as the key of the one for all documents.
 */
const ALL = '*'
const typeOf = () => S.layType ?? 'TI'
/** The type that the sample has. */
const shownType = () => (typeOf() === ALL ? 'TI' : typeOf())
const nameOf = (type: string) => (type === ALL ? 'all documents' : typeName(CO(), type))

/** The sample as it is without any layout. */
const usualPaper = () => paperOf(CO(), laySample(CO(), shownType()))

/**
 * Taken from the paper without a layout, so that columns which the layout hides or renames can
 * still be ticked under their usual names.
 */
const columnsOf = () => usualPaper().columns.map(({ label }) => [columnName(label), label] as const)

/**
 * `part` sorts the fields into the folds of drawDesigner(), which draws them by group. Sections
 * and text blocks have no fields here; the actions further down change them in the draft.
 */
const design: Form<Edited> = form('lay', [
  {
    key: 'parts',
    label: 'Parts',
    kind: 'ticks',
    options: () => Object.entries(LAY_PARTS).map(([key, { name }]) => [key, name]),
    part: 'parts',
  },
  {
    key: 'title',
    label: 'Title (blank = standard)',
    width: 'full',
    part: 'words',
    // A getter, because the usual title depends on the chosen type and the company and so has to
    // be looked up at each drawing.
    get hint() {
      return usualPaper().title.text
    },
  },
  { key: 'labels', label: 'Rename labels – one per line: Old = New', kind: 'list', width: 'full', part: 'words' },
  {
    key: 'columns',
    label: 'Printed',
    kind: 'ticks',
    options: columnsOf,
    hint: 'No columns on the sample.',
    part: 'columns',
  },
  { key: 'font', label: 'Font', options: () => LAY_FONTS, part: 'look' },
  { key: 'color', label: 'Main colour', part: 'look', draw: draft => drawColor(draft) },
  {
    // No number: an empty one would be 0.
    key: 'pad',
    label: 'Page margin (px, blank = standard)',
    missing: ({ pad }) => (Number.isNaN(readNumber(pad)) ? 'The page margin is no number' : undefined),
    part: 'look',
  },
  {
    key: 'line',
    label: 'Line spacing',
    // The values are texts, which is why begin() turns the stored line spacing into one; otherwise
    // no option would match it.
    options: () => [
      ['', 'Standard'],
      ['1.2', 'Tight'],
      ['1.6', 'Relaxed'],
      ['1.9', 'Wide'],
    ],
    part: 'look',
  },
  { key: 'grid', label: 'Table lines', options: () => GRIDS, part: 'look' },
  { key: 'thBg', label: 'Table header colour (blank = main colour)', hint: '#0f766e', part: 'look' },
  { key: 'css', label: 'Advanced CSS', kind: 'area', width: 'full', headed: true, part: 'css' },
])

/**
 * A colour input can't be empty; the browser would show black. It shows the usual colour instead
 * while none is chosen, and designed() takes that colour to mean none.
 */
const drawColor = ({ color }: Edited) => html`
  <div class="field">
    <label for="lay-color">Main colour</label>
    <input id="lay-color" type="color" value="${color || usualPaper().color}" ${onChange(design.set, 'color', VALUE)}>
  </div>`

function begin() {
  const type = typeOf()
  // Drawing calls this every time. Without this line each redraw would throw away what was filled
  // in since.
  if (S.layBegun === type) return
  const { hide, colsHide, labels, style, ...layout } = wholeLayout(layFor(type))
  // Compared in lower case, so 'QTY' in a stored layout still hides the column 'Qty'.
  const hidden = new Set(colsHide.map(label => columnName(label).toLowerCase()))
  // Labels become lines of text, ['Qty', 'Pieces'] turning into 'Qty = Pieces'. What is hidden
  // becomes its opposite: ticks for the parts, columns and sections that remain.
  design.start({
    ...layout,
    ...style,
    line: String(style.line),
    labels: labels.map(([old, now]) => `${old} = ${now}`),
    parts: Object.keys(LAY_PARTS).filter(key => !hide[key]),
    columns: columnsOf().flatMap(([name]) => (hidden.has(name.toLowerCase()) ? [] : name)),
    sections: layout.order.filter(key => !hide[key]),
  })
  S.layBegun = type
}

/** What was filled in, as a layout. */
function designed(): DocLayout {
  // What is left in `layout` has the same form in the draft as when stored, such as the order and
  // the blocks, and is taken over as it is.
  const { labels, parts, columns, sections, font, color, pad, line, grid, thBg, thColor, ...layout } = design.draft()
  // Parts and sections are ticked separately but share the one `hide` of the layout, so both lists
  // of unticked keys are joined.
  const unseen = [
    ...Object.keys(LAY_PARTS).filter(key => !parts.includes(key)),
    ...layout.order.filter(key => !sections.includes(key)),
  ]
  const offered = columnsOf().map(([name]) => name)
  // The sample may lack columns that were hidden for others.
  const others = (layFor(typeOf())?.colsHide ?? []).filter(label => !offered.includes(columnName(label)))
  // Built afresh at each call, for each preview as well as for saving, so half-typed input has to
  // pass: a line without '=' is left out, and a header colour that is not yet a full colour counts
  // as blank.
  return {
    ...layout,
    labels: labels.flatMap(line => {
      // Splits at the first '=', so 'Rate = Price = net' renames 'Rate' to 'Price = net'. 'Rate ='
      // gives an empty new name, and a line with nothing before the '=' is dropped.
      const [, old = '', now = ''] = /^([^=]*)=(.*)$/.exec(line) ?? []
      return old.trim() ? [[old.trim(), now.trim()] as [string, string]] : []
    }),
    hide: Object.fromEntries(unseen.map(key => [key, true])),
    colsHide: [...others, ...offered.filter(name => !columns.includes(name))],
    // Who chooses the usual colour again gets what that is later on.
    style: {
      font,
      color: color === usualPaper().color ? '' : color,
      pad,
      line,
      grid,
      thBg: isFullColor(thBg) ? thBg : '',
      thColor,
    },
  }
}

const chooseType = action('layType', {}, (type: string) => {
  S.layType = type
  // Makes the next drawing begin with the layout of the new type. Changes to the old one that were
  // not saved are lost.
  S.layBegun = undefined
})

// Sections and text blocks --------------------------------------------------------------------------------------------

const blockOf = (id: string) => design.draft().blocks.find(block => block.id === id)

const showSection = action('laySection', {}, (key: string, isShown: boolean) => {
  const draft = design.draft()
  // The key keeps its place in `order`, so a section that is hidden and shown again comes back
  // where it was. That it goes to the end of `sections` doesn't matter, since that list is only
  // asked whether it contains a key.
  draft.sections = isShown ? [...draft.sections, key] : draft.sections.filter(one => one !== key)
})

const layMove = action('layMove', {}, (key: string, step: number) => {
  const { order } = design.draft()
  const at = order.indexOf(key)
  const other = order[at + step]
  // Beyond either end there is no neighbour and nothing happens. The first check is needed too:
  // for an unknown key `at` is -1, and a step of 1 would overwrite the first entry.
  if (at < 0 || other === undefined) return
  // Swaps two neighbours: with a, b, c, moving b by -1 finds a at place 0 and gives b, a, c.
  order[at + step] = key
  order[at] = other
})

const layBlockAdd = action('layBlockAdd', {}, () => {
  const { blocks, order, sections } = design.draft()
  // Made from the time in milliseconds. The id serves as key in `order` and `sections` and as the
  // id of the block's element on the page.
  const id = `blk${Date.now().toString(36)}`
  const text = 'Thank you for your business – {company}'
  blocks.push({ id, text, align: 'center', size: 12, bold: false, box: false })
  // The block has to be in all three lists: `order` gives it a line among the sections, and
  // without its key in `sections` designed() would hide it.
  order.push(id)
  sections.push(id)
})

const layBlockDel = action('layBlockDel', {}, (id: string) => {
  const draft = design.draft()
  draft.blocks = draft.blocks.filter(block => block.id !== id)
  // An id left in `sections` has no effect, since designed() and drawSection() go by `order`.
  draft.order = draft.order.filter(key => key !== id)
})

/**
 * The text has to stay first, because drawBlock() sets the first input on a line of its own and
 * the others in a row below.
 */
const BLOCK: Input<TextBlock>[] = [
  { key: 'text', label: 'Text', kind: 'area' },
  {
    key: 'align',
    label: 'Alignment',
    options: () => [
      ['left', shortFor('Left', 'On the left')],
      ['center', 'Centre'],
      ['right', 'Right'],
    ],
  },
  { key: 'size', label: 'Size (7 to 40)', kind: 'number' },
  { key: 'bold', label: 'bold', kind: 'checkbox' },
  { key: 'box', label: 'box', kind: 'checkbox' },
]

const fillBlock = action('layBlock', {}, (id: string, name: string, given: string | boolean) => {
  const block = blockOf(id)
  // A block that has been removed meanwhile is passed over. Otherwise the block in the draft is
  // changed directly.
  if (block) fill(BLOCK, block, name, given)
})

function drawBlock(block: TextBlock): Html {
  // `args` puts the block's id before what the input itself hands over, so one action serves the
  // inputs of all blocks.
  const draw = (input: Input<TextBlock>) =>
    inputDrawer(input, { set: fillBlock, args: [block.id], alone: true })(block, `${block.id}-${input.key}`)
  const [text, ...others] = BLOCK
  return html`
    <div class="stack" id="${block.id}">
      ${text && draw(text)}
      <div class="row">
        ${others.map(input => (input.kind === 'checkbox' ? html`<label class="tick">${draw(input)} ${input.label as string}</label>` : draw(input)))}
        <button class="btn low" ${onClick(layBlockDel, block.id)}>Remove</button>
      </div>
    </div>`
}

function drawSection(key: string, at: number, order: readonly string[]): Html {
  // A key that is no standard section belongs to a text block, which goes by the first 30
  // characters of its text.
  const name = LAY_SECS[key] ?? `Text block: ${blockOf(key)?.text.slice(0, 30)}`
  return html`
    <li class="row" id="lay-sec-${key}">
      <label class="tick"><input type="checkbox" ${design.draft().sections.includes(key) && 'checked'} ${onChange(showSection, key, CHECKED)}> <span dir="auto">${name}</span></label>
      <span class="row push">
        ${at > 0 && html`<button class="btn low icon" aria-label="Move up" title="Move up" ${onClick(layMove, key, -1)}>↑</button>`}
        ${at < order.length - 1 && html`<button class="btn low icon" aria-label="Move down" title="Move down" ${onClick(layMove, key, 1)}>↓</button>`}
      </span>
    </li>`
}

// Saving --------------------------------------------------------------------------------------------------------------

function demandSession() {
  // Asked before anything is read or confirmed, so that nobody answers questions for work that
  // can't be done.
  if (!devSession()) throw new Refusal('Developer session ended – sign in again')
}

const laySave = action('laySave', {}, async () => {
  demandSession()
  // Reads the form for its checks; its answer isn't used. The layout comes from designed(), which
  // adds the order and blocks that have no fields.
  design.read()
  const type = typeOf()
  const layout = designed()
  // Measures the CSS as typed, before cleaning, so text that would be removed counts as well.
  if (layout.css.length > MOST_CSS) throw new Refusal(`At most ${MOST_CSS} characters of CSS`, { field: 'css' })
  const css = laySafeCSS(layout.css)
  // Checks the cleaned text, as that is what gets stored. A bracket left open could swallow the
  // rules that follow it on the page.
  if (!isClosed(css)) throw new Refusal('The CSS has a bracket or a quote without its partner', { field: 'css' })
  const saved = new Date().toISOString()
  // The cleaned CSS replaces the typed one here. If this fails, the error ends the action before
  // the message below, and the draft stays as it was.
  await asOperator(() => saveLayout(type, { ...layout, css, saved }))
  toast(`Layout saved – ${nameOf(type)} now print with it`, 'ok')
})

const layReset = action('layReset', {}, async () => {
  demandSession()
  const type = typeOf()
  if (!(await askConfirm(`Use the standard paper again for ${nameOf(type)}?`, 'Use standard'))) return
  // Saving without a layout takes the type's own one away.
  await asOperator(() => saveLayout(type))
  // The draft still holds the removed layout. This makes the next drawing begin with whatever
  // applies now, which may be the layout for all documents.
  S.layBegun = undefined
  toast('Back to the standard paper', 'ok')
})

// The panel -----------------------------------------------------------------------------------------------------------

function drawTypes(): Html {
  const saved = savedLayouts()
  const types = [[ALL, 'All documents (default)'], ...Object.keys(T).map(type => [type, typeName(CO(), type)])] as const
  const names = Object.keys(saved).map(type => (type === ALL ? 'All documents' : typeName(CO(), type)))
  // Holds when the type has no layout of its own but there is one for all. For '*' itself both
  // halves ask about the same layout, so the note doesn't appear there.
  const follows = !saved[typeOf()] && saved[ALL]
  return html`
    <div class="form">
      <div class="field full">
        <label for="lay-type">Document</label>
        <select id="lay-type" ${onChange(chooseType, VALUE)}>
          ${types.map(([type = '', name]) => html`<option value="${type}" ${type === typeOf() && 'selected'}>${name}${saved[type] && ' ✓'}</option>`)}
        </select>
      </div>
    </div>
    <p class="muted">Custom layouts: ${names.join(', ') || 'none yet – every document uses the standard paper'}${follows && ' · this document now follows “All documents”'}</p>`
}

function drawDesigner(): Html {
  // Has to come before the draft is read below, or a newly chosen type would be drawn with the
  // draft of the one before.
  begin()
  const company = CO()
  const { order, blocks } = design.draft()
  const sample = laySample(company, shownType())
  // The sample may be one of the company's own documents; looking for its id among them decides
  // what the heading of the preview says.
  const isReal = company.docs.some(({ id }) => id === sample.id)
  const fold = (key: string, title: string, body: Html, isOpen = false) =>
    html`<details id="lay-fold-${key}" ${isOpen && 'open'}><summary>${icon('chevron-down')} ${title}</summary><div class="stack">${body}</div></details>`
  // The preview is drawn from designed(), the function that saving uses, so it shows changes that
  // are not saved yet. The way back to standard appears only for a type that has a saved layout of
  // its own.
  return html`
    <div class="sampled designer">
      <div class="stack">
        ${drawTypes()}
        ${fold(
          'sections',
          'Sections – show and order',
          html`
            <ul>${order.map(drawSection)}</ul>
            <div class="row"><button class="btn" ${onClick(layBlockAdd)}>+ Text block</button><span class="muted">Tokens: {number} {date} {due} {customer} {total} {company} …</span></div>
            ${blocks.map(drawBlock)}`,
          true,
        )}
        ${fold('parts', 'Parts', design.draw('parts'))}
        ${fold('words', 'Title & labels', design.draw('words'))}
        ${fold('columns', 'Item table columns', html`${design.draw('columns')}<p class="muted">Rename a column under “Title & labels”.</p>`)}
        ${fold('look', 'Look', design.draw('look'))}
        ${fold('css', 'Advanced CSS', html`${design.draw('css')}<p class="muted">Applies inside this paper only. Links, imports and scripts are removed.</p>`)}
      </div>
      <section class="sample">
        <div class="row">
          <button class="btn pri" ${onClick(laySave)}>Save for this company</button>
          ${savedLayouts()[typeOf()] && html`<button class="btn out" ${onClick(layReset)}>Back to standard</button>`}
        </div>
        <h2>Preview – <span dir="auto">${sample.number}</span> ${isReal ? '(a real document of this company)' : '(sample data)'}</h2>
        ${preview('lay-preview', [renderPaper(company, sample, '', designed())], paperFor(company, sample.type))}
      </section>
    </div>`
}

export function install() {
  // Without `load` the tab asks the server for nothing and is drawn at once. The console calls
  // drawDesigner() at each redraw, which is why begin() must not start over each time.
  DEV_TABS.push({ key: 'lay', title: 'Document layouts', draw: drawDesigner })
}
