import type { PageHost } from '../pagehost'
import type { Store } from '../store'
import { action, onClick } from '../ui/actions'
import { closeModal, openDialogs, openModal, toast } from '../ui/dialogs'
import { unfinished } from '../ui/forms/unfinished'
import { render } from '../ui/page'
import { html } from '../values/html'
import { type Account, accountCopy, isUnsent, openAccount } from './account'
import { keepSaved } from './cycle'
import { setSync } from './state'
import { NewerStore } from './version'

type Replace = (store: Store) => unknown

/** Brings this browser's copy and the user's account together. `replace` gets the account's store if that one counts. */
export async function connectCloud(host: PageHost | undefined, replace: Replace) {
  const account = await openAccount(host).catch(unavailable)
  if (!account) return
  // What is being typed is work, too.
  if (!account.store || !(isUnsent() || openDialogs().length || unfinished().length)) return connect(account, replace)
  // Nobody waits for the answer: until it comes, the user works with this browser's copy.
  askCopy().then(copy => {
    if (copy === 'account') return connect(account, replace)
    connect({ ...account, store: undefined }, replace)
    toast('This browser’s data is being saved to your account', 'ok')
  })
}

async function connect(account: Account, replace: Replace) {
  try {
    if (account.store) await replace(account.store)
    keepSaved(accountCopy(account), false)
  } catch (error) {
    unavailable(error)
  }
}

function unavailable(error: unknown): undefined {
  console.error(error)
  if (error instanceof NewerStore) toast(error.message, 'bad')
  setSync('err', 'Cloud unavailable – saving in this browser')
}

type Copy = 'account' | 'browser'

let chosen: Copy | undefined
const chooseCopy = action('chooseCopy', {}, (copy: Copy) => {
  chosen = copy
  closeModal(true)
})

/** Asks until one is chosen: until then, the account doesn't get what the user does. */
async function askCopy(): Promise<Copy> {
  chosen = undefined
  while (!chosen) {
    await new Promise(closed => {
      openModal('Two copies of your data', drawQuestion, { footer: drawAnswers, closed, asks: true })
      render()
    })
  }
  return chosen
}

const drawQuestion = () => html`
  <p>Your account's data finished loading after you had already made changes in this browser. Which one should be kept?</p>`

const drawAnswers = () => html`
  <button class="btn" ${onClick(chooseCopy, 'account')}>Use account data</button>
  <button class="btn" ${onClick(chooseCopy, 'browser')}>Keep this browser's changes</button>`
