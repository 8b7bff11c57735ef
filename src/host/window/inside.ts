import type { DesktopBridge } from '../../core/host'

/** Keys with which the browser would open windows of its own: tabs, history, downloads, help and so on. */
const OWN_WINDOWS = /^(Ctrl\+[hjnotu]|Ctrl\+delete|f1|f7)$/

const isReload = (keys: string) => keys === 'Ctrl+r' || keys === 'f5'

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
    const { key, code, ctrlKey, metaKey, altKey } = event
    // An Arabic keyboard has other letters in the same places.
    const name = /^[^a-z]$/i.test(key) ? code.replace('Key', '') : key
    const keys = `${ctrlKey || metaKey ? 'Ctrl+' : ''}${name.toLowerCase()}`
    if (event.defaultPrevented || altKey || !(OWN_WINDOWS.test(keys) || isReload(keys))) return
    event.preventDefault()
    if (isReload(keys) && !event.repeat) desktop.reload()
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
