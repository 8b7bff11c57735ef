import { attempt } from '../attempt'
import { askConfirm } from '../dialogs'

/** Name what somebody has begun on a screen and not saved: "Tax Invoice TI-7". Dialogs look after themselves. */
export const drafts: (() => string | false)[] = []

export const unfinished = (): string[] => drafts.flatMap(name => attempt(name) || [])

/** Asks before something takes the place of what isn't saved: of all that is on the screens, or only of some of it. */
export async function mayDrop(names = unfinished()): Promise<boolean> {
  return !names.length || askConfirm(`The changes in ${names.join(', ')} are not saved. Drop them?`, 'Drop changes')
}
