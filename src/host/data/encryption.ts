import type { EncryptionStatus } from '../../core/host'
import { changeConfig, readConfig } from '../config'
import { exists, inTurn, patiently, Unconfirmed } from '../files'
import { backup } from './backups'
import { dataFile, demandUnchanged, readData, writeData } from './datafile'
import { keyStoreName } from './keystore'
import { isSealedFile, proveKey, seal, unseal } from './sealing'

export async function encryption(): Promise<EncryptionStatus> {
  const { encOn = false, dataDir = '' } = await readConfig()
  const backend = await keyStoreName()
  return { on: encOn, sealed: await sealed(), available: isSafe(backend), backend, custom: dataDir !== '' }
}

const isSafe = (keyStore: string) => keyStore !== 'none' && keyStore !== 'basic_text'

const sealed = () =>
  inTurn(async () => {
    const path = await dataFile()
    return (await exists(path)) && patiently(() => isSealedFile(path))
  })

/** Switches the encryption of the data file on or off. */
export async function encrypt(on: boolean) {
  if (on) {
    if (!isSafe(await keyStoreName())) {
      throw new Error(
        'This computer has no protected key store (on Linux install a keyring such as GNOME Keyring or KWallet)',
      )
    }
    await proveKey()
  }
  return inTurn(async () => {
    const there = await exists(await dataFile())
    // The window would take their work for its own, and write over it.
    await demandUnchanged()
    const text = there && (await readData())
    await backup('before-encryption-change')
    const { encOn } = await readConfig()
    try {
      // Before the file: if the power fails in between, the next save does what the user wanted.
      await changeConfig({ encOn: on })
      if (text) await writeData(text)
    } catch (error) {
      if (!(error instanceof Unconfirmed)) await changeConfig({ encOn }).catch(console.error)
      throw error
    }
    return { on, sealed: on && there }
  })
}

/** Encrypts a password or key that the window keeps on this computer. Empty where no key store protects it. */
export const sealSecret = async (secret: string): Promise<string> =>
  isSafe(await keyStoreName()) ? (await seal(Buffer.from(secret))).toString() : ''

export const openSecret = async (sealed: string): Promise<string> => (await unseal(Buffer.from(sealed))).toString()
