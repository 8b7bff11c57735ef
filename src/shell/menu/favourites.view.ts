import { action, onClick } from '../../core/ui/actions'
import { toast } from '../../core/ui/dialogs'
import { UIP, UIPset } from '../../core/ui/prefs'
import { S } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { toggled } from '../../core/values/values'
import { titleTools } from '../window.view'
import { navEntry } from './menu.view'

export const isFavourite = (key: string) => UIP().fav?.includes(key) ?? false

/** Makes a screen a favourite of this computer, or no longer one. */
export const favToggle = action('favToggle', {}, (key: string) => {
  UIPset(prefs => {
    prefs.fav = toggled(prefs.fav ?? [], key)
  })
  toast(isFavourite(key) ? `${navEntry(key)?.n ?? key} added to favourites` : 'Removed from favourites', 'ok')
})

/** The keys pass it by on their way to the main button: they find it in the search. */
function drawStar() {
  if (!navEntry(S.view)) return false
  const isOne = isFavourite(S.view)
  const label = isOne ? 'Remove from favourites' : 'Add to favourites'
  return html`
    <button class="btn quiet icon" tabindex="-1" aria-label="${label}" title="${label}" ${onClick(favToggle, S.view)}>${isOne ? '★' : '☆'}</button>`
}

export function install() {
  titleTools.push(drawStar)
}
