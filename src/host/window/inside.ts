import type { DesktopBridge } from '../../core/host'
import { keysOf } from '../../core/keys'

/** Keys with which the browser would show something of its own: tabs, history, downloads, a search, help and so on. */
const OWN_WINDOWS = /^(Ctrl\+[FGHJNOPSTU]|Ctrl\+Delete|F1|F3|F7)$/
const RELOAD = /^(Ctrl\+R|F5)$/

/** The View menu opens the tools for developers, and nothing else: its F12 comes from no real key. */
const isForDevelopers = ({ code, ctrlKey, metaKey, shiftKey }: KeyboardEvent) =>
  code === 'F12' || ((ctrlKey || metaKey) && shiftKey && /^Key[CIJ]$/.test(code))

/** The window shows the program and nothing else, and nothing takes the user away from what he is doing. */
export function stayInside(desktop: DesktopBridge) {
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]:not([download])')
    if (!link || event.defaultPrevented || link.origin === location.origin) return
    event.preventDefault()
    desktop.openLink(link.href)
  }
  addEventListener('click', follow)
  addEventListener('auxclick', follow)
  window.open = address => {
    if (address) desktop.openLink(String(address))
    return null
  }
  // The program's own keys come before.
  addEventListener('keydown', event => {
    const keys = keysOf(event)
    const isReload = RELOAD.test(keys)
    if (event.defaultPrevented || !(isReload || OWN_WINDOWS.test(keys) || isForDevelopers(event))) return
    event.preventDefault()
    if (isReload && !event.repeat) desktop.reload()
  })
  // The browser's menu is good for text: to copy, to paste, to look up.
  addEventListener('contextmenu', event => {
    const isText = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
    if (!isText && !getSelection()?.toString()) event.preventDefault()
  })
  // A file that misses its field would be opened in place of the program.
  addEventListener('dragover', event => {
    const { dataTransfer, target, defaultPrevented } = event
    const field = dataTransfer?.types.includes('Files') ? '[type="file"]' : 'input, textarea, [contenteditable]'
    if (!dataTransfer || defaultPrevented || (target instanceof Element && target.closest(field))) return
    event.preventDefault()
    dataTransfer.dropEffect = 'none'
  })
}
