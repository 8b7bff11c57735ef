import { readFileSync } from 'node:fs'
import { PGlite } from '@electric-sql/pglite'
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto'

export interface Answer {
  status: number
  /** JSON, or nothing. */
  body: string
}

const SETUP = readFileSync('src/online/server/supabase-setup.sql', 'utf8')

/** What a hosted project has before anybody sets it up. */
const PROJECT = 'create role anon nologin; create role authenticated nologin;'

/** How a value of JSON reaches a parameter. */
const asText = (value: unknown, type: string) =>
  value === null || (typeof value === 'string' && type !== 'jsonb') ? value : JSON.stringify(value)

/**
 * A company server of its own: takes a second or two to start, so one is enough for a file of tests. Several companies
 * get on there side by side.
 */
export async function startServer() {
  const db = await PGlite.create({ extensions: { pgcrypto } })
  const setUp = () => db.exec(SETUP)
  await db.exec(PROJECT)
  await setUp()

  async function parameters(fn: string, given: readonly string[]) {
    const { rows } = await db.query<{ names: string[]; types: string[]; optional: number }>(
      `select proargnames as names, pronargdefaults as optional,
        (select array_agg(format_type(t, null) order by n) from unnest(proargtypes) with ordinality as a(t, n)) as types
      from pg_proc where pronamespace = 'public'::regnamespace and proname = $1`,
      [fn],
    )
    return rows.find(
      ({ names, types, optional }) =>
        given.every(name => names.includes(name)) &&
        names.slice(0, types.length - optional).every(name => given.includes(name)),
    )
  }

  /** What the address /rest/v1/rpc/… of the project answers to such a call. */
  async function rpc(fn: string, args: Readonly<Record<string, unknown>> = {}): Promise<Answer> {
    const given = Object.keys(args)
    const found = await parameters(fn, given)
    if (!found) {
      const message = `Could not find the function public.${fn}(${given.toSorted().join(', ')}) in the schema cache`
      return { status: 404, body: JSON.stringify({ code: 'PGRST202', details: null, hint: null, message }) }
    }
    const typed = given.map(name => ({ name, type: found.types[found.names.indexOf(name)] ?? 'text' }))
    const list = typed.map(({ name, type }, index) => `${name} => $${index + 1}::text::${type}`)
    try {
      return await db.transaction(async tx => {
        await tx.exec('set local role anon')
        const { rows } = await tx.query<{ answer: string | null }>(
          `select to_jsonb(public.${fn}(${list.join(', ')}))::text as answer`,
          typed.map(({ name, type }) => asText(args[name], type)),
        )
        const answer = rows[0]?.answer
        return answer && answer !== '""' ? { status: 200, body: answer } : { status: 204, body: '' }
      })
    } catch (error) {
      const { code, detail, hint, message } = error as Error & { code?: string; detail?: string; hint?: string }
      return {
        status: code === '42501' ? 401 : 400,
        body: JSON.stringify({ code, details: detail ?? null, hint: hint ?? null, message }),
      }
    }
  }

  /** What a function answers, or its refusal as an error. */
  async function call(fn: string, args?: Readonly<Record<string, unknown>>) {
    const { status, body } = await rpc(fn, args)
    const answer = body ? JSON.parse(body) : null
    if (status >= 300 || answer?.error) throw new Error(answer?.error ?? answer?.message)
    return answer
  }

  return { db, setUp, rpc, call, stop: () => db.close() }
}
