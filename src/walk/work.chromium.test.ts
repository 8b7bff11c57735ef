/*
 * Walks the work half in Chromium, expecting these three actions among those met.
 */
import { walkThrough } from './through.view'

walkThrough('work', ['rxRestore', 'openBin', 'myPw'])
