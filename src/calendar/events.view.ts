import { attempt } from '../core/ui/attempt'
import type { Called } from '../core/ui/forms/options'
import { F } from '../core/ui/state'
import type { Html } from '../core/values/html'
import { inOrder } from '../core/values/values'
import { mayView } from '../shell/menu/menu.view'

/** Something that is due on a day. */
export interface CalendarEvent {
  date: string
  title: Called
  /** Stands behind the title: names that somebody typed. */
  about?: string
  /** What a click on it opens: `onClick(…)`. */
  on: Html
  /** It is settled: still shown, but struck through. */
  done?: boolean
}

/** Events of one kind. */
export interface CalendarSource {
  /** What they are called: "Cheque date". */
  kind: string
  color: string
  /** The screen that their records belong to: who can't open that doesn't see them. */
  of: string
  /** The switch that they need besides that of the screen. */
  feature?: string
  /** Those of the open company from one day to another, both counted. Asked at each draw: it mustn't read every document. */
  events: (from: string, to: string) => readonly CalendarEvent[]
}

/** What the calendar shows. Events of a day stand in this order. */
export const calendarSources: CalendarSource[] = []

export type ShownEvent = CalendarEvent & Pick<CalendarSource, 'kind' | 'color'>

/** What the user may know of that is due from one day to another, the first day first. */
export const calEvents = (from: string, to: string): ShownEvent[] =>
  calendarSources
    .filter(({ of, feature }) => mayView(of) && (!feature || F(feature)))
    .flatMap(({ kind, color, events }) =>
      (attempt(() => events(from, to)) ?? []).map(event => ({ ...event, kind, color })),
    )
    .sort((a, b) => inOrder(a.date, b.date))
