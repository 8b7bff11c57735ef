import { Refusal } from '../core/access/access'
import type { ProxyAnswer, ProxyRequest } from '../core/host'

/** Calls a service outside. The host looks at the address first; in a plain browser, the service has to allow the page. */
export async function qlHttp(request: ProxyRequest): Promise<ProxyAnswer> {
  if (globalThis.desktop)
    return globalThis.desktop.http(request).catch(({ message }) => {
      throw new Refusal(message)
    })
  const { url, method = 'GET', headers = {}, body } = request
  try {
    const answer = await fetch(url, { method, headers, body })
    return { status: answer.status, headers: { link: answer.headers.get('link') ?? '' }, text: await answer.text() }
  } catch (error) {
    throw new Refusal(
      `The browser blocked this connection – use the Quarlo desktop app for store and email connections (${(error as Error).message})`,
    )
  }
}

export const isDone = ({ status }: ProxyAnswer) => status >= 200 && status < 300

/** What a service answered as JSON; `null` for an empty answer. */
export function qlJSON(answer: ProxyAnswer): unknown {
  if (!isDone(answer)) throw new Refusal(`Server answered ${answer.status}: ${answer.text.slice(0, 160)}`)
  if (!answer.text) return null
  try {
    return JSON.parse(answer.text)
  } catch {
    throw new Refusal('Not a JSON answer')
  }
}
