/** An amount that a bank moved, as its statement tells it. */
export interface StatementLine {
  date: string
  /** In the bank's words. */
  desc: string
  /** Below zero it went out. */
  amount: number
}

export interface Statement {
  lines: StatementLine[]
  /** What has an amount and can't be read, as the file says it. */
  unread: string[]
}

/** What a file says of an amount: no date or no number where that can't be read. `said` tells where and how it stands there. */
export interface StatementEntry extends StatementLine {
  said: readonly unknown[]
}

const isRead = ({ date, amount }: StatementEntry) => date !== '' && !Number.isNaN(amount)

export function statementOf(entries: readonly StatementEntry[]): Statement {
  const moved = entries.filter(({ amount }) => amount !== 0)
  return {
    lines: moved.filter(isRead).map(({ said: _, ...line }) => line),
    unread: moved.filter(entry => !isRead(entry)).map(({ said }) => said.filter(Boolean).join(' · ')),
  }
}
