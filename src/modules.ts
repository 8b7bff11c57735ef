import * as parties from './documents/parties.view'
import * as settings from './shell/settings.view'
import * as window from './shell/window.view'

/** Every module in its order. */
const modules: { install(): void }[] = [window, settings, parties]

export function install() {
  for (const module of modules) module.install()
}
