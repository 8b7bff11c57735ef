/*
 * Passes the work half and three action names to `walkThrough`.
 */
import { walkThrough } from './walk.view'

walkThrough('work', ['rxRestore', 'openBin', 'myPw'])
