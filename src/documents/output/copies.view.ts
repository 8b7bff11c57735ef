import { action, CHECKED, onChange } from '../../core/ui/actions'
import { S } from '../../core/ui/state'
import { type Html, html } from '../../core/values/html'

declare module '../../core/ui/state' {
  interface ScreenState {
    /** The copies that are printed, one after another; none means one paper that doesn't say which. */
    _copies?: string[]
  }
}

export const COPY_NAMES = { ORIGINAL: 'Original', DUPLICATE: 'Duplicate', TRIPLICATE: 'Triplicate' }

/** Whatever was ticked first, the original comes first. */
const copySet = action('copySet', {}, (key: string, on: boolean) => {
  S._copies = Object.keys(COPY_NAMES).filter(copy => (copy === key ? on : S._copies?.includes(copy)))
})

export const drawCopies = (): Html[] =>
  Object.entries(COPY_NAMES).map(
    ([key, name]) =>
      html`
        <label class="tick">
          <input type="checkbox" ${S._copies?.includes(key) && 'checked'} ${onChange(copySet, key, CHECKED)}> ${name}
        </label>`,
  )
