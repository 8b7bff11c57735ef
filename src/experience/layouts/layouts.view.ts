/*
 * Enters eight layouts into the table that the shell keeps, then installs the gateway and the
 * waiting documents. A layout names only the parts that it draws itself: a side, a top or a home
 * page. `sidebar` and `dock` have no home page.
 */
import { layouts } from '../../shell/layout.view'
import { drawAppsBar, drawCommandBar, drawGatewayBar, drawRoleBar, drawSpaces } from './bars.view'
import { install as gateway, lHomeGateway } from './gateway.view'
import { lHomeAppGrid, lHomeFlow, lHomeLaunchpad, lHomeRoleCenter } from './homes.view'
import { drawDock, drawFolding, drawRail, drawSections } from './sides.view'
import { lHomeQL } from './today.view'
import { install as waiting } from './waiting.view'

export function install() {
  // Adds to the shell's own object instead of replacing it, so whoever imported `layouts` sees the
  // entries. One with the same key would be overwritten.
  Object.assign(layouts, {
    flow: { side: drawSections, home: { title: 'Home', draw: lHomeFlow } },
    gateway: { top: drawGatewayBar, home: { title: 'Gateway of Quarlo', draw: lHomeGateway } },
    sidebar: { side: drawFolding },
    rolecenter: { top: drawRoleBar, home: { title: 'Role center', draw: lHomeRoleCenter } },
    launchpad: { top: drawSpaces, home: { title: 'Launchpad', draw: lHomeLaunchpad } },
    dock: { side: drawDock, width: '250px' },
    appgrid: { top: drawAppsBar, home: { title: 'Apps', draw: lHomeAppGrid } },
    qlcc: { side: drawRail, width: '64px', top: drawCommandBar, home: { title: 'Command center', draw: lHomeQL } },
  })
  gateway()
  waiting()
}
