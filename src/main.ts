import './core/ui/looks/base.css'
import './core/ui/looks/themes.css'
import './core/ui/looks/fonts.css'
import { install } from './modules'
import { boot } from './shell/boot.view'

install()
boot()
