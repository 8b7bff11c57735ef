import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforehand, copyWhole, inTurn, makeFolder, patiently, reasonOf, Unconfirmed, writeWhole } from './files'
import { SETTINGS } from './folders'

/** What the program remembers on this computer besides the data. Each module adds its own. */
export interface DesktopConfig {
  /** The data folder that the user chose. */
  dataDir?: string
}

const FILE = join(SETTINGS, 'config.json')
/** The same once more, in case the file gets damaged. */
const COPY = join(SETTINGS, 'config.prev.json')
const DAMAGED = join(SETTINGS, 'config.damaged.json')

export const readConfig = () => inTurn(read)

/** Changes the settings as they are now: other work may have changed them since they were last read. */
export const changeConfig = (parts: Partial<DesktopConfig>) =>
  inTurn(async () => {
    const before = await read()
    await makeFolder(SETTINGS, 0o700)
    // Somebody may be able to mend it.
    if ((await find(FILE)) === 'damaged') await beforehand(copyWhole(FILE, DAMAGED))
    try {
      // An older copy could undo what the user chose last.
      await beforehand(write(COPY, { ...before, ...parts }))
      await write(FILE, { ...before, ...parts })
    } catch (error) {
      if (!(error instanceof Unconfirmed)) await write(COPY, before).catch(console.error)
      throw error
    }
  })

const write = (path: string, config: DesktopConfig) => writeWhole(path, JSON.stringify(config, null, 2))

async function read(): Promise<DesktopConfig> {
  const config = await find(FILE)
  if (config && config !== 'damaged') return config
  const copy = await find(COPY)
  if (copy && copy !== 'damaged') return copy
  if (config) throw new Error(`The settings in ${FILE} are damaged.`)
  return {}
}

/** The settings in a file, if it is there. One that can't be reached may be whole: nothing else takes its place. */
async function find(path: string): Promise<DesktopConfig | 'damaged' | undefined> {
  let text: string
  try {
    text = await patiently(() => readFile(path, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    throw new Error(`The settings in ${path} can’t be read.\n${reasonOf(error)}.`)
  }
  try {
    const config = JSON.parse(text)
    if (typeof config === 'object' && config && !Array.isArray(config)) return config
  } catch {
    // Torn, or full of zeros after a power cut.
  }
  return 'damaged'
}
