/*
 * Keeps the favourite reports of a company as keys in its settings, shows them as chips above the
 * menu, and puts a button on the open report that adds or removes it. Both read the same list, so
 * a change shows in either at the next drawing.
 */
import { choose } from '../../core/records/records'
import { firstSettings } from '../../core/settings/settings'
import { action, onClick } from '../../core/ui/actions'
import { CO, S, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { bandActs } from '../../shell/window.view'
import { reportAccess, reportMenu } from '../reports'
import { drawChip, menuRows } from '../reports.view'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Keys of the company's favourite reports, in the order in which they were added. */
    repFav: string[]
  }
}
firstSettings({ repFav: [] })

const favourites = () => SET().repFav

/** Makes a report a favourite of the company, or no longer one. */
const repFav = action('repFav', reportAccess, (key: string) => {
  // A list that became shorter means that the key was in it. With `['tb', 'pl']`, choosing `pl`
  // leaves `['tb']`, and choosing `vat` adds it at the end.
  const others = favourites().filter(other => other !== key)
  choose(CO(), { repFav: others.length < favourites().length ? others : [...others, key] })
})

function drawFavourites() {
  // Goes through the menu and not through the list, so chips stand in menu order, and favourites
  // that this user can't have are left out but stay in the settings.
  const shown = reportMenu(CO()).flatMap(({ color, reports }) =>
    reports.filter(({ key }) => favourites().includes(key)).map(({ key, title }) => ({ key, title, color })),
  )
  return (
    shown.length > 0 &&
    html`
      <div class="row">
        <span class="muted">★ Favourites</span>
        ${shown.map(drawChip)}
      </div>`
  )
}

export function install() {
  menuRows.push(drawFavourites)
  bandActs.push({
    view: 'rep',
    // Gives `false` while no report is open, as there is nothing to add then.
    act: () =>
      S.repOpen === true && {
        label: favourites().includes(S.repTab ?? '') ? '★ Favourite' : '☆ Add to favourites',
        rare: true,
        on: onClick(repFav, S.repTab ?? ''),
      },
  })
}
