/*
 * Keeps a notice in the window for as long as `saveProblems` holds anything, with a button to
 * download a backup; a problem gets a full stop only if it has none.
 */
import { saveProblems } from '../../core/saving/state'
import { onClick } from '../../core/ui/actions'
import { html } from '../../core/values/html'
import { notices } from '../window.view'
import { backup } from './backup.view'

/** A message in passing is soon forgotten, and a day's work with it. */
const drawUnsaved = () =>
  saveProblems.size > 0 &&
  html`
    <p class="note warn row" id="unsaved">
      <span>
        ${[...saveProblems.values()].map(problem => html`<b>${problem.replace(/\.?$/, '.')}</b> `)}
        <span>Leave this window open: the program goes on trying.</span>
      </span>
      <button class="btn low" ${onClick(backup)}>Download backup</button>
    </p>`

export function install() {
  // Put at the front, before the notices that are there already.
  notices.unshift(drawUnsaved)
}
