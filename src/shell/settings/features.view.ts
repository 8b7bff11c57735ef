/*
 * Draws the card that turns features on and off, in groups. FEATURES decides which switches exist
 * and in which group they stand, while ORDER gives only the groups and the sequence. Each tick
 * goes straight to setFeature, and lockable disables them all for whoever may not change settings.
 */
import { FEATURES, type FeatureGroup } from '../../core/settings/features'
import { CHECKED, onChange } from '../../core/ui/actions'
import { F } from '../../core/ui/state'
import { html } from '../../core/values/html'
import { lockable, SET_CARDS } from '../settings.view'
import { setFeature } from '../users/users.view'

/** The switches in their order. What isn't named comes last in its group. */
const ORDER: Record<FeatureGroup, string> = {
  Selling: 'pos retail sp pricelist credit multicur peppol subs',
  'Buying & spending': 'purch proc exp pay petty',
  Stock: 'stock wh batch bom',
  People: 'hr ts wps',
  Accounts: 'acct cc budget pdc recon lock',
  System: 'auto login audit approve',
  'More tools': 'assets tasks cheque barcode serial mileage interest',
  ERP: 'stockcount loans sections',
}

/**
 * Named keys come first, then the rest of the group. With "stock wh batch" as the order and batch,
 * stock and x in the group, the result is stock, batch, x: wh is left out, since FEATURES doesn't
 * have it there.
 */
function featuresIn(title: string, order: string) {
  const keys = order.split(' ')
  const own = [...FEATURES.keys()].filter(key => FEATURES.get(key)?.group === title)
  return [...keys.filter(key => own.includes(key)), ...own.filter(key => !keys.includes(key))]
}

const drawFeatures = () => html`
  <p class="muted">Turn whole parts of Quarlo ERP on or off. Switched-off parts disappear from the menu, documents and reports; their data is kept.</p>
  ${lockable(html`
    <div class="halves">
      ${Object.entries(ORDER).map(
        ([title, order]) => html`
          <section>
            <h2>${title}</h2>
            <div class="ticks">
            ${featuresIn(title, order).map(
              key => html`
                <label class="tick">
                  <input type="checkbox" id="feature-${key}" ${F(key) && 'checked'} ${onChange(setFeature, key, CHECKED)}> ${FEATURES.get(key)?.label}
                </label>`,
            )}
            </div>
          </section>`,
      )}
    </div>`)}`

export function install() {
  SET_CARDS.push({ tab: 'features', draw: drawFeatures })
}
