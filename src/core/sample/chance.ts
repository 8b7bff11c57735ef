/** Draws whole numbers of a range. They look like chance, but are always the same. */
export function chance(seed = 7) {
  let state = seed
  return (from: number, to: number) => {
    state = (state * 9301 + 49297) % 233280
    return from + Math.floor((state / 233280) * (to - from + 1))
  }
}
