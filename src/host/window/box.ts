import { tongueOf } from '../../core/language/tongue'
import looks from '../../core/ui/looks/base.css?inline'
import themes from '../../core/ui/looks/themes.css?inline'
import type { Html } from '../../core/values/html'
import words from '../dialogs/words.json'
import { queue } from '../files'
import { WindowClosed } from './devtools'
import { inWindow } from './window'

/** What the user did: the value of the button that he pressed, none when he closed the box, and what he had typed. */
export interface Press {
  value: string
  typed: string
}

const inTurn = queue()

/**
 * Opens a box over whatever the window shows, out of reach for the page. `draw` fills it, as often as needed, and
 * answers what the user does next. Boxes wait for each other.
 */
export const inBox = <Result>(use: (draw: (content: Html) => Promise<Press>) => Promise<Result>): Promise<Result> =>
  inTurn(() => use(draw).finally(() => inPage(closeBox).catch(() => {})))

/** The window's language is all that the box learns of the page: what it says comes from here. */
let language = 'en' as keyof typeof words

async function inLanguage(content: Html): Promise<string> {
  const { result } = await inPage(() => document.documentElement.lang)
  // While the program's page is away, its place has none.
  language = result?.value || language
  return Object.hasOwn(words, language) ? content.write(undefined, tongueOf(language, words[language])) : content.text
}

async function draw(content: Html): Promise<Press> {
  for (;;) {
    const answer = await inLanguage(content)
      .then(text => inPage(drawBox, text, looks + themes))
      .catch(error => {
        if (error instanceof WindowClosed) return { result: { value: { value: '', typed: '' } } }
      })
    if (answer?.exceptionDetails) throw new Error(answer.exceptionDetails.exception.description)
    if (answer) return answer.result.value
    // Another page took the place of the one with the box.
    await new Promise(goOn => setTimeout(goOn, 50))
  }
}

/** Runs a function in the page, but in a world of its own: the page's code shares no objects with it. */
async function inPage<Args extends string[]>(run: (...args: Args) => unknown, ...args: Args) {
  const { frameTree } = await inWindow('Page.getFrameTree')
  const world = await inWindow('Page.createIsolatedWorld', { frameId: frameTree.frame.id, worldName: 'box' })
  return inWindow('Runtime.callFunctionOn', {
    ...world,
    functionDeclaration: String(run),
    arguments: args.map(value => ({ value })),
    awaitPromise: true,
    returnByValue: true,
  })
}

// The browser gets the text of these two functions: they know nothing of this file.

/** What they keep in their world. */
type World = typeof globalThis & { box?: HTMLDialogElement; answer(value: string): void }

async function drawBox(content: string, looks: string): Promise<Press> {
  while (document.readyState === 'loading') await new Promise(goOn => setTimeout(goOn, 20))
  const world = globalThis as World
  if (!world.box) {
    const place = document.createElement('host-box')
    place.style.setProperty('--font-body', getComputedStyle(document.body).getPropertyValue('--font-body'))
    place.style.position = 'fixed'
    const inside = place.attachShadow({ mode: 'closed' })
    inside.innerHTML = `<style>${looks.replaceAll(':root', ':host')}</style>`
    // The styles are those of a page, and this user may have chosen others than the usual ones.
    const body = inside.appendChild(document.createElement('body'))
    body.className = document.body.className
    body.style.zoom = document.body.style.zoom
    const box = body.appendChild(document.createElement('dialog'))
    box.className = 'modal'
    box.setAttribute('aria-labelledby', 'head')
    // The page can send clicks and keys, too, but the browser knows the user's.
    box.onclick = ({ target, isTrusted, detail }) => {
      const button = (target as Element).closest('button')
      // The second half of a double click meets what the first half brought.
      if (isTrusted && button && detail < 2) world.answer(button.value)
    }
    // Heard a moment later, when the next question may be there already.
    box.onclose = () => world.box === box && world.answer('')
    world.box = box
    document.documentElement.append(place)
    const press = (event: KeyboardEvent) => {
      // The page may have opened a dialog in front of this one meanwhile.
      const isFront = [place, document.body].includes(document.activeElement as HTMLElement)
      if (!place.isConnected || !isFront) return
      // What is pressed here isn't meant for the page.
      event.stopImmediatePropagation()
      const { type, key, repeat, shiftKey, isTrusted } = event
      if (type !== 'keydown' || !isTrusted) return
      const all = [...box.querySelectorAll<HTMLElement>('button:enabled, input')]
      const at = all.indexOf(inside.activeElement as HTMLElement)
      const step = { Tab: shiftKey ? -1 : 1, ArrowDown: 1, ArrowUp: -1 }[key]
      if (step) all.at((at + step) % all.length)?.focus()
      else if (key !== 'Enter') return
      else if (all[at]?.matches('input')) world.answer(box.querySelector<HTMLButtonElement>('.pri')?.value ?? '')
      // Held down, the key was meant for what was there before.
      else if (!repeat) return
      event.preventDefault()
    }
    for (const type of ['keydown', 'keypress', 'keyup'] as const) addEventListener(type, press, true)
  }
  const { box } = world
  box.innerHTML = content
  if (!box.open) box.showModal()
  const first = box.querySelector<HTMLElement>('[autofocus]') ?? box.querySelector<HTMLElement>('.entry, .btn')
  first?.focus()
  if (first instanceof HTMLInputElement) first.select()
  return new Promise(done => {
    world.answer = value => done({ value, typed: box.querySelector('input')?.value ?? '' })
  })
}

function closeBox() {
  const world = globalThis as World
  const place = (world.box?.getRootNode() as ShadowRoot | undefined)?.host
  // Closing it gives the keys back to what had them.
  world.box?.close()
  place?.remove()
  world.box = undefined
}
