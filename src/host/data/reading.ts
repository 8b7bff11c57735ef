import { readFile } from 'node:fs/promises'
import { Damaged } from '../files'
import { areStore, linesOf } from './lines'
import { unseal } from './sealing'

/** The text of the store in what a file holds, encrypted or not. */
export async function storeIn(content: Buffer): Promise<Buffer> {
  const text = await unseal(content)
  if (!areStore(await linesOf(text))) throw new Damaged()
  return text
}

export const readStore = async (path: string) => storeIn(await readFile(path))
