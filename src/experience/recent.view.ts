/*
 * Keeps short lists of the screens and documents last visited in the user's preferences, and turns
 * them into entries for the search. What install hooks in writes them: a change of screen, and the
 * two actions that open a document. Reading checks again what exists and may be opened, so a stale
 * entry stays stored but isn't shown.
 */
import type { AnyRecord } from '../core/kinds/references'
import { byId } from '../core/records/records'
import { ST } from '../core/store'
import { UIP, UIPset } from '../core/ui/prefs'
import { CO, S } from '../core/ui/state'
import { editDoc } from '../documents/editor/draft.view'
import { preview } from '../documents/output/preview.view'
import { mayOpen, navEntry, screenChanged } from '../shell/menu/menu.view'
import type { Found } from '../shell/menu/search.view'
import { mayFind, asFound as recordFound } from './records.view'
import { asFound } from './screens.view'

// What somebody had on the screen lately, on this computer.

const KEPT = 8

function noteScreen(before: string) {
  if (S.view === before || !navEntry(S.view)) return
  UIPset(prefs => {
    // A screen seen again moves to the front instead of standing there twice: a, b, c becomes c,
    // a, b after a visit to c.
    prefs.recent = [S.view, ...(prefs.recent ?? []).filter(key => key !== S.view)].slice(0, KEPT)
  })
}

function noteDoc(id = '') {
  if (!byId(CO().docs, id)) return
  UIPset(prefs => {
    const others = (prefs.rdocs ?? []).filter(ref => ref.id !== id)
    // The company goes with the id, as one list serves all companies. The eight are counted across
    // them, so recentDocs may show fewer for the current one.
    prefs.rdocs = [{ id, co: ST.meta.current }, ...others].slice(0, KEPT)
  })
}

export const recentDocs = (): Found[] =>
  (UIP().rdocs ?? [])
    .flatMap(({ id, co }) => (co === ST.meta.current && byId(CO().docs, id)) || [])
    .map(doc => doc as unknown as AnyRecord)
    .filter(doc => mayFind('docs', doc))
    .flatMap(doc => recordFound('docs', doc))

/** Screens by their keys, as far as they are there and open to the user. */
export const screensOf = (keys: readonly string[] = []): Found[] =>
  keys.flatMap(key => (mayOpen(key) && navEntry(key)) || []).map(asFound)

export const recentScreens = () => screensOf(UIP().recent)

export function install() {
  screenChanged.push(noteScreen)
  preview.wrap(inner => id => {
    noteDoc(id)
    return inner(id)
  })
  editDoc.wrap(inner => id => {
    noteDoc(id)
    return inner(id)
  })
}
