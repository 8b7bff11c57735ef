import { readFileSync } from 'node:fs'
import { build } from 'esbuild'
import { expect, test } from 'vitest'

/** The folders of src/ in their order: each has a line in the table of the house. */
const order = [...readFileSync('ARCHITECTURE.md', 'utf8').matchAll(/^ {2}(\w+)\/ /gm)].map(([, folder]) => folder)

function placeOf(file: string): number {
  const folder = file.split('/')[1]
  if (!order.includes(folder)) throw new Error(`${folder}/ is missing in the table of ARCHITECTURE.md`)
  return order.indexOf(folder)
}

/** Views may import each other in a circle, but the window works without all that it shows. */
const isFree = (file: string) => /\.view\.ts$/.test(file) && !/^src\/(core|shell)\//.test(file)

test('no folder needs one that comes after it in ARCHITECTURE.md', async () => {
  const { metafile } = await build({
    entryPoints: ['src/main.ts', 'src/host/main.ts', 'src/connector/main.ts'],
    bundle: true,
    packages: 'external',
    format: 'esm',
    loader: { '.css': 'text', '.sql': 'text' },
    metafile: true,
    write: false,
    outdir: 'dist',
    logLevel: 'error',
  })
  const wrong = Object.entries(metafile.inputs)
    .filter(([file]) => /^src\/.*\//.test(file) && !isFree(file))
    .flatMap(([file, { imports }]) =>
      imports
        .filter(({ path, external }) => !external && placeOf(path) > placeOf(file))
        .map(({ path }) => `${file} imports ${path}`),
    )
  expect(wrong).toEqual([])
})
