/*
 * Lets the document editor edit templates and the contents of schedules. `install` adds
 * `patternOf` to the editor's list; it tells from the marks `_tpl` and `_rec` on a draft what is
 * being edited and returns the wording and the function that saves it. A draft with neither mark
 * gives undefined.
 */
import { Refusal } from '../core/access/access'
import { byId } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { CO } from '../core/ui/state'
import { type Pattern, patterns } from '../documents/editor/draft.view'
import { isBlank } from '../documents/lines'
import { storeContent } from './schedules'
import { snapOf, storeTemplate } from './templates'

declare module '../core/trade/documents' {
  interface Doc {
    /** While it is being written: the template or the schedule that it is the pattern of. Neither is stored. */
    _tpl?: string
    _rec?: string
  }
}

const NOTE = 'The number and date are filled in fresh each time it is used. Press Save to keep your changes.'

const keeping = (keep: (doc: Doc) => void) => (doc: Doc) => {
  // Blank lines are dropped in a copy, so the draft in the editor keeps them; if none but blank
  // ones are there, nothing is saved.
  const lines = doc.lines.filter(line => !isBlank(line))
  if (!lines.length) throw new Refusal('Add at least one line')
  keep({ ...doc, lines })
}

function patternOf({ _tpl, _rec }: Doc): Pattern | undefined {
  if (_tpl)
    return {
      called: `template “${byId(CO().templates, _tpl)?.name}”`,
      title: 'Edit template',
      notice: `You are editing a template. ${NOTE}`,
      back: 'auto',
      save: keeping(doc => storeTemplate(CO(), _tpl, doc)),
    }
  if (_rec)
    return {
      called: `schedule “${byId(CO().recurring, _rec)?.name}”`,
      title: 'Edit schedule contents',
      notice: `You are editing what this schedule creates. ${NOTE}`,
      back: 'auto',
      save: keeping(doc => storeContent(CO(), _rec, snapOf(doc))),
    }
}

export function install() {
  patterns.push(patternOf)
}
