/** The keys that are pressed together: "Escape", "/", "Alt+D"; "Ctrl+K" also means Cmd. */
export function keysOf({ key, code, ctrlKey, metaKey, altKey }: KeyboardEvent): string {
  const held = `${ctrlKey || metaKey ? 'Ctrl+' : ''}${altKey ? 'Alt+' : ''}`
  // An Arabic keyboard has other letters in the same places, and its own question mark.
  const letter = code.startsWith('Key') && !/^[a-z]$/i.test(key) ? code.slice(3) : key.replace('؟', '?')
  return held + (letter.length === 1 ? letter.toUpperCase() : letter)
}
