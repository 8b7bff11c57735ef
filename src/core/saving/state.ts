/** How the last save went, as the user sees it: "busy" is for the company server. */
export type SaveMode = 'ok' | 'wait' | 'busy' | 'err'

export const saveState: { mode: SaveMode | ''; text: string } = { mode: '', text: 'Loading…' }

/** Why changes aren't kept now, by the save state of each place that fails. */
export const saveProblems = new Map<string, string>()

/** Hear of every new state, to show it. */
export const saveStateChanged: (() => void)[] = []

export function setSync(mode: SaveMode | '', text: string) {
  if (saveState.mode === mode && saveState.text === text) return
  Object.assign(saveState, { mode, text })
  for (const show of saveStateChanged) show()
}

/** Hear what the user has to know at once. */
export const saveMessages: ((text: string, kind: 'ok' | 'bad') => void)[] = []

export function tell(text: string, kind: 'ok' | 'bad') {
  for (const show of saveMessages) show(text, kind)
}
