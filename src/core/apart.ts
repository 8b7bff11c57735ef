import { Refusal } from './access/access'

/** Has a worker do one job, so that the page doesn't stand still. Gives up when something else fails first. */
export async function apart<Result>(worker: Worker, job: unknown, ...limits: Promise<never>[]): Promise<Result> {
  const work = new Promise<Result>((done, fail) => {
    worker.onerror = ({ message }) => fail(new Refusal(message || 'This is not available here'))
    worker.onmessage = ({ data }) => {
      if ('why' in data) fail(new Refusal(data.why))
      else if ('result' in data) done(data.result)
    }
    worker.postMessage(job)
  })
  return Promise.race([work, ...limits]).finally(() => worker.terminate())
}
