import type { Person } from '../privacy/people'

declare module '../core/trade/parties' {
  interface Party {
    /** Came from elsewhere as somebody who wants no e-mails. */
    readonly optOut?: boolean
  }
}

/** The ways in which somebody can be told of offers. He agrees to each of them by itself. */
export const CHANNELS = ['E-mail marketing', 'SMS / WhatsApp marketing', 'Phone calls'] as const

/** Whether somebody has said that he wants no advertising, or none that comes this way. */
export function refuses(person: Person & { readonly optOut?: boolean }, channel: (typeof CHANNELS)[number]): boolean {
  const said = (person.consent ?? []).filter(({ ch }) => ch === channel)
  return Boolean(person.noMarketing || person.optOut) || (said.length > 0 && said.every(({ withdrawn }) => withdrawn))
}
