import { _b64 } from '../../base64'
import type { PrintRequest } from '../../host'
import { type Html, html } from '../../html'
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
  if (!link?.sheet) return
  const needed = [...page.fonts]
    .filter(({ status }) => status === 'loaded')
    .map(({ family, unicodeRange }) => family + unicodeRange)
  const isNeeded = ({ style }: CSSFontFaceRule) =>
    needed.includes(style.getPropertyValue('font-family').replaceAll('"', '') + style.getPropertyValue('unicode-range'))
  const { href, cssRules } = link.sheet
  const rules = [...cssRules].filter((rule): rule is CSSFontFaceRule => /^@font-face/.test(rule.cssText))
  const fonts = page.createElement('style')
  fonts.textContent = (await Promise.all(rules.filter(isNeeded).map(rule => withFile(rule.cssText, href ?? '')))).join(
    '\n',
  )
  link.replaceWith(fonts)
}

/** A rule with what its address leads to. */
async function withFile(rule: string, base: string): Promise<string> {
  const [, address = ''] = /url\("([^"]+)"\)/.exec(rule) ?? []
  const font = await (await fetch(new URL(address, base))).arrayBuffer()
  return rule.replace(address, `data:font/woff2;base64,${_b64(new Uint8Array(font))}`)
}
