import { doBackupJob } from './backup'

addEventListener('message', ({ data }) =>
  doBackupJob(data).then(
    result => postMessage({ result }),
    error => postMessage({ why: error.message }),
  ),
)
