import { S } from '../state'
import { type Field, type Form, form } from './form'

declare module '../state' {
  interface ScreenState {
    /** The forms on screens that have begun since the company was opened. */
    begun?: Record<string, true>
  }
}

const standing = new Map<string, () => boolean>()

function renew(key: string) {
  const { [key]: _, ...others } = S.begun ?? {}
  S.begun = others
}

/** Lets forms begin again in which nobody has typed: their days and settings may be others by now. */
export function renewForms() {
  for (const [key, isChanged] of standing) if (S.begun?.[key] && !isChanged()) renew(key)
}

/**
 * A form that stands on a screen, and not in a dialog. Nobody has to start it: it begins with a new `blank` for each
 * company and user, and whenever a screen is opened, unless somebody has typed in it.
 */
export function standingForm<Row extends object>(
  key: string,
  fields: readonly Field<Row>[],
  blank: () => Row,
): Form<Row> & { renew(): void } {
  const own = form(key, fields)
  standing.set(key, own.isChanged)
  return {
    ...own,
    renew: () => renew(key),
    draw(part) {
      if (!S.begun?.[key]) {
        own.start(blank())
        S.begun = { ...S.begun, [key]: true }
      }
      return own.draw(part)
    },
  }
}
