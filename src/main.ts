import './core/ui/base.css'
import './core/ui/themes.css'
import './core/ui/fonts.css'
import { install } from './modules'
import { boot } from './shell/boot.view'

install()
boot()
