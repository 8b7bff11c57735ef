/** How long the page may be held up at a stretch, in ms. */
const STEP = 8

/** Goes through a long work a little at a time: in between the page answers its user. */
export async function* inSteps<Part>(parts: Iterable<Part>): AsyncGenerator<Part> {
  let start = performance.now()
  for (const part of parts) {
    yield part
    if (performance.now() - start < STEP) continue
    await otherEvents()
    start = performance.now()
  }
}

/** Unlike a timer, a message isn't delayed while another tab is in front. */
const otherEvents = () =>
  new Promise<void>(goOn => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      goOn()
    }
    port2.postMessage('')
  })
