import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { copyWhole, Damaged, exists, inTurn, reasonOf, writeWhole } from './files'
import { SETTINGS } from './folders'

/** What the program remembers on this computer besides the data. Each module adds its own. */
export interface DesktopConfig {
  /** The data folder that the user chose. */
  dataDir?: string
}

const FILE = join(SETTINGS, 'config.json')
const BEFORE = join(SETTINGS, 'config.prev.json')
const DAMAGED = join(SETTINGS, 'config.damaged.json')

export const readConfig = () => inTurn(read)

/** Changes the settings as they are now: other work may have changed them since they were last read. */
export const changeConfig = (parts: Partial<DesktopConfig>) =>
  inTurn(async () => {
    const config = { ...(await read()), ...parts }
    await mkdir(SETTINGS, { recursive: true, mode: 0o700 })
    const readable = await parse(FILE).catch(() => false)
    // Somebody may be able to mend the damaged one.
    if (readable !== undefined) await copyWhole(FILE, readable ? BEFORE : DAMAGED)
    await writeWhole(FILE, JSON.stringify(config, null, 2))
  })

async function read(): Promise<DesktopConfig> {
  try {
    const config = (await parse(FILE)) ?? (await parse(BEFORE))
    return config ?? {}
  } catch (error) {
    const before = await parse(BEFORE).catch(() => undefined)
    if (before) return before
    throw new Error(`The settings in ${FILE} can’t be read.\n${reasonOf(error)}.`)
  }
}

async function parse(path: string): Promise<DesktopConfig | undefined> {
  if (!(await exists(path))) return
  const config = parsed(await readFile(path, 'utf8'))
  if (typeof config !== 'object' || !config || Array.isArray(config)) throw new Damaged()
  return config
}

function parsed(text: string) {
  try {
    return JSON.parse(text)
  } catch {
    throw new Damaged()
  }
}
