import { doJob } from './sheetjobs'

addEventListener('message', ({ data }) =>
  doJob(data).then(
    result => postMessage({ result }),
    error => postMessage({ why: error.message }),
  ),
)
