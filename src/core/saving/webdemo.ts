import { META_LOCAL } from '../store'

declare module '../store' {
  interface StoreMeta {
    /** Whether it began in the online demo: only then it can be thrown away there. */
    readonly webDemo?: boolean
  }
}
META_LOCAL.push('webDemo')

/** Whether a page is the online demo. */
export const QL_WEBDEMO = ({ pathname, search }: Pick<Location, 'pathname' | 'search'> = location) =>
  /\/erp\/app(\/|$)/.test(pathname) || new URLSearchParams(search).has('webdemo')
