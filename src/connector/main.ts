import { pipeline } from 'node:stream/promises'
import { answers } from './protocol'

// An AI assistant's program starts this one, asks on its standard input and reads from its standard output.
process.stdin.setEncoding('utf8')
try {
  await pipeline(process.stdin, answers, process.stdout)
} catch {
  // The assistant's program is gone, and nobody else could be told.
}
