import type { PrintRequest } from '../../host'
import { _b64 } from '../../values/base64'
import { type Html, html } from '../../values/html'
import { openPapers } from './paper'
import { fitPages } from './print'

/** Papers as a page that needs nothing of the program, and parts them as they are printed. */
export async function htmlFile(papers: readonly Html[], title: string, request: PrintRequest): Promise<Blob> {
  const { frame, page } = await openPapers([html`${[...papers]}`], title, request)
  try {
    fitPages(page, request)
    for (const main of page.querySelectorAll('main')) main.className = 'preview'
    await bringFonts(page)
    return new Blob([`<!doctype html>\n${page.documentElement.outerHTML}`], { type: 'text/html' })
  } finally {
    frame.remove()
  }
}

/** Pages are parted by the width of their letters. Of each font, only the part that the text needs comes along. */
async function bringFonts(page: Document) {
  const link = page.querySelector('link')
  const nameOf = (...parts: string[]) => parts.join().replaceAll('"', '')
  const loaded = [...page.fonts].filter(({ status }) => status === 'loaded')
  const needed = loaded.map(({ family, weight, unicodeRange }) => nameOf(family, weight, unicodeRange))
  const isNeeded = ({ style }: CSSFontFaceRule) =>
    needed.includes(nameOf(...['font-family', 'font-weight', 'unicode-range'].map(key => style.getPropertyValue(key))))
  const rules = [...(link?.sheet?.cssRules ?? [])].filter(rule => 'style' in rule && isNeeded(rule as CSSFontFaceRule))
  const fonts = page.createElement('style')
  fonts.textContent = (await Promise.all(rules.map(withFile))).join('\n')
  link?.replaceWith(fonts)
}

/** A rule with what its address leads to. Where that can't be read, another font takes its place. */
async function withFile({ cssText, parentStyleSheet }: CSSRule): Promise<string> {
  const [, address = ''] = /url\("([^"]+)"\)/.exec(cssText) ?? []
  try {
    const font = await (await fetch(new URL(address, parentStyleSheet?.href ?? undefined))).arrayBuffer()
    return cssText.replace(address, `data:font/woff2;base64,${_b64(new Uint8Array(font))}`)
  } catch {
    return ''
  }
}
