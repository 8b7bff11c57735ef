/*
 * Draws the window in which a firm makes, sends, renews and ends the portal link of a customer or
 * supplier, and adds its button to the party forms. The window is drawn from the current company:
 * without a live link it asks for the validity, with one it shows the address and ways to send it.
 * The buttons lead to actions that hand the work to makeLink, endLink and ppPublish and then
 * report with a toast. All actions require the `sharing` right. install() must run once to hook
 * the button and the sync steps in.
 */
import { Refusal } from '../../core/access/access'
import { byId } from '../../core/records/records'
import { CLOUD } from '../../core/serverlink'
import { partyList, type Side } from '../../core/trade/doctypes'
import type { Party } from '../../core/trade/parties'
import { action, onClick } from '../../core/ui/actions'
import { cancelButton, dialogButtons, openModal, toast } from '../../core/ui/dialogs'
import { form } from '../../core/ui/forms/form'
import { copyText } from '../../core/ui/output/copytext'
import { CO, fdate, ftime, SET } from '../../core/ui/state'
import { _b64 } from '../../core/values/base64'
import { html } from '../../core/values/html'
import type { Figure } from '../../core/values/values'
import { OWN_FIELDS } from '../../documents/changes/copying'
import { chatLink, mailLink } from '../../documents/output/messages'
import { partyDialog } from '../../parties/partydialog.view'
import { callsFor, syncedSteps } from '../sync/run'
import { portal } from '../users/cloud.view'
import { readInbox } from './inbox'
import { closePages, endLink, isLive, makeLink, pageOf, ppPublish, renewPages, sharing } from './links'

/**
 * Asked at each click and not kept, since the connection can come or go while the window is open.
 */
const call = () => callsFor('Switch on the web portal (Settings → Data) and log in online first')

/**
 * Looks the party up by id each time, so a redraw shows the record as it is now, or nothing once
 * it is deleted.
 */
const found = (side: Side, id: string) => byId(CO()[partyList(side)], id)

/** The page stands beside the program, wherever the firm has put that. */
function linkOf({ portal: link }: Party): string {
  const { url = '', key = '' } = CLOUD() ?? {}
  // An unusable portal address gives an empty link instead of an error while drawing;
  // demandAddress() stops the making of links in that case.
  if (!URL.canParse(portal())) return ''
  // Base64 can contain +, / and =, which is why the result is escaped again below.
  const server = _b64(new TextEncoder().encode(url))
  // party.html replaces what follows the last slash of the path: /shop/index.html becomes
  // /shop/party.html, but /shop becomes /party.html. What stands behind the # is read by the page
  // itself; a browser doesn't send it to the web server.
  return `${new URL('party.html', portal())}#s=${encodeURIComponent(server)}&k=${encodeURIComponent(key)}&t=${link?.t}`
}

/**
 * One form serves all parties: ppModal resets it at opening, and ppOn reads it.
 */
const validity = form<{ days: Figure }>('pp', [
  { key: 'days', label: 'Link valid for (days, 0 = no end)', kind: 'number' },
])

/**
 * Completes the sentence in drawWindow, so each text has to fit behind "with their".
 */
const SEES = {
  c: 'statement, open invoices, recent documents and quotations they can accept',
  s: 'statement, open bills, orders and payments',
}

function drawLink(side: Side, party: Party) {
  // The empty defaults let the template drop a button: WhatsApp needs at least one digit in the
  // phone, e-mail an address.
  const { name, phone = '', email = '' } = party
  const link = linkOf(party)
  const company = SET().name
  // There may be no page known for the party; then the last update is a dash. A page that is known
  // but has no time of update is one that has stopped opening, which brings the warning.
  const page = pageOf(CO(), side, party.id)
  return html`
    <div class="form">
      <label class="full">Link (send it only to ${name})<input id="ppLink" readonly value="${link}"></label>
    </div>
    <div class="row">
      ${/\d/.test(phone) && html`<a class="btn" target="_blank" rel="noopener" href="${chatLink(CO(), phone, `Your account statement from ${company}: ${link}`)}">WhatsApp</a>`}
      ${email && html`<a class="btn" href="${mailLink({ to: email, subj: `Your account – ${company}`, body: link })}">E-mail</a>`}
      <button class="btn" ${onClick(ppCopy, side, party.id)}>Copy</button>
    </div>
    <p>${party.portal?.exp ? html`Valid until <b>${fdate(party.portal.exp)}</b>` : 'No end date'} · last update ${page?.at ? ftime(page.at) : '—'}</p>
    ${page && !page.at && html`<p class="warn">This link doesn't open any more. Make a new one.</p>`}`
}

function drawWindow(side: Side, id: string) {
  const party = found(side, id)
  if (!party) return html`<p>Record not found</p>`
  // Three cases follow: a warning while the portal is off, the validity form while there is no
  // live link, and otherwise the link itself.
  const isOn = CLOUD()?.on
  return html`
    <div class="stack">
      <p>A private page for <b dir="auto">${party.name}</b> with their ${SEES[side]}. They see nothing else. It updates itself after your changes while sync is on.</p>
      ${!isOn && html`<p class="warn">Switch on the web portal first (Settings → Data → Web portal & cloud).</p>`}
      ${isOn && (isLive(party) ? drawLink(side, party) : validity.draw())}
    </div>`
}

/**
 * Must decide by the same conditions as drawWindow: "Make link" reads the validity form, which is
 * drawn only when no link is live.
 */
function drawButtons(side: Side, id: string) {
  const party = found(side, id)
  if (!party || !CLOUD()?.on) return cancelButton('Close')
  if (!isLive(party))
    return html`${cancelButton('Close')}<button class="btn pri" ${onClick(ppOn, side, id)}>Make link</button>`
  return html`
    ${cancelButton('Close')}
    <button class="btn" ${onClick(ppOff, side, id)}>Switch off</button>
    <button class="btn" ${onClick(ppNew, side, id)}>New link (old one stops)</button>
    <button class="btn pri" ${onClick(ppUpdate, side, id)}>Update now</button>`
}

export const ppModal = action('ppModal', sharing, (side: Side, id: string) => {
  // Before the window opens, as its first drawing may already show this form. It also clears what
  // was typed for another party.
  validity.start({ days: 90 })
  openModal(`Portal link · ${found(side, id)?.name}`, () => drawWindow(side, id), {
    footer: () => drawButtons(side, id),
    nofocus: true,
  })
})

/** Without the address of the page, there is no link to send. */
function demandAddress() {
  // Tested before anything is made on the server; otherwise a live link would exist whose address
  // the window can't show.
  if (!URL.canParse(portal()))
    throw new Refusal('Fill in the web portal address first (Settings → Data → Web portal & cloud → Settings)')
}

const ppOn = action('ppOn', sharing, async (side: Side, id: string) => {
  demandAddress()
  await makeLink(call(), CO(), side, id, validity.read().days)
  toast('Portal link ready', 'ok')
})

const ppNew = action('ppNew', sharing, async (side: Side, id: string) => {
  demandAddress()
  // Passes no days, because the validity form isn't on screen while a link is live. The last
  // argument forces a new token, which stops the old address.
  await makeLink(call(), CO(), side, id, undefined, true)
  toast('Portal link ready', 'ok')
})

const ppOff = action('ppOff', sharing, async (side: Side, id: string) => {
  // Needs no portal address, so a link can still be ended after that setting was emptied.
  await endLink(call(), CO(), side, id)
  toast('Link switched off – it no longer opens', 'ok')
})

const ppUpdate = action('ppUpdate', sharing, async (side: Side, id: string) => {
  // False means that the server no longer accepts this link, so publishing again wouldn't help and
  // the user is told to make a new one.
  if (!(await ppPublish(call(), CO(), side, id))) throw new Refusal("This link doesn't open any more. Make a new one.")
  toast('Updated', 'ok')
})

const ppCopy = action('ppCopy', sharing, async (side: Side, id: string) => {
  const party = found(side, id)
  if (party) await copyText(linkOf(party))
  toast('Copied', 'ok')
})

/** For whoever is on record already. */
function drawEntry(side: Side) {
  // A party that is still being entered has an id in the draft but no record, so no button is
  // drawn. The dot marks a party whose link is live.
  const party = found(side, partyDialog[side].draft().id)
  return (
    party && html`<button class="btn" ${onClick(ppModal, side, party.id)}>${isLive(party) && '● '}Portal link</button>`
  )
}

export function install() {
  dialogButtons.push(
    { dialog: 'cust', draw: () => drawEntry('c') ?? false },
    { dialog: 'supp', draw: () => drawEntry('s') ?? false },
  )
  // An acceptance belongs to the one quotation. A copy that kept acceptedAt could never be
  // accepted, as canAccept in snapshot.ts refuses it.
  OWN_FIELDS.push('acceptedAt', 'acceptedVia')
  // Without these steps a page would change only by the buttons above, and what customers send
  // would stay on the server.
  syncedSteps.push(closePages, renewPages, readInbox)
}
