let known = 0
globalThis.addEventListener?.('resize', () => {
  known = 0
})

/** How wide the window is. It is asked once: the browser would lay out the page for each answer. */
export const windowWidth = (): number => (known ||= globalThis.innerWidth)
