import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { changeConfig } from '../config'
import { chooseFolder, tell } from '../dialogs/dialogs'
import { exists, reasonOf } from '../files'
import { showFolder } from '../links'
import { copyData, dataDir, dataFile, readStore } from './datafile'
import { replaceData } from './restoring'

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
    const isEmpty = !(await exists(path))
    if (isEmpty && (await exists(await dataFile()))) await copyData(path)
    // Of this folder there is no backup yet.
    await changeConfig({ dataDir: folder, lastBackup: undefined }).catch(async error => {
      // Whoever chooses the folder again later would get these old data.
      if (isEmpty) await rm(path, { force: true })
      throw error
    })
  })
}

export async function openFolder() {
  const folder = await dataDir()
  if (!(await exists(folder))) throw new Error(`The data folder ${folder} isn’t there`)
  if (!(await showFolder(folder))) throw new Error(`No program opens folders here. The data folder is ${folder}`)
}
