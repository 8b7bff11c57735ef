/*
 * Lets the user pick a folder, an existing file or the path of a new file in a box drawn by the
 * program itself. browse runs a loop: it draws the current folder, waits for a press, and either
 * answers or changes the folder, name or problem and draws again. The questions about replacing a
 * file and naming a folder use the same box and then return to that loop. Folders that can't be
 * read become a message or are left out, so the user can still go elsewhere.
 */
import type { Dirent } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir, userInfo } from 'node:os'
import { basename, dirname, extname, join } from 'node:path'
import { type Html, html, raw, typed } from '../../core/values/html'
import { exists } from '../files'
import { DOCUMENTS } from '../folders'
import { inBox, type Press } from '../window/box'
import type { Wish } from './systemdialogs'

type Draw = (content: Html) => Promise<Press>

/** The dialog for systems without one. Answers a path, or an empty text when the user changed his mind. */
export const browse = (wish: Wish) =>
  inBox(async draw => {
    const { what } = wish
    let { folder, name = '' } = wish
    // A new file keeps the ending it was suggested with: for "bill.pdf", a typed "march" becomes
    // "march.pdf". Without an ending, names stay as typed.
    const ending = extname(name)
    let problem = ''
    for (;;) {
      const { value, typed } = await draw(await drawFolder({ ...wish, folder, name }, problem))
      problem = ''
      // Kept at each press, so a typed name is still there after a move to another folder.
      name = typed.trim()
      if (!value) return ''
      // A button's value is either a command word or a path. A path to a folder opens it; a path
      // to a file is the answer, or lends its name to the new file.
      if (value === 'choose') {
        if (what === 'folder') return folder
        // basename keeps the file in the folder shown: "../a" with the ending ".pdf" gives
        // "a.pdf".
        const path = join(folder, basename(name.endsWith(ending) ? name : name + ending))
        // With an empty name, or a refusal to replace, nothing is returned and the loop draws
        // again.
        if (name && (!(await exists(path)) || (await mayReplace(draw, path)))) return path
      } else if (value === 'new') {
        const made = await newFolder(draw, folder).catch((error: Error) => {
          problem = `The folder couldn’t be made: ${error.message}`
        })
        // Undefined after a cancel as well as after an error, and then the folder stays the same.
        folder = made ?? folder
      } else if (await isFolder(value)) folder = value
      else if (what === 'file') return value
      else name = basename(value)
    }
  })

/**
 * Follows links, as stat does. A path that is missing or can't be read counts as no folder.
 */
export const isFolder = (path: string) =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )

/**
 * It has no value of its own, so its press reads as empty, which each caller takes for a no.
 */
const cancel = html`<button class="btn push">Cancel</button>`

async function mayReplace(draw: Draw, path: string): Promise<boolean> {
  const { value } = await draw(html`
    <header style="--c: var(--bad)"><h2 id="head">Replace “${basename(path)}”?</h2></header>
    <div class="in"><p>There is such a file already. What it holds would be lost.</p></div>
    <footer>${cancel}<button class="btn del" value="replace">Replace</button></footer>`)
  return value === 'replace'
}

/** Answers the new folder, if the user gave it a name. */
async function newFolder(draw: Draw, folder: string): Promise<string | undefined> {
  const { value, typed } = await draw(html`
    <header><h2 id="head">New folder</h2></header>
    <div class="in form"><label class="full">Name<input autofocus></label></div>
    <footer>${cancel}<button class="btn pri" value="make">Make folder</button></footer>`)
  const name = typed.trim()
  if (!value || !name) return
  const path = join(folder, basename(name))
  // Fails if the name is taken, since it isn't recursive; browse then shows the error.
  await mkdir(path)
  return path
}

async function drawFolder({ what, title, folder, name, ending = '' }: Wish, problem: string): Promise<Html> {
  const { folders, files } = await list(folder).catch((error: Error) => {
    // An earlier problem, such as a folder that couldn't be made, is not replaced by this one.
    problem ||= `This folder can’t be opened: ${error.message}`
    return { folders: [], files: [] }
  })
  // Without an ending all files are shown, as each name ends with the empty text.
  const shown = what === 'folder' ? [] : files.filter(file => file.endsWith(ending))
  const entry = (icon: Html) => (file: string) =>
    html`
    <button class="entry" value="${join(folder, file)}">${icon}<span dir="auto">${typed(file)}</span></button>`
  const entries = [...folders.map(entry(FOLDER)), ...shown.map(entry(FILE))]
  // The root has an empty basename, so its whole path is shown.
  const place = (path: string) =>
    html`<button value="${path}" aria-selected="${path === folder && 'true'}">${typed(basename(path) || path)}</button>`
  return html`
    <header><h2 id="head">${title}</h2></header>
    <div class="tabs">${(await places()).map(place)}</div>
    <div class="tabs" dir="ltr">${wayTo(folder).map(place)}</div>
    <div class="in files">
      ${problem && html`<p class="bad">${problem}</p>`}
      ${entries.length ? entries : html`<p class="empty">Nothing to choose here.</p>`}
    </div>
    ${
      what === 'new file' &&
      html`
      <div class="in form"><label class="full">File name<input value="${name}" autofocus></label></div>`
    }
    <footer>
      ${what !== 'file' && html`<button class="btn quiet" value="new">New folder</button>`}
      ${cancel}
      ${what === 'folder' && html`<button class="btn pri" value="choose" autofocus>Choose this folder</button>`}
      ${what === 'new file' && html`<button class="btn pri" value="choose">Save</button>`}
    </footer>`
}

const icon = (shape: string) => raw(`<svg class="ic" viewBox="0 0 24 24" aria-hidden="true"><path d="${shape}"/></svg>`)
const FOLDER = icon('M3 19V5h6l2 3h10v11z')
const FILE = icon('M6 3h8l4 4v14H6zM14 3v4h4')

/**
 * Puts "file2" before "file10".
 */
const ORDER = new Intl.Collator(undefined, { numeric: true })

async function list(folder: string) {
  const found = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !name.startsWith('.'))
  // An entry for a link is not a directory itself, so its target is looked up. A broken link ends
  // up among the files.
  const leads = (entry: Dirent) => entry.isDirectory() || (entry.isSymbolicLink() && isFolder(join(folder, entry.name)))
  const opens = await Promise.all(found.map(leads))
  const names = (isOpen: boolean) =>
    found.flatMap(({ name }, at) => (opens[at] === isOpen ? name : [])).sort(ORDER.compare)
  return { folders: names(true), files: names(false) }
}

/** A folder and all around it, from the top. */
function wayTo(folder: string): string[] {
  // The root is its own parent, which ends the recursion: "/home/amal" gives "/", "/home" and
  // "/home/amal".
  const above = dirname(folder)
  return above === folder ? [folder] : [...wayTo(above), folder]
}

/** Where people keep files: their own folders, and drives. */
async function places(): Promise<string[]> {
  const { username } = userInfo()
  const inside = async (folder: string) => (await readdir(folder).catch(() => [])).map(name => join(folder, name))
  const drives = await Promise.all([`/media/${username}`, `/run/media/${username}`, '/mnt', '/Volumes'].map(inside))
  const letters = process.platform === 'win32' ? [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map(letter => `${letter}:\\`) : []
  const all = [homedir(), DOCUMENTS, ...drives.flat(), ...letters]
  // The places are only candidates until here; those that don't exist drop out and the rest keep
  // their order.
  const there = await Promise.all(all.map(isFolder))
  return all.filter((_, at) => there[at])
}
