import './core/ui/base.css'
import './core/ui/themes.css'
import './core/ui/fonts.css'
import { runJobs } from './core/jobs'
import { normalize } from './core/normalize'
import { freshState } from './core/sample/sample'
import { openStore } from './core/store'
import { listen, render } from './core/ui/page'
import { applyUI } from './core/ui/prefs'
import { S } from './core/ui/state'
import { install } from './modules'
import { startScreen } from './shell/menu.view'

install()
const store = freshState()
normalize(store)
openStore(store)
S.view = startScreen()
applyUI()
listen()
render()
runJobs()
