import { T, typeName } from '../../core/trade/doctypes'
import { nextNumber } from '../../core/trade/numbering'
import { CO } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'
import { mayEdit, navEntry, navOk } from '../../shell/menu/menu.view'
import { moduleOf } from '../access.view'

/** The types of documents that the user may write, in their order. */
export const writableTypes = (): string[] =>
  Object.keys(T).filter(type => {
    const entry = navEntry(moduleOf(type))
    return entry && navOk(entry) && mayEdit(entry.k)
  })

/** A button for each type, with the number that its next document gets. */
export const drawTypes = (types: readonly string[], on: (type: string) => Html): Html => html`
  <div class="types">
    ${types.map(
      type => html`
        <button class="btn" ${on(type)}>
          <span class="kind" style="--c: ${T[type]?.c}">${typeName(CO(), type)}</span>
          <span class="muted small">${nextNumber(CO(), type)}</span>
        </button>`,
    )}
  </div>`
