import type { PrintRequest } from '../../host'
import type { Html } from '../../html'

/** Prints papers, and nothing of the program around them. */
export function printHTML(papers: Html, title: string, request: PrintRequest = {}): 'desktop' | 'browser' {
  const frame = document.createElement('iframe')
  frame.srcdoc = `<title>${title}</title>${request.landscape ? '<style>@page { size: A4 landscape }</style>' : ''}${papers.text}`
  frame.onload = () => frame.contentWindow?.print()
  document.documentElement.append(frame)
  return 'browser'
}
