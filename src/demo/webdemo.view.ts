/*
 * Shows a band in the online demo and lets visitors start it again. Both the page address and the
 * mark in the store must say that it is a demo.
 */
import { QL_WEBDEMO } from '../core/saving/webdemo'
import { ST } from '../core/store'
import { action, onClick } from '../core/ui/actions'
import { askConfirm } from '../core/ui/dialogs'
import { html } from '../core/values/html'
import { beginAnew } from '../shell/boot.view'
import { notices } from '../shell/window.view'

/** Nobody's real books are called a demo, whatever link led there. */
const isDemo = () => QL_WEBDEMO() && ST.meta.webDemo === true

const webDemoReset = action('webDemoReset', {}, async () => {
  const question = 'Start the demo again? Your test entries in this browser are removed.'
  // Checked again on running, and beginAnew() comes only after a yes, because it removes the
  // entries.
  if (isDemo() && (await askConfirm(question, 'Start again'))) await beginAnew()
})

const drawWebDemo = () =>
  isDemo() &&
  html`
    <p class="note row" role="status" id="webdemo">
      <span><b>Online demo</b> – try everything with the sample company. Your entries stay only in this browser.</span>
      <button class="btn low" ${onClick(webDemoReset)}>Start again</button>
    </p>`

export function install() {
  notices.push(drawWebDemo)
}
