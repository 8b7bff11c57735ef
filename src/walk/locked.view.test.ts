/*
 * Calls the registered actions with the ids of locked documents and notes whatever shows, changes
 * or hands out their content. The function enter stores the locked records; the loop then runs one
 * action, answers its dialogs and compares page and records with what was there before. The label
 * in call names the action for each finding, also for files and papers, which arrive through take.
 * Once documents were replaced or the user was signed out, enter runs again.
 */
import { expect, test, vi } from 'vitest'
import { signedOut } from '../core/access/access'
import { byId, put } from '../core/records/records'
import type { Doc } from '../core/trade/documents'
import { A } from '../core/ui/actions'
import { closeAllModals, openDialogs } from '../core/ui/dialogs'
import { render } from '../core/ui/page'
import { CO, forgetScreen, S } from '../core/ui/state'
import { texts } from '../core/ui/testing'
import { forgetPasswords } from '../documents/files/password'
import { begin, ways } from './walk.view'

const SECRET = 'Quince jelly'

/** An Admin may take away passwords, and all that a company has. What is restored has its password again. The demo is another company. */
const FREE = ['docPwAdminRemove', 'clearCo', 'restoreDoc', 'demoCreate']

test('whatever somebody does with a document that has a password, he is asked for it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let call = ''
  const found = new Set<string>()
  const take = (name: string) => void (name.includes('LOCKED') && found.add(`${call} takes it along`))
  vi.stubGlobal('desktop', { saveFile: async (name: string) => take(name) })
  for (const way of ways)
    way.mockImplementation(async paper => {
      for (const { text } of [paper].flat()) take(text)
    })

  /** What is sold, ordered and bought, each with a password, and a deleted one. */
  function enter() {
    begin('set')
    const sealed = ['TI', 'SO', 'PO'].map((type, at): Doc => {
      const doc = CO().docs[at] as Doc
      const lines = doc.lines.map(line => ({ ...line, desc: SECRET }))
      const content = { ...doc, id: `locked${at}`, type, number: `LOCKED-${at}`, notes: SECRET, lines }
      // The version is a copy from before the password was added, so it has none itself and
      // depends on the one of its document.
      return { ...content, pw: { salt: 'a', h: 'b' }, versions: [{ at: '', by: '', snap: content }] }
    })
    put(CO(), 'docs', sealed)
    put(CO(), 'bin', { ...(sealed[0] as Doc), id: 'deleted', deletedAt: '2026-05-10', _payments: [] })
    forgetPasswords()
    return [...sealed.map(({ id }) => id), 'locked0@0', 'deleted']
  }
  const locked = enter()
  const docOf = (id: string) => byId(CO().docs, id) ?? byId(CO().bin, id)
  const open = CO().docs[0]?.id ?? ''

  // Dialogs remember what was filled in for a document that is open to everybody.
  for (const id of [open, ...locked])
    for (const [key, run] of Object.entries(A)) {
      // The open document and the old version only go to actions whose access is a function.
      if ([open, 'locked0@0'].includes(id) && typeof run.access !== 'function') continue
      call = `${key} ${id}`
      const [{ docs, bin }, state] = [CO(), { ...S }]
      const doc = docOf(id)
      // Started inside then, an action that throws at once ends as a rejection, which is swallowed
      // like a later one.
      const done = Promise.resolve()
        .then(() => run(...([id] as never[])))
        .catch(() => {})
      // An action may wait for a dialog that is still open, so nobody waits for its end longer
      // than 3 ms.
      const settled = () => Promise.race([done, new Promise(later => setTimeout(later, 3))])
      await settled()
      // Lists are compared by identity, which relies on a change putting a new list in place of
      // the old one.
      const isSame = CO().docs === docs && CO().bin === bin
      const keys = Object.keys({ ...S, ...state }) as (keyof typeof S)[]
      if (isSame && !openDialogs().length && keys.every(key => S[key] === state[key])) continue
      // An answer can lead to the next dialog, so the page is read again until none is open.
      for (;;) {
        render()
        const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
        if (`${document.body.textContent} ${fields}`.includes(SECRET)) found.add(`${call} shows it`)
        if (!openDialogs().length) break
        // He agrees to everything, but knows no password.
        A.closeModal?.(...([texts('dialog h2').at(-1) !== 'Password'] as never[]))
        await settled()
      }
      if (docOf(id) !== doc && !FREE.includes(key)) found.add(`${call} changes it`)
      if (CO().docs !== docs || CO().bin !== bin || signedOut()) enter()
      closeAllModals()
      forgetScreen([])
      S.view = 'set'
    }
  expect([...found].filter(call => !call.includes(` ${open} `))).toEqual([])
  vi.unstubAllGlobals()
})
