import { runEach } from './core/lists'
import * as parties from './documents/parties.view'
import * as keys from './shell/keys.view'
import * as settings from './shell/settings.view'
import * as signin from './shell/signin.view'
import * as users from './shell/users.view'
import * as window from './shell/window.view'

/** Every module in its order. */
const modules: { install(): void }[] = [window, keys, signin, settings, users, parties]

/** A module that fails leaves the others working. */
export const install = () => runEach(modules.map(module => module.install))
