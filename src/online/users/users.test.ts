/*
 * Checks how users travel between an office's computer and the company server, against one test
 * server that all tests share. A test makes its own firm under a fresh company code, works inside
 * `at(office, …)`, and then looks at the user list, the messages told or a sign-in. The hooks
 * registered before the tests do the window's part: storing or deleting a user starts a send and
 * leaves its promise in `sending`, so a test awaits the store first and `sending` after it.
 * `network.next` lets a test break the connection between two steps and mend it again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pwHash } from '../../core/access/passwords'
import { deleteUser, newUser, putUser, storeUser, type User, userDeleted, userSaved } from '../../core/access/users'
import { newCompany } from '../../core/company'
import { saveMessages } from '../../core/saving/state'
import { CLOUD } from '../../core/serverlink'
import { openStore, ST, storeWith } from '../../core/store'
import { cloudSignin, setCloud } from '../link/link'
import { startServer } from '../server/testing'
import { open } from '../sync/office.testing'
import { at, connectTo, foundBy, type Network, synced } from '../sync/testing'
import { download } from './joining'
import { signupSend } from './signup'
import { switchOn } from './switching'
import { cloudUserSave, cloudUsers, noteUsers } from './users'

let server: Awaited<ReturnType<typeof startServer>>
let network: Network
/**
 * Goes into the company code (users0, users1, …), so that firms on the shared server never meet
 * each other's users.
 */
let firms = 0
/** What the window sends by itself. */
let sending: Promise<unknown> = Promise.resolve()
beforeAll(async () => {
  server = await startServer()
  network = connectTo(server)
  // The hook starts the send without waiting for it. The next store or delete replaces the
  // promise, so it has to be awaited before that if its outcome matters.
  userSaved.push((user, password, old) => {
    sending = cloudUserSave(user.id, password, old)
  })
  userDeleted.push(({ id }) => {
    sending = cloudUserSave(id)
  })
})
afterAll(() => server.stop())

const sara = () => ({ ...newUser('Sales'), id: 'u2', name: 'Sara' })
const PASSWORD = 'blue camel 7'

/** A firm whose Admin has a salesman. */
async function firm() {
  const cid = `users${firms++}`
  const office = await foundBy(storeWith(newCompany({ customers: [{ id: 'c1', name: 'Builder' }] })), cid)
  await synced(office)
  // Sara has to be on the server before a test goes on. Without awaiting `sending`, a test that
  // breaks the network at once could leave her unsent.
  await at(office, async () => {
    await storeUser(open(), sara(), {}, PASSWORD)
    await sending
  })
  return { office, link: { url: 'https://firm.test', key: 'anon', cid, on: true } }
}

/**
 * Grows through the whole file and is never emptied, which is why tests look at its last entry
 * only.
 */
const told: string[] = []
saveMessages.push(text => void told.push(text))

const names = () => ST.meta.users.map(({ name, off }) => `${name}${off ? ' (blocked)' : ''}`)

test('users who were changed while the server was away are sent later, and none comes back', async () => {
  const { office, link } = await firm()
  await at(office, async () => {
    await storeUser(open(), { ...newUser('Viewer'), id: 'u3', name: 'Omar' }, {}, PASSWORD)
    await sending
    // From here calls fail as if there were no network, until `next` is cleared. The three changes
    // that follow pile up in the list of users the server must still hear of.
    network.next = () => 'call'
    await storeUser(open(), sara(), { off: true })
    // False means that u2 still stands in that list after the attempt.
    expect(await sending).toBe(false)
    deleteUser(open(), 'u3')
    await storeUser(open(), { ...newUser('Cashier'), id: 'u4', name: 'Zain' }, {}, PASSWORD)
    await sending
    network.next = undefined
    // One call sends what was noted and then reads the server's list: Sara's block, Omar's
    // deletion (he is noted but no longer found here) and Zain with the password that was held for
    // him in memory.
    await cloudUsers()
    expect(names()).toEqual(['Amina', 'Sara (blocked)', 'Zain'])
  })
  await expect(cloudSignin(link, 'Sara', PASSWORD)).rejects.toThrow('user blocked')
  await expect(cloudSignin(link, 'Omar', PASSWORD)).rejects.toThrow('Wrong user name or password')
  expect(await cloudSignin(link, 'Zain', PASSWORD)).toMatchObject({ uid: 'u4' })
})

test('whoever is blocked while the computer works alone stays blocked when it meets the server again', async () => {
  const { office, link } = await firm()
  await at(office, async () => {
    // With the link off, a changed user is still noted but nothing is sent. Were the block not
    // noted, the server's list would bring Sara back unblocked.
    setCloud({ ...link, on: false })
    await storeUser(open(), sara(), { off: true })
    await signupSend(open(), CLOUD(), { name: 'Nadia', password: PASSWORD })
    setCloud(link)
    await cloudUsers()
    expect(names()).toEqual(['Amina', 'Sara (blocked)', 'Nadia (blocked)'])
  })
  await expect(cloudSignin(link, 'Sara', PASSWORD)).rejects.toThrow('user blocked')
})

test('nobody is lost because somebody else has his name', async () => {
  const { office, link } = await firm()
  await at(office, async () => {
    const [admin] = ST.meta.users
    putUser({ ...(admin as User), pw: await pwHash(PASSWORD) })
    // Differs from the firm's Sara only in its capital, which is enough to count as the same name.
    // Switching on has to stop there.
    putUser({ ...newUser('Store'), name: 'sara' })
    const given = { ...link, secret: 'a long secret of the firm', password: PASSWORD }
    await expect(switchOn(open(), given)).rejects.toThrow('Two users are called sara')
  })
})

test('what the server refuses of a user is told, and comes back as it was', async () => {
  const { office } = await firm()
  await at(office, async () => {
    // The new name is stored here first and refused by the server afterwards. The refusal takes
    // Sara off the waiting list, so the server's list read next puts her old name back.
    await storeUser(open(), sara(), { name: 'Amina' })
    await sending
    expect([names(), told.at(-1)]).toEqual([
      ['Amina', 'Sara'],
      'Company server: This user name is already taken – choose another',
    ])
  })
})

test('whoever asked for an account gets in once an Admin has approved it', async () => {
  const { office, link } = await firm()
  await signupSend(open(), link, { name: 'Nadia', password: PASSWORD, note: 'Driver' })
  await expect(cloudSignin(link, 'Nadia', PASSWORD)).rejects.toThrow('waits for an Admin')
  await at(office, async () => {
    await cloudUsers()
    const asked = ST.meta.users.find(({ pending }) => pending)
    expect(asked).toMatchObject({ name: 'Nadia', note: 'Driver', off: true })
    // No password is passed on approval. The sign-in at the end therefore proves that the one
    // Nadia chose in her request still holds.
    if (asked) await storeUser(open(), asked, { off: false, role: 'Sales', cos: [ST.meta.current] })
    await sending
    expect(ST.meta.users.at(-1)).toMatchObject({ name: 'Nadia', role: 'Sales', off: false, pending: false })
  })
  expect(await cloudSignin(link, 'Nadia', PASSWORD)).toMatchObject({ token: expect.any(String) })
})

test('while nobody has a server, requests wait on the computer', async () => {
  openStore(storeWith(newCompany({})))
  setCloud()
  // Turns a refusal into its message, so undefined stands for a request that was accepted.
  const ask = (name: string, password = PASSWORD) =>
    signupSend(open(), undefined, { name, password }).catch(({ message }) => message)
  expect(await ask('N')).toBe('Type your name (2 to 60 characters)')
  expect(await ask('Nadia', 'short')).toBe('Use at least 8 characters')
  // The two run in order: the first stores Nadia, and the second is refused because case makes no
  // difference to a name.
  expect([await ask('Nadia'), await ask('nadia')]).toEqual([
    undefined,
    'This user name is already taken – choose another',
  ])
  expect(ST.meta.users).toMatchObject([{ name: 'Nadia', off: true, pending: true, role: 'Viewer' }])
})

test('a wrong code may be typed again, five times', async () => {
  const { link } = await firm()
  await server.db.exec(`update ql.users set mfa = 'key' where company = '${link.cid}' and name = 'Sara'`)
  // Without a function to ask for the code, the sign-in fails as a matter of authentication; with
  // one that answers undefined, it counts as cancelled.
  await expect(cloudSignin(link, 'Sara', PASSWORD)).rejects.toMatchObject({ auth: true })
  await expect(cloudSignin(link, 'Sara', PASSWORD, async () => undefined)).rejects.toThrow('sign-in cancelled')
  let asked = 0
  // Answers "0", "1" and so on up to "4", counting how often it was asked.
  const guess = async () => String(asked++)
  await expect(cloudSignin(link, 'Sara', PASSWORD, guess)).rejects.toThrow('Wrong two-factor code')
  expect(asked).toBe(5)
})

test('whoever joins gets the company whole, or keeps what he had', async () => {
  const { link } = await firm()
  openStore(storeWith(newCompany({ customers: [{ id: 'own', name: 'Own' }] })))
  // Kept to compare by identity: as long as `ST.cos` is this same object, nothing was replaced.
  const before = ST.cos
  const join = () =>
    download(
      link,
      'Sara',
      PASSWORD,
      async () => undefined,
      () => {},
    )
  let calls = 0
  // Lets the first two calls through and breaks from the third on, so the download fails halfway.
  network.next = () => (++calls > 2 ? 'answer' : undefined)
  await expect(join()).rejects.toMatchObject({ net: true })
  expect([ST.cos === before, ST.sync]).toEqual([true, undefined])
  network.next = undefined
  // Even a download that succeeds only hands back a store. Opening it is up to the caller, so
  // `ST.cos` is still the old one here.
  const { store, uid } = await join()
  const [company, ...others] = Object.values(store.cos)
  expect([company?.customers.map(({ id }) => id), others.length, uid, ST.cos === before]).toEqual([
    ['c1'],
    0,
    'u2',
    true,
  ])
})

test('a user’s new password that never reached the server is asked for again', async () => {
  const { office } = await firm()
  await at(office, async () => {
    // Notes that Sara got a password, while none is held in memory to send. She is saved without
    // it, the message is told, and she leaves the waiting list.
    noteUsers(['u2'], true)
    await cloudUsers()
    expect(told.at(-1)).toBe('The company server doesn’t know the new password of Sara. Set it again.')
    expect(ST.sync?.users).toEqual({})
  })
})
