import { basename, join } from 'node:path'
import { changeConfig, readConfig } from '../config'
import { chooseFolder, tell } from '../dialogs/dialogs'
import { beforehand, exists, inTurn, reasonOf, renameWhole } from '../files'
import { showFolder } from '../links'
import { copyData, dataDir, dataFile, fileBefore } from './datafile'
import { readStore } from './reading'
import { replaceData } from './restoring'

declare module '../config' {
  interface DesktopConfig {
    /** The data came to this folder, but only as the copy from before the last save. */
    moving?: boolean
  }
}

/** The user chooses where the data is kept. */
export async function chooseDataFolder(): Promise<string> {
  const folder = await chooseFolder('Choose data folder (can be a shared / network folder)')
  if (!folder || !(await useFolder(folder))) return ''
  await tell('Data folder changed', folder)
  return folder
}

/** Works with the data in a folder from now on. An empty folder gets what the user has now. */
async function useFolder(folder: string): Promise<boolean> {
  const path = join(folder, basename(await dataFile()))
  try {
    // With data that doesn't open, the program would never start again.
    if (await exists(path)) await readStore(path)
  } catch (error) {
    await tell('The data in this folder can’t be opened', `${path}\n${reasonOf(error)}.`)
    return false
  }
  return replaceData('The data folder stays where it was', async () => {
    const moving = !(await exists(path)) && (await exists(await dataFile()))
    // If this breaks off, nobody may take what is left here for the data of this folder.
    if (moving) await beforehand(copyData(join(folder, basename(await fileBefore()))))
    // Of this folder there is no backup yet.
    await changeConfig({ dataDir: folder, lastBackup: undefined, moving: moving || undefined })
  })
}

/** Gives data that came to another folder their own name there. */
export const finishMove = () =>
  inTurn(async () => {
    if (!(await readConfig()).moving) return
    const path = await dataFile()
    if (!(await exists(path))) await renameWhole(await fileBefore(), path)
    await changeConfig({ moving: undefined })
  })

export async function openFolder() {
  const folder = await dataDir()
  if (!(await exists(folder))) throw new Error(`The data folder ${folder} isn’t there`)
  if (!(await showFolder(folder))) throw new Error(`No program opens folders here. The data folder is ${folder}`)
}
