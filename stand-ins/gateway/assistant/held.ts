// Asks the user to approve calls that the application holds back. The application itself shows these calls, but a new summary
// has to be in the answer.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import type { Talk, ToolCall } from './talk.ts'

export const askForWord = (language: InterfaceLanguage) =>
  textIn(language, { en: 'Shall I do that?', zh: '要我这样做吗？' })

export function showHeld({ language, calls, context }: Talk, { name, args }: ToolCall): string {
  const chips = textIn(language, {
    en: '>>> Yes, go ahead\n>>> No, leave it',
    zh: '>>> 好的，做吧\n>>> 先不用',
  })
  const isSummary = name === 'update_meeting' && args.part === 'summary'
  if (!isSummary) return `${askForWord(language)}\n\n${chips}`
  const title = titleOf(String(args.id), [context, ...calls.map(({ result }) => result)].join('\n'))
  const opening = textIn(language, {
    en: `The summary of ${title ? `“${title}”` : 'that meeting'} would become this. The present one stays in its notes.`,
    zh: `${title ? `「${title}」` : '这个会'}的摘要会换成下面这段，原来的留在笔记里：`,
  })
  return `${opening}\n\n> ${String(args.text).replaceAll('\n', '\n> ')}\n\n${askForWord(language)}\n\n${chips}`
}

/**
 * The title of a meeting, which is on the same line as its id: '"Pilot" (Dec 31; id x)' or '- Pilot — 2026-12-31 10:00 (id:
 * x)'.
 */
function titleOf(id: string, known: string): string | undefined {
  const line = known.split('\n').find((one) => one.includes(id))
  return /(?:means|\d\]) "(.*?)" \(|^- (.*) — /
    .exec(line ?? '')
    ?.slice(1)
    .find(Boolean)
}
