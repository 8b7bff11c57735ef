import { startVitest } from 'vitest/node'

// Many more steps and documents than the usual tests take: node scripts/longsync.mjs 10000 50000
const [STEPS = '10000', DOCS = '50000'] = process.argv.slice(2)
Object.assign(process.env, { STEPS, DOCS })
const vitest = await startVitest('test', ['src/online/sync/office', 'src/online/sync/large'], {
  project: 'rules',
  run: true,
  fileParallelism: false,
})
await vitest.close()
