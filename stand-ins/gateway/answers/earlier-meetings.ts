// Answers questions during a meeting that are about earlier ones, from the summaries that were sent with the question.

import { textIn } from '../../../src/shared/interface-language.ts'
import { answerFromSections, sectionsOf } from '../assistant/meetings.ts'
import { isChinese } from './speech.ts'

const BLOCK = /\n\nEARLIER MEETINGS .*\n([\s\S]*?)(?=\n\n(?:ATTACHED DOCUMENTS|KNOWLEDGE BASE)|$)/
const ENTRY = /^\[(M\d): meeting "(.*)" — (.*)\]\n/

/** "What did we say in yesterday's standup?" asks for the whole meeting. */
const TOPIC = /\babout\b|\bdid .+ (?:mention|say that)\b|关于|提到/i

const startOf = (summary: string) => sectionsOf(summary).find(({ text }) => text)?.text

/** Returns null when no earlier meeting was looked for. */
export function answerFromEarlier(
  question: string,
  context: string,
): { text: string; sources: string[] } | null {
  const [, block] = BLOCK.exec(context) ?? []
  if (block === undefined) return null
  const language = isChinese(question) ? 'zh' : 'en'
  const entries = block.replace(/^Action items: /gm, '## Action items\n').split(/^(?:---\n)?(?=\[M\d: )/m)
  const answers = entries.flatMap((entry) => {
    const [head, source = '', title = '', day = ''] = ENTRY.exec(entry) ?? []
    const summary = `## \n${entry.slice(head?.length)}`
    const answer =
      head && (answerFromSections(question, summary) ?? (TOPIC.test(question) ? null : startOf(summary)))
    return answer ? [{ source, text: `${title} (${day}):\n${answer}` }] : []
  })
  if (answers.length > 0) {
    return {
      text: answers.map(({ text }) => text).join('\n\n'),
      sources: answers.map(({ source }) => source),
    }
  }
  const none = { en: 'I found nothing about that in earlier meetings.', zh: '在之前的会议里没有找到。' }
  return { text: textIn(language, none), sources: [] }
}
