import { Refusal } from '../../access/access'

/** Opens a link where it belongs: a new e-mail in the user's mail program, or a chat. */
export async function openOutside(address: string) {
  if (!globalThis.desktop) open(address, '_blank', 'noopener')
  else if (!(await globalThis.desktop.openLink(address)))
    throw new Refusal('This computer has no program that opens it')
}
