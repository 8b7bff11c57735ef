import { callTool, TOOLS } from './tools'

// The Model Context Protocol: each line is a JSON-RPC 2.0 message.

interface Request {
  method?: unknown
  params?: { protocolVersion?: unknown; name?: unknown; arguments?: Record<string, unknown> | null } | null
}

/** More than any client sends. What goes on behind it isn't kept. */
const LONGEST_LINE = 10_000_000

/** Answers text that comes in any pieces, line by line. */
export async function* answers(pieces: AsyncIterable<string>) {
  let line = ''
  for await (const piece of pieces) {
    // Not by readline: it also ends a line at U+2028, which JSON allows within texts.
    for (const [i, part] of piece.split('\n').entries()) {
      if (i) {
        const answer = answerLine(line.trim())
        if (answer) yield `${answer}\n`
        line = ''
      }
      if (line.length < LONGEST_LINE) line += part
    }
  }
}

function answerLine(line: string): string | undefined {
  if (!line) return
  let message: (Request & { id?: unknown }) | null
  try {
    message = JSON.parse(line)
  } catch {
    return failure(null, -32700, 'Parse error')
  }
  const id = message?.id
  // Without an id it is a notification.
  if (!message || (typeof id !== 'string' && typeof id !== 'number')) return
  try {
    const result = resultOf(message)
    return result ? JSON.stringify({ jsonrpc: '2.0', id, result }) : failure(id, -32601, 'Method not found')
  } catch (error) {
    return failure(id, -32603, (error as Error).message)
  }
}

const failure = (id: string | number | null, code: number, message: string) =>
  JSON.stringify({ jsonrpc: '2.0', id, error: { code, message } })

function resultOf({ method, params }: Request): object | undefined {
  switch (method) {
    case 'initialize':
      return {
        protocolVersion: params?.protocolVersion ?? '2025-06-18',
        capabilities: { tools: {} },
        serverInfo: { name: 'quarlo-erp', version: '1.0.0' },
        instructions:
          'Read-only answers from Quarlo ERP. Amounts are in the company currency. The data date says how fresh the summary is.',
      }
    case 'ping':
      return {}
    case 'tools/list':
      return { tools: TOOLS.map(({ name, description, inputSchema }) => ({ name, description, inputSchema })) }
    case 'tools/call':
      try {
        return toolResult(JSON.stringify(callTool(params?.name, params?.arguments ?? {}), null, 1), false)
      } catch (error) {
        // The assistant reads it and can tell the user what to do.
        return toolResult((error as Error).message, true)
      }
  }
}

const toolResult = (text: string, isError: boolean) => ({ content: [{ type: 'text', text }], isError })
