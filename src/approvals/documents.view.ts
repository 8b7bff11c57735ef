/*
 * Marks held documents in the document lists, offers an Admin who may act on them a button to
 * approve, and words the message about a document that waits. install adds these pieces to lists
 * of badges, unfinished documents and news that other views own. A click runs approveDoc, which
 * leaves the decision to the imported pass and only reports its answer.
 */
import { isAdmin } from '../core/access/access'
import { type Doc, heldAs } from '../core/trade/documents'
import { action, onClick } from '../core/ui/actions'
import { toast } from '../core/ui/dialogs'
import { CO } from '../core/ui/state'
import { html } from '../core/values/html'
import { getD } from '../documents/access.view'
import { unfinishedDocs } from '../documents/editor/draft.view'
import { allDocs } from '../documents/lists/alldocs.view'
import { docs } from '../documents/lists/documents.view'
import { docNews } from '../documents/news'
import { apprActor } from './approvers'
import { isMaker, approveDoc as pass } from './requests'

// What documents and their lists show of approvals.

const approveDoc = action('approveDoc', { admin: 'Only an Admin can approve' }, (id: string) => {
  const { number } = getD(id)
  toast(pass(CO(), id) ? `${number} approved` : 'Approved – waiting for the next approver', 'ok')
})

/** Nobody approves his own documents. */
const mayPass = ({ approval }: Doc) =>
  isAdmin() && (approval?.state !== 'pending' || apprActor(CO(), approval) !== undefined)

const drawHeld = (doc: Doc) =>
  heldAs(doc) === 'pending' &&
  html`<span class="pill st-pending">needs approval</span>${mayPass(doc) && html` <button class="link" ${onClick(approveDoc, doc.id)}>Approve</button>`}`

export function install() {
  docs.badges.push(drawHeld)
  allDocs.badges.push(drawHeld)
  // A rejected document counts as unfinished for its maker alone.
  unfinishedDocs.push(({ approval }) => approval?.state === 'rejected' && isMaker(approval))
  docNews.push((_, doc) => {
    if (heldAs(doc) !== 'pending') return
    const { number, approval } = doc
    // Stays false for a document that waits without a pending approval of its own, which then gets
    // the plain Admin message.
    const byRule = approval?.state === 'pending' && approval.name
    const text = byRule
      ? `${number} needs approval (${byRule}) – it counts in the books once approved`
      : 'Saved – waiting for Admin approval'
    return { text, kind: 'ok' }
  })
}
