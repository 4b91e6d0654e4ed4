// Recognises a go-ahead of the user, such as "yes" or "好的，发吧", and what it answers.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { isUnasked } from '../../../shared/tasks/task-line.ts'

const MOST_WORDS = 8

/** Texts in Chinese, Japanese and Korean have no spaces, so they are cut into these words. */
const APPROVING = new Set(
  [
    'yes yeah yep yup sure ok okay please go ahead do it for send proceed fine',
    'confirm confirmed approve approved',
    '好 好的 好啊 可以 行 嗯 是 是的 对 对的 同意 确认 確認 没问题 沒問題 继续 繼續',
    '发 发吧 發吧 发送 發送 发出去 做吧 去做吧 去吧 来吧 干吧 执行 执行吧 改 改吧 更新 更新吧 替换 覆盖',
    'はい お願いします どうぞ 送って 進めて 네 예 보내 진행',
  ].flatMap((words) => words.split(' ')),
)
const LONGEST = 6

const WITHOUT_SPACES = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]+$/u

/**
 * Whether a message is nothing but a short approval. Every word has to approve, so "don't send it", "好的，先别发" and "yes,
 * but change the subject first" don't count.
 */
export function isGoAhead(text: string): boolean {
  const words = text
    .toLowerCase()
    .split(/[\p{P}\p{S}\s]+/u)
    .filter(Boolean)
    .flatMap((word) => (WITHOUT_SPACES.test(word) ? cut(word) : word))
  return words.length > 0 && words.length <= MOST_WORDS && words.every((word) => APPROVING.has(word))
}

/**
 * Cuts a text without spaces into approving words, the longest possible ones first. A rest that doesn't approve stays
 * whole.
 */
function cut(text: string): string[] {
  const words: string[] = []
  for (let rest = text; rest; rest = rest.slice(words.at(-1)!.length)) {
    let length = Math.min(LONGEST, rest.length)
    while (length > 0 && !APPROVING.has(rest.slice(0, length))) length--
    words.push(length > 0 ? rest.slice(0, length) : rest)
  }
  return words
}

/** What Ombrel says unasked may come while the user is writing. They first have to see that there is something new. */
const NOTICING_MS = 8000

/**
 * Returns the row that a go-ahead refers to: the newest one above it, whatever that says. Only lines of the application and earlier
 * go-aheads, which may have got no answer, are skipped. Null if the user has hardly seen that row.
 */
export function rowToApprove(rows: readonly BotMessage[], saidAt: number): BotMessage | null {
  const at = rows.findLastIndex(
    ({ role, content }) => role === 'assistant' || (role === 'user' && !isGoAhead(content)),
  )
  const row = rows[at]
  return row && (saidAt - row.ts >= NOTICING_MS || !isUnasked(row, rows[at - 1])) ? row : null
}
