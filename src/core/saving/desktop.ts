import type { DesktopBridge } from '../host'
import { type Keeper, savedSteps } from './cycle'
import { setSync } from './state'
import { storeParts, storeText } from './text'

/** The data file, which the host writes. */
export const dataFile = (desktop: DesktopBridge): Keeper => ({
  wait: 300,
  async write(store) {
    const parts = await storeParts(store)
    try {
      if (!(await desktop.save(parts))) throw new Error('the program refused it')
    } catch (error) {
      throw new Error(`Could not save data file: ${(error as Error).message}`)
    }
    setSync('ok', desktop.shortPath ? `Saved to ${desktop.shortPath}` : 'Saved to this computer')
  },
  writeNow: store => desktop.saveSync([...storeText(store)].join('')),
  failure: 'Could not save file',
  steps: savedSteps,
})
