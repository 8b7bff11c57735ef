import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { asStored } from './data/datafile'
import { unseal } from './data/sealing'
import { exists, hashOf, inTurn, writeWhole } from './files'
import { SETTINGS } from './folders'

/** What each user is writing, encrypted like the data. The last one is in front of the window. */
let file = ''
function fileOf(writer: string): string {
  file = join(SETTINGS, `unsaved-${hashOf(Buffer.from(writer)).slice(0, 8)}.json`)
  return file
}

export const keepUnsaved = (writer: string, text: string) =>
  inTurn(async () => {
    const path = fileOf(writer)
    if (text) await writeWhole(path, await asStored(Buffer.from(text)))
    else await rm(path, { force: true })
  })

export const keptUnsaved = (writer: string) =>
  inTurn(async () => {
    const path = fileOf(writer)
    return (await exists(path)) ? unseal(await readFile(path)) : ''
  })

/** For whoever leaves without saving. */
export const dropUnsaved = () => inTurn(() => rm(file, { force: true }))
