/*
 * Runs the 'others' walk with walkThrough from through.view, given two calls.
 */
import { walkThrough } from './through.view'

walkThrough('others', ['saveRec transfers', 'saveUser'])
