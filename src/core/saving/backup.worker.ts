import { doBackupJob } from './backup'

addEventListener('message', ({ data }) =>
  doBackupJob(data).then(
    // Handed over, not copied: it may be large.
    result => postMessage({ result }, { transfer: typeof result === 'string' ? [] : [result.buffer] }),
    error => postMessage({ why: error.message }),
  ),
)
