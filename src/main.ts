/*
 * Starts the program: connects the host, installs the modules, then boots the shell.
 */
import './core/ui/looks/base.css'
import './core/ui/looks/themes.css'
import './core/ui/looks/fonts.css'
import { connectHost } from './host/window/bridge'
import { install } from './modules'
import { boot } from './shell/boot.view'

connectHost()
install()
boot()
