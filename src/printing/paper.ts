import type { Company } from '../core/company'
import type { Doc } from '../core/trade/documents'
import type { Html } from '../core/values/html'
import type { Goods } from './goods'
import type { Head } from './head'
import type { Sums } from './sums'
import type { Tail } from './tail'

/** What a printed document says, part by part, before it is drawn. What is empty isn't printed. */
export interface Paper extends Head, Goods, Sums, Tail {
  company: Company
  doc: Doc
  /** In pixels. */
  width: number
  height: number
  layout: number
  color: string
  /** More colours and sizes of its look, as a style. */
  tones?: string
  /** More classes of its look, and rules that act inside of it. */
  look?: string
  css?: string
  /** Whether its head and its foot come back on every page. */
  every?: boolean
  /** From top to bottom. */
  sections: Section[]
  /** Draws the paper's own words, as opposed to what the user wrote. */
  caption(text: string): Html | string
  stamp: string
  watermark: string
  /** Which copy of the document it is. */
  copy: string
}

export interface Section {
  key: string
  draw(paper: Paper): Html | string | false
}

/** Change what is printed, in their order. */
export const paperPasses: ((paper: Paper) => void)[] = []
