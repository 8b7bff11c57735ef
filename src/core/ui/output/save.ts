import { wrappable } from '../../wrappable'
import { toast } from '../dialogs'

/** Hands a file to the user. */
export const saveFile = wrappable(async (name: string, data: Blob | Uint8Array | string, type?: string) => {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(data instanceof Blob ? data : new Blob([data as string], { type }))
  link.download = name
  link.click()
  toast(`Downloading ${name}`, 'ok')
})
