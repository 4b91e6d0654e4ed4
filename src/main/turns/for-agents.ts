// What coding agents get to read of the conversation. They have tools and may run commands, while anybody can send the user a
// mail. So nothing that may repeat one reaches them. Whatever tells an agent something takes its words from rows of this type, and
// the compiler refuses all others.

import type { BotMessage } from '../../shared/contract/chat.ts'

/** A row that repeats no mail. */
export type RowForAgents = BotMessage & { quotesMail?: false }

const LEFT_OUT = "(left out, since it may repeat the user's mail)"

/** The conversation with a remark in place of each row that agents must not read. */
export function forAgents(rows: readonly BotMessage[]): RowForAgents[] {
  return rows.map((row) =>
    repeatsNoMail(row) ? row : { role: row.role, ts: row.ts, content: LEFT_OUT, quotesOthers: false },
  )
}

/** Answers from before there were marks may repeat anything. */
function repeatsNoMail(row: BotMessage): row is RowForAgents {
  const { role, backend, quotesOthers, quotesMail } = row
  const isUnmarked = role === 'assistant' && backend === 'deepseek' && quotesOthers === undefined
  return !quotesMail && !isUnmarked
}

export function isLeftOut({ content }: RowForAgents): boolean {
  return content === LEFT_OUT
}
