import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { AiConnection } from '../core/host'
import { exists, inTurn, makeFolder, writeWhole } from './files'
import { PROGRAM, SETTINGS } from './folders'

const FILE = join(SETTINGS, 'ai-snapshot.json')
/** The longest summary, in characters. */
const LONGEST = 60_000_000

/** Writes the summary of the company that AI assistants read through the connector, or deletes it. */
export const aiSummary = (text: string | null) =>
  inTurn(async () => {
    if (text === null) await rm(FILE, { force: true })
    else if (typeof text !== 'string' || text.length > LONGEST) return false
    else {
      await makeFolder(SETTINGS, 0o700)
      await writeWhole(FILE, text)
    }
    return true
  })

export const aiConnection = async (): Promise<AiConnection> => ({
  exe: process.execPath,
  mcp: join(PROGRAM, 'connector.mjs'),
  snap: FILE,
  on: await exists(FILE),
})
