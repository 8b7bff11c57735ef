let known: { width?: number; height?: number } = {}
globalThis.addEventListener?.('resize', () => {
  known = {}
})

/** How wide the window is. It is asked once: the browser would lay out the page for each answer. */
export const windowWidth = (): number => (known.width ??= globalThis.innerWidth)
export const windowHeight = (): number => (known.height ??= globalThis.innerHeight)
