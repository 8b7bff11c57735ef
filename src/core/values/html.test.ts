/*
 * Checks that the `html` template escapes strings in attributes and text, keeps nested fragments
 * as markup, and prints nothing for false or undefined.
 */
import { expect, test } from 'vitest'
import { html } from './html'

test('only markup is taken as markup', () => {
  const name = `<b>"Amal" & 'Sons'</b>`
  const rows = [1, 0].map(n => html`<i>${n}</i>`)
  expect(html`<p title="${name}">${name}${rows}${false}${undefined}</p>`.text).toBe(
    '<p title="&lt;b&gt;&quot;Amal&quot; &amp; &#39;Sons&#39;&lt;/b&gt;">' +
      '&lt;b&gt;&quot;Amal&quot; &amp; &#39;Sons&#39;&lt;/b&gt;<i>1</i><i>0</i></p>',
  )
})
