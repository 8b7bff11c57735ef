import type { DocContent } from '../../core/trade/documents'

/** Special kinds of sales that an e-invoice names, in the order of the marks in `ptx`. */
export const PTX_FLAGS = [
  'Free Trade Zone',
  'Deemed supply',
  'Profit margin scheme',
  'Summary invoice',
  'Continuous supply',
  'Disclosed agent billing',
  'Supply through e-commerce',
  'Exports',
]
export const EXPORT = PTX_FLAGS.length - 1

type Marked = Pick<DocContent, 'ptx'>

export const isMarked = ({ ptx = '' }: Marked, flag: number) => ptx[flag] === '1'

/** The marks of a document with one of them set or taken away. */
export const withMark = ({ ptx = '' }: Marked, flag: number, on: boolean) =>
  [...ptx.padEnd(PTX_FLAGS.length, '0')].with(flag, on ? '1' : '0').join('')
