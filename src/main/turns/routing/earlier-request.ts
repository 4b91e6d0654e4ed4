// Messages such as "let Codex do it" and 用 Claude 吧 hand over what the user has asked for just before, and "Codex, is that right?"
// speaks of the answer to it. The agent has to be told what that was.

import { excerpt } from '../../../shared/text.ts'
import { quoteOthers } from '../../assistant/trust/others-words.ts'
import { isLeftOut, type RowForAgents } from '../for-agents.ts'
import { NAMES } from './agent-names.ts'
import { JUDGES_IT } from './ask-words.ts'

const SAYS_NO_TASK = new RegExp(
  `@?(?:${NAMES})(?![a-z0-9])|\\b(?:ask|let|have|get|use|try|do|run|take|handle|answer|go|please|pls|can|could|would|will|you|your|turn|it|this|that|one|over|on|ahead|again|instead|with|to|by|and|now|then|ok|okay|yes|no)\\b|[你它这个来让叫请用换找去做干办处理吧呢啊嘛的那就还是由交给试下一再好]`,
  'gi',
)
const RECENT_ROWS = 6
const MOST_CHARS = 4000

const hasTask = (text: string) => /[\p{L}\p{N}]/u.test(text.replace(SAYS_NO_TASK, ''))

/** What a message speaks of without saying it again: the answer that it wants to have judged, or the request that it hands over. */
function meantBy(
  task: string,
  rows: readonly RowForAgents[],
): { answer?: RowForAgents; request?: RowForAgents } {
  const recent = rows.slice(-RECENT_ROWS, -1)
  if (JUDGES_IT.test(task)) {
    const at = recent.findLastIndex((row) => row.role === 'assistant' && row.content !== '' && !row.run)
    if (at < 0) return {}
    return { answer: recent[at], request: recent.slice(0, at).findLast(({ role }) => role === 'user') }
  }
  if (hasTask(task)) return {}
  return { request: recent.findLast(({ role, content }) => role === 'user' && hasTask(content)) }
}

/** What an agent is told about a message. `rows` is the conversation, with this message at its end. */
export function withEarlierRequest(task: string, rows: readonly RowForAgents[]): string {
  const { answer, request } = meantBy(task, rows)
  const asked = request && excerpt(request.content, 0, MOST_CHARS)
  if (answer) {
    return [
      ...(asked ? [`The user has asked: ${asked}`] : []),
      `The answer was:\n${quoteOthers(excerpt(answer.content, 0, MOST_CHARS))}`,
      `The user now asks for your own view of that answer: ${task}`,
    ].join('\n\n')
  }
  return asked ? `${asked}\n\n[The user asked for this just before, and now says: ${task}]` : task
}

/** Whether a message speaks of something that agents don't get to read. */
export function speaksOfLeftOut(task: string, rows: readonly RowForAgents[]): boolean {
  return Object.values(meantBy(task, rows)).some((row) => row !== undefined && isLeftOut(row))
}
