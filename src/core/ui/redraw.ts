import { Idiomorph } from 'idiomorph'
import { inWords, tongue } from '../language/language'
import { esc, type Html, isSame } from '../values/html'

/** What an element shows: all of its markup, and that of table rows and fields under their ids. */
interface Shown {
  markup: Html
  pieces?: Map<string, Html>
}
let shown = new WeakMap<HTMLElement, Shown>()

/** The next draw reads all markup again. */
export function forgetShown() {
  shown = new WeakMap()
}

/**
 * Shows `markup` in `root` and touches only what differs, so that focus, caret and scroll position stay.
 * What stands inside an element with `data-own` belongs to the code that filled it.
 */
export function redraw(root: HTMLElement, markup: Html) {
  const before = shown.get(root)
  // Most of the time one part of the page changes, and a long list behind it stays as it is.
  if (!before || !isSame(before.markup, markup)) {
    const { short, pieces } = shorten(markup, before?.pieces)
    if (!change(root, read(short))) change(root, read(inWords(markup)))
    shown.set(root, { markup, pieces })
  }
  restoreFields(root, touched)
}

function read(markup: string): DocumentFragment {
  const template = document.createElement('template')
  template.innerHTML = markup
  return template.content
}

/** Reading markup takes the browser longer than all the rest. Of rows and fields that are as before, only the id is left. */
function shorten(markup: Html, before?: Map<string, Html>) {
  const pieces = new Map<string, Html>()
  let isClear = true
  const short = markup.write(part => {
    const tag = tagOf(part)
    if (!tag) return
    const id = String(part.values[0])
    // An id that stands twice tells nothing.
    if (pieces.has(id)) isClear = false
    pieces.set(id, part)
    if (isSame(part, before?.get(id))) return `${part.parts[0]}${esc(id)}" data-same></${tag}>`
  }, tongue())
  return isClear ? { short, pieces } : { short: inWords(markup) }
}

const tags = new WeakMap<readonly string[], string | false>()

/** The tag of markup that is one row or field with an id, and nothing else. */
function tagOf({ parts }: Html): string | false {
  const known = tags.get(parts)
  if (known !== undefined) return known
  const text = parts.join('\0')
  const tag = /^\s*<(tr|input|select|textarea) id="\0"/.exec(text)?.[1] ?? ''
  const begins = text.split(tag === 'input' ? '<' : `<${tag}`).length - 1
  const isOne = tag !== '' && begins === 1 && text.endsWith(tag === 'input' ? '>' : `</${tag}>`)
  tags.set(parts, isOne && tag)
  return isOne && tag
}

/** Makes what stands in an element the same as in fresh markup. Answers whether that was all there: see `rebuild`. */
function change(parent: Element, fresh: ParentNode): boolean {
  const nodes = [...fresh.childNodes]
  const old = [...parent.childNodes]
  if (nodes.length !== old.length || !nodes.every((node, at) => isAlike(node, old[at]) || isNew(node)))
    return rebuild(parent, nodes)
  // Most of the time nothing comes, goes or moves. Then only what differs has to be looked at.
  return nodes.every((node, at) => update(old[at] as ChildNode, node))
}

const isAlike = (one: Node, other?: Node) =>
  one.nodeName === other?.nodeName && (one as Element).id === (other as Element).id

/** What was nowhere on the page has nothing to take over: another screen, say. */
const isNew = (node: Node) => node instanceof Element && node.id !== '' && !document.getElementById(node.id)

function update(old: ChildNode, fresh: ChildNode): boolean {
  if (!isAlike(fresh, old)) {
    // Before the browser lets go of what has the keys, it would lay out once more all that goes with it.
    if (old instanceof HTMLElement && old.contains(document.activeElement)) old.style.display = 'none'
    old.replaceWith(fresh)
    return isWhole(fresh as Element)
  }
  if (!(old instanceof Element && fresh instanceof Element)) {
    if (old.nodeValue !== fresh.nodeValue) old.nodeValue = fresh.nodeValue
    return true
  }
  if (!mayChange(old, fresh)) return true
  for (const { name, value } of fresh.attributes)
    if (isOurs(name) && old.getAttribute(name) !== value) old.setAttribute(name, value)
  for (const name of old.getAttributeNames()) if (isOurs(name) && !fresh.hasAttribute(name)) old.removeAttribute(name)
  const isDone = change(old, fresh)
  if (old.matches(FIELDS)) restore(old as Field)
  return isDone
}

function rebuild(parent: Element, nodes: ChildNode[]) {
  Idiomorph.morph(parent, nodes, {
    morphStyle: 'innerHTML',
    callbacks: {
      beforeNodeMorphed: (old: Node, fresh: Node) => !(old instanceof Element) || mayChange(old, fresh as Element),
      beforeAttributeUpdated: isOurs,
    },
  })
  restoreFields(parent, parent.querySelectorAll<Field>(FIELDS))
  return isWhole(parent)
}

/** What was left out and now stands in another part of the page came there empty. */
const isWhole = (element: Element) => !element.matches('[data-same]') && !element.querySelector('[data-same]')

/** The browser opens and closes details itself. */
const isOurs = (attribute: string) => attribute !== 'open'

const mayChange = (old: Element, fresh: Element) =>
  !fresh.hasAttribute('data-same') &&
  !old.matches('[data-own], [type=file]') &&
  !isUnsent(old, fresh) &&
  !old.isEqualNode(fresh)

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
const FIELDS = 'input:not([type=file]), select, textarea'
const TEXTS = 'textarea, input:not([type=checkbox], [type=radio])'

function isUnsent(old: Element, fresh: Element) {
  if (old !== document.activeElement || !old.matches(TEXTS)) return false
  const [typed, drawn] = [old as HTMLInputElement, fresh as HTMLInputElement]
  return typed.defaultValue === drawn.defaultValue && typed.value !== drawn.value
}

/** Fields that may say something else than what was drawn: the user changed them. */
const touched = new Set<Field>()
export function touch(element: Element) {
  if (!element.matches(FIELDS)) return
  const field = element as Field
  touched.add(field)
  // Whoever chooses one of several takes the choice from another.
  if (field.type === 'radio')
    for (const other of document.getElementsByName(field.name)) touched.add(other as HTMLInputElement)
}

/** A field says what the data says: what was refused goes back. */
function restoreFields(root: Element, fields: Iterable<Field>) {
  const owner = root.closest('[data-own]')
  // Text that the data may not have yet stays, as long as the user is in its field.
  const typedInto = document.activeElement?.matches(TEXTS) && document.activeElement
  for (const field of fields) {
    if (!field.isConnected) touched.delete(field)
    if (field === typedInto || field.closest('[data-own]') !== owner) continue
    restore(field)
    touched.delete(field)
  }
}

function restore(field: Field) {
  if (field instanceof HTMLSelectElement) {
    const chosen = field.querySelector<HTMLOptionElement>('option[selected]') ?? field.options[0]
    if (chosen) chosen.selected = true
  } else if (field.value !== field.defaultValue && field.matches(TEXTS)) field.value = field.defaultValue
  else if (field instanceof HTMLInputElement) field.checked = field.defaultChecked
}
