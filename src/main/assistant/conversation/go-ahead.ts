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

/**
 * Returns the row that a go-ahead after these rows refers to. That is the newest row, but what Ombrel has said by itself
 * is skipped if it asks nothing, and so are earlier go-aheads, which may have got no answer.
 */
export function rowToApprove(rows: readonly BotMessage[]): BotMessage | undefined {
  // The open questions in the summary of a meeting aren't for the user.
  const asks = ({ content, suggestions, meetingId }: BotMessage) =>
    Boolean(suggestions?.length) || (!meetingId && /[?？]/.test(content))
  return rows.findLast((row, at) => {
    if (row.role === 'user') return !isGoAhead(row.content)
    return row.role === 'assistant' && (asks(row) || !isUnasked(row, rows[at - 1]))
  })
}
