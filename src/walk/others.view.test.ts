/*
 * Runs the 'others' walk with walkThrough from walk.view, given two calls.
 */
import { walkThrough } from './walk.view'

walkThrough('others', ['saveRec transfers', 'saveUser'])
