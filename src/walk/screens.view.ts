import { closeAllModals } from '../core/ui/dialogs'
import { render, trigger } from '../core/ui/page'
import { VIEWS } from '../shell/menu/menu.view'
import { begin, callOf } from './walk.view'

/** Opens every screen, and whatever its buttons lead to: each button once, wherever it stands. */
export async function eachScreen(read: () => void, prepare = () => {}, views = Object.keys(VIEWS)) {
  const pressed = new Set<string>()
  const buttons = () =>
    [...document.querySelectorAll('#main button[data-onclick]:not([hidden])')].map(button => ({
      button,
      call: callOf(button),
    }))
  function open(view: string) {
    begin(view)
    prepare()
    render()
  }
  for (const view of views) {
    open(view)
    read()
    for (const [at, { call }] of buttons().entries()) {
      // The records of a list have the same buttons.
      const [key, tab] = JSON.parse(call)
      const name = /tab$|^showList$/i.test(key) ? call : `${key} ${tab === undefined}`
      if (pressed.has(name)) continue
      pressed.add(name)
      // Only what led elsewhere takes a new beginning.
      if (buttons()[at]?.call !== call) open(view)
      trigger('click', buttons()[at]?.button ?? document.body)
      await new Promise(later => setTimeout(later))
      read()
      closeAllModals()
      render()
    }
  }
}
