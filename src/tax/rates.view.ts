import { CO } from '../core/ui/state'
import { liveRates } from './taxcodes'

/** What a field for a tax rate offers. */
export const offeredRates = () => liveRates(CO()).map(rate => [String(rate), ''] as const)
