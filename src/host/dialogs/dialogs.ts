import { basename, dirname } from 'node:path'
import { html } from '../../core/values/html'
import { DOCUMENTS } from '../folders'
import { inBox } from '../window/box'
import { browse, isFolder } from './filebrowser'
import { askSystem, type Wish } from './systemdialogs'

/** A question in a box of the program's own, which the window's page can't press. */
export interface Question {
  title?: string
  message: string
  detail?: string
  /** The last is also the answer when the box is closed. */
  buttons: readonly string[]
  /** The button that Enter presses; the first, if none is given. */
  usual?: number
  warning?: boolean
}

/** Answers the place of the button among the others. */
export async function ask({ title, message, detail = '', buttons, usual = 0, warning }: Question): Promise<number> {
  const texts = [title && message, ...detail.split('\n')].filter(Boolean)
  const button = (at: number) =>
    html`<button class="btn ${at === usual && 'pri'}" value="${at}" ${at === usual && html`autofocus`}>${buttons[at]}</button>`
  // Where the program's dialogs have theirs, too: the usual button stands at the end.
  const places = [...buttons.keys()].sort((a, b) => Number(a === usual) - Number(b === usual) || b - a)
  const content = html`
    <header style="${warning && '--c: var(--bad)'}"><h2 id="head">${title ?? message}</h2></header>
    ${texts.length > 0 && html`<div class="in stack">${texts.map(text => html`<p dir="auto">${text}</p>`)}</div>`}
    <footer>${places.map(button)}</footer>`
  const { value } = await inBox(draw => draw(content))
  return value ? Number(value) : buttons.length - 1
}

/** Tells the user something. Settles when he has read it. */
export const tell = (message: string, detail?: string) => ask({ message, detail, buttons: ['OK'] })

// The following answer a path, or an empty text when the user changed his mind.

/** The user may make a new folder. */
export const chooseFolder = (title: string) => choose({ what: 'folder', title, folder: DOCUMENTS })

/** Starts in a folder and offers files with an ending, ".json" for one. */
export const chooseFile = (title: string, folder: string, ending: string) =>
  choose({ what: 'file', title, folder, ending })

/** Starts with the path that the new file would have. The user has agreed if there is such a file already. */
export const chooseNewFile = (path: string) =>
  choose({ what: 'new file', title: 'Save as', folder: dirname(path), name: basename(path) })

async function choose(wish: Wish): Promise<string> {
  let { folder } = wish
  while (!(await isFolder(folder)) && folder !== dirname(folder)) folder = dirname(folder)
  return (await askSystem({ ...wish, folder })) ?? browse({ ...wish, folder })
}
