/*
 * Asks for a sign-in code in a window and gives it to the caller as a promise. The typed text is
 * kept in one variable of the module, so it serves one question at a time.
 */
import { APP_NAME } from '../../core/settings/features'
import { action, onClick, onInput, VALUE } from '../../core/ui/actions'
import { closeModal, mainButton, openModal } from '../../core/ui/dialogs'
import { html, typed } from '../../core/values/html'
import type { AskCode } from '../link/link'

let code = ''
const typeCode = action('typeCode', { signedOut: true }, (text: string) => {
  code = text
})

/** Asks for the code that an authenticator app shows, or one that was kept for the day when the phone is lost. */
export const askCode: AskCode = name =>
  new Promise(answer => {
    // Without this, the code from an earlier question could be sent again.
    code = ''
    const body = () => html`
      <div class="stack">
        <p>Open your authenticator app and type the 6-digit code for ${APP_NAME}${name && html` · <span dir="auto">${typed(name)}</span>`}. Lost your phone? Type one of your recovery codes.</p>
        <div class="form">
          <label class="full">Code
            <input id="signInCode" class="code" inputmode="numeric" autocomplete="one-time-code" maxlength="9" ${onInput(typeCode, VALUE)}>
          </label>
        </div>
      </div>`
    openModal('Two-factor sign-in', body, {
      signedOut: true,
      footer: mainButton('Sign in', onClick(closeModal, true)),
      // The button closes with true, which answers with the trimmed text: " 123456 " becomes
      // "123456". Closing without it answers undefined.
      closed: yes => answer(yes ? code.trim() : undefined),
    })
  })
