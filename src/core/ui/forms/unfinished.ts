import { attempt } from '../attempt'
import { askConfirm } from '../dialogs'

/** Names what somebody has begun on a screen and not saved: "Tax Invoice TI-7". Dialogs look after themselves. */
type Unfinished = () => string | false
export const drafts: Unfinished[] = []
/** What stays where it is, whoever signs in and whatever opens: only a window that closes loses it. */
export const waiting: Unfinished[] = []

const namesOf = (all: readonly Unfinished[]): string[] => all.flatMap(name => attempt(name) || [])
export const unfinished = () => namesOf([...drafts, ...waiting])

/** Keep what somebody has begun, until he signs in again. */
export const keepers: (() => Promise<unknown>)[] = []

/** Asks before something takes the place of what isn't saved: of all that is on the screens, or only of some of it. */
export async function mayDrop(names = namesOf(drafts)): Promise<boolean> {
  return !names.length || askConfirm(`The changes in ${names.join(', ')} are not saved. Drop them?`, 'Drop changes')
}
