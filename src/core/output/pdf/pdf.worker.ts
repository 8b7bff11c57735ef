/*
 * Reads the PDF in each message and posts its lines, or why it failed.
 */
import { readPdf } from './read'

addEventListener('message', ({ data }: MessageEvent<Blob>) =>
  data
    .arrayBuffer()
    .then(bytes => postMessage({ result: readPdf(new Uint8Array(bytes)) }))
    .catch(error => postMessage({ why: error.message })),
)
