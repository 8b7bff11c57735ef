import { changeSettings } from '../../core/settings/changesettings'
import { action, onClick } from '../../core/ui/actions'
import { CO, S, SET } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { bandActs } from '../../shell/window.view'
import { reportMenu } from '../reports'
import { drawChip, menuRows } from '../reports.view'

declare module '../../core/settings/settings' {
  interface Settings {
    /** Keys of the company's favourite reports, in the order in which they were added. */
    repFav?: string[]
  }
}

const favourites = () => SET().repFav ?? []

/** Makes a report a favourite of the company, or no longer one. */
const repFav = action('repFav', { view: 'rep', edit: 'set' }, (key: string) => {
  const others = favourites().filter(other => other !== key)
  changeSettings(CO(), { repFav: others.length < favourites().length ? others : [...others, key] })
})

function drawFavourites() {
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
    act: () =>
      S.repOpen === true && {
        label: favourites().includes(S.repTab ?? '') ? '★ Favourite' : '☆ Add to favourites',
        rare: true,
        on: onClick(repFav, S.repTab ?? ''),
      },
  })
}
