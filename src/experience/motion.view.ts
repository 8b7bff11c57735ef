import { fmtNumber } from '../core/money/money'
import { drawingSteps, drawnSteps } from '../core/ui/page'
import { CO, S } from '../core/ui/state'

// What moves on the screen, for whoever likes it: applyUI tells by the class `qlmo`. Whatever is done ends it at once,
// and what stands still costs nothing. The stylesheet moves the rest.

const isOn = () => document.body.classList.contains('qlmo')
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]

const EASE = 'cubic-bezier(0.2, 0.8, 0.2, 1)'

let arriving: Animation[] = []

/** Nobody waits for a button, or types into a field that moves. */
function settle() {
  for (const animation of arriving) animation.cancel()
  arriving = []
}

/** Cards rise one after another below the title band. Printed documents never move. */
function slideIn() {
  const drop = { offset: 0, opacity: 0.4, transform: 'translateY(-8px)' }
  const rise = { offset: 0, opacity: 0, transform: 'translateY(14px) scale(0.985)' }
  const cards = all('.body > .card, .body > :is(.kpis, .cards) > *').filter(
    card => card.getBoundingClientRect().top < innerHeight && !card.querySelector('.paper'),
  )
  arriving = [
    ...all('.band').map(band => band.animate(drop, { duration: 380, easing: EASE })),
    ...cards.map(card => {
      const place = [...(card.parentElement?.children ?? [])].indexOf(card)
      return card.animate(rise, { duration: 420, delay: 50 * Math.min(place, 4), easing: EASE, fill: 'backwards' })
    }),
  ]
}

interface Count {
  node: Text
  /** What was drawn. */
  text: string
  /** What it says when a share of the way is done. */
  at: (share: number) => string
}

const COUNTED = 12
const COUNT_MS = 650

let counts: Count[] = []
let begun = 0
let next = 0

/** Counts the first number of a text, as the company writes numbers. */
function countOf(node: ChildNode | null): Count | [] {
  if (!(node instanceof Text)) return []
  const company = CO()
  const text = node.data
  const [number = ''] = /\d+([.,\u00a0\u202f]\d+)*/.exec(text) ?? []
  const [whole = '', part = ''] = number.split(fmtNumber(company, 0.5, 1).charAt(1))
  const end = Number(`${whole.replace(/\D/g, '')}.${part}`)
  if (!(end >= 2)) return []
  return { node, text, at: share => text.replace(number, fmtNumber(company, end * share, part.length)) }
}

function count() {
  cancelAnimationFrame(next)
  const done = Math.min(1, (performance.now() - begun) / COUNT_MS)
  for (const { node, text, at } of counts) node.data = done < 1 ? at(1 - (1 - done) ** 3) : text
  if (done === 1) counts = []
  if (counts.length) next = requestAnimationFrame(count)
}

/** A redraw compares what the page says with the data. */
function sayAll() {
  for (const { node, text } of counts) node.data = text
}

let lastPlace = ''

/** Another screen or tab slides in. Whatever else is drawn stays where it is. */
function drawn() {
  // What has another amount by now isn't counted any more.
  counts = counts.filter(({ node, text }) => node.isConnected && node.data === text)
  const place = JSON.stringify([S.view, S.repOpen ? S.repTab : S.repHome, S.hrTab, S.payTab, S.listTabs])
  if (isOn() && place !== lastPlace && document.querySelector('.band')) {
    lastPlace = place
    settle()
    // Without a graphics card, the screen would be there later.
    if (document.body.classList.contains('blurs')) slideIn()
    begun = performance.now()
    const figures = S.view === 'dash' ? all('.main .kpi .v') : []
    counts = figures.slice(0, COUNTED).flatMap(({ firstChild }) => countOf(firstChild))
  }
  if (counts.length) count()
}

/** What leans towards the mouse. */
const TILES = '.tile, .kpi'
let tilted: HTMLElement | null = null

function tilt(tile: HTMLElement | null, { clientX, clientY }: PointerEvent) {
  if (tile !== tilted && tilted) tilted.style.transform = ''
  tilted = tile
  if (!tile) return
  const { left, top, width, height } = tile.getBoundingClientRect()
  const [x, y] = [(clientX - left) / width - 0.5, (clientY - top) / height - 0.5]
  tile.style.transform = `perspective(600px) rotateX(${(-7 * y).toFixed(2)}deg) rotateY(${(9 * x).toFixed(2)}deg) translateZ(4px)`
}

let resting: ReturnType<typeof setTimeout> | undefined

/** The light behind the screens moves with the mouse, and rests soon after it: an idle window takes no processor time. */
function wake() {
  clearTimeout(resting)
  document.body.classList.add('qlmo-awake')
  resting = setTimeout(() => document.body.classList.remove('qlmo-awake'), 3000)
}

/** The spot is drawn by the stylesheet, where the pointer is. */
function ripple(button: Element, { clientX, clientY }: PointerEvent) {
  const { left, top, width, height } = button.getBoundingClientRect()
  const zoom = button.currentCSSZoom ?? 1
  const at = `translate(${(clientX - left) / zoom}px, ${(clientY - top) / zoom}px)`
  const size = (2.2 * Math.max(width, height)) / zoom
  button.animate(
    [
      { opacity: 0.22, transform: `${at} scale(0)` },
      { opacity: 0, transform: `${at} scale(${size / 10})` },
    ],
    { duration: 550, easing: 'ease-out', pseudoElement: '::after' },
  )
}

export function install() {
  drawingSteps.push(sayAll)
  drawnSteps.push(drawn)
  const passive = { passive: true, capture: true }
  addEventListener('keydown', settle, passive)
  addEventListener(
    'pointerdown',
    event => {
      settle()
      const button = event.target instanceof Element && event.target.closest('.btn, .tile')
      if (isOn() && button) ripple(button, event)
    },
    passive,
  )
  addEventListener(
    'pointermove',
    event => {
      if (!isOn()) return
      wake()
      const isMouse = event.pointerType === 'mouse' && event.target instanceof Element
      tilt(isMouse ? event.target.closest<HTMLElement>(TILES) : null, event)
    },
    passive,
  )
  document.documentElement.addEventListener('pointerleave', event => tilt(null, event))
}
