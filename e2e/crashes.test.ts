/*
 * Kills the program, or its browser, in the middle of endless saves and then reads the data file
 * as it was left. The page reports each save once it is confirmed, and the file must hold that
 * save or a later one, whole. Five homes run side by side, each with its own rounds.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newHome, start } from './desktop'

/** A store that tells which save it comes from. */
const storeOf = (save: number, filling = '') =>
  JSON.stringify({
    v: 3,
    meta: { v: 3, companies: [{ id: 'a', name: 'Amal' }], current: 'a' },
    cos: { a: {} },
    save,
    filling,
  })

const AT_ONCE = 5
const CRASHES = process.env.CI ? 50 : 10

/** Saves one store after another until the program or its window dies. */
async function crash(user: ReturnType<typeof newHome>, round: number) {
  const { page, host, ended } = await start(user.home)
  await page.locator('#wsSel').waitFor()
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const { processInfo } = (await browser?.send('SystemInfo.getProcessInfo')) ?? { processInfo: [] }
  // The process of the browser itself, and not of one of its pages.
  const window = processInfo.find(({ type }) => type === 'browser')?.id as number
  let confirmed = -1
  page.on('console', message => {
    const [said, save] = message.text().split(' ')
    if (said === 'saved') confirmed = Number(save)
  })
  const saving = page.evaluate(
    async store => {
      await desktop?.load()
      for (let save = 0; ; save++) {
        await desktop?.save([save + 1], [[save + 1, store.replace('"save":0', `"save":${save}`)]])
        console.log(`saved ${save}`)
      }
    },
    storeOf(0, 'x'.repeat(200_000)),
  )
  // The kill breaks this endless call off, and without a handler the rejection would count as an
  // error of the test run.
  saving.catch(() => {})
  await expect.poll(() => confirmed, { timeout: 20_000 }).toBeGreaterThan(0)
  // A wait of up to 100 ms lets the kill hit a save at different moments.
  await new Promise(goOn => setTimeout(goOn, Math.random() * 100))
  const known = confirmed
  process.kill(round % 2 ? Number(host.pid) : window, 'SIGKILL')
  await ended
  const { save, filling } = JSON.parse(readFileSync(user.dataFile, 'utf8'))
  // A save can reach the disk before its message reaches the test, so the file may be ahead but
  // never behind.
  expect(save).toBeGreaterThanOrEqual(known)
  expect(filling).toHaveLength(200_000)
}

test('whenever the program or its window dies, the data file is whole and holds the last confirmed save', async () => {
  const users = Array.from({ length: AT_ONCE }, newHome)
  await Promise.all(
    users.map(async user => {
      user.write(user.dataFile, storeOf(0))
      for (let round = 0; round < CRASHES / AT_ONCE; round++) await crash(user, round)
    }),
  )
}, 240_000)
