/*
 * Lists the consents of all people the user may see, one row for each consent, and lets him record
 * or withdraw one. The rows are worked out from the people's records whenever they are needed, and
 * nothing is stored here. Both actions hand over to the functions of the same purpose in consent,
 * which change the person's record.
 */
import { refusal } from '../core/access/access'
import { recordsOf } from '../core/kinds/references'
import { action, onClick, ROW } from '../core/ui/actions'
import { closeModal, mainButton, openModal, toast } from '../core/ui/dialogs'
import { form } from '../core/ui/forms/form'
import { named } from '../core/ui/forms/options'
import { list } from '../core/ui/list/list'
import { CO } from '../core/ui/state'
import { CHANNELS } from '../parties/advertising'
import { consentAdd as add, consentWithdraw } from './consent'
import { type Consent, DSR_KIND, kindLabel, type Person } from './people'
import { kindOfPerson } from './requests'

interface ConsentRow extends Consent {
  id: string
  kind: string
  personId: string
  name: string
}

/** Those who may be asked, as far as the user sees them. */
const asked = () => Object.entries(DSR_KIND).filter(([, { buys, view }]) => buys && !refusal({ view }))

/**
 * A consent has no id of its own, so its place in the person's list serves: the second one of
 * person p7 is “p7:1”. Recording appends and withdrawing keeps the order, so neither shifts the
 * ids of older rows.
 */
const rows = (): ConsentRow[] =>
  asked().flatMap(([kind, { list }]) =>
    (recordsOf(CO(), list) as unknown as readonly Person[]).flatMap(({ id, name, consent = [] }) =>
      consent.map((given, at) => ({ ...given, id: `${id}:${at}`, kind, personId: id, name })),
    ),
  )

const fresh = form<{ personId: string; ch: string; src: string }>('consent', [
  {
    key: 'personId',
    label: 'Who',
    of: () => asked().map(([, { list }]) => list),
    width: 'wide',
    missing: ({ personId }) => (personId ? undefined : 'Choose who wants it'),
  },
  { key: 'ch', label: 'Channel', options: () => named(CHANNELS), width: 'wide' },
  { key: 'src', label: 'How given', hint: 'form, e-mail …', width: 'wide' },
])

const consentAdd = action('consentAdd', { edit: 'set' }, () => {
  const company = CO()
  const { personId, ch, src } = fresh.read()
  // The form knows only the person's id, so the kind has to be found from it before the record can
  // be changed.
  add(company, kindOfPerson(company, personId), personId, ch, src)
  closeModal(true)
  toast('Consent recorded', 'ok')
})

const consentModal = action('consentModal', { edit: 'set' }, () => {
  fresh.start({ personId: '', ch: CHANNELS[0], src: '' })
  openModal('Record consent', fresh.draw, { footer: mainButton('Record consent', onClick(consentAdd)) })
})

const consentWd = action('consentWd', { edit: 'set' }, (id: string) => {
  // The click brings only the row's id, so the row is looked up again, and one that is gone is
  // passed over. What is withdrawn is the channel, not the single row: two open consents of one
  // person for the same channel end together.
  const row = rows().find(row => row.id === id)
  if (row) consentWithdraw(CO(), row.kind, row.personId, row.ch)
})

export const consents = list<ConsentRow>({
  key: 'consents',
  title: 'Consent',
  view: 'set',
  rows,
  columns: [
    { key: 'name', label: 'Who', value: ({ name }) => name },
    { key: 'kind', label: 'Kind', words: true, value: ({ kind }) => kindLabel(kind), behind: 'name' },
    { key: 'ch', label: 'Channel', words: true, value: ({ ch }) => ch },
    { key: 'given', label: 'Given', kind: 'date', value: ({ given }) => given },
    { key: 'src', label: 'How', value: ({ src }) => src },
    { key: 'withdrawn', label: 'Withdrawn', kind: 'date', value: ({ withdrawn }) => withdrawn },
  ],
  add: () => ({ label: 'Record consent', on: onClick(consentModal) }),
  actions: [
    { key: 'wd', label: 'Withdraw', icon: 'ban', on: onClick(consentWd, ROW), when: ({ withdrawn }) => !withdrawn },
  ],
  empty: 'No consent recorded',
})
