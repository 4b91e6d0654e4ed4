// Answers questions during a meeting that are about earlier ones, from the summaries that were sent with the question.

import { textIn } from '../../../src/shared/interface-language.ts'
import { answerFromSections } from '../assistant/meetings.ts'
import { isChinese } from './speech.ts'

const BLOCK = /\n\nEARLIER MEETINGS .*\n([\s\S]*?)(?=\n\n(?:ATTACHED DOCUMENTS|KNOWLEDGE BASE)|$)/
const ENTRY = /^\[(M\d): meeting "(.*)" — (.*)\]\n/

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
    const answer = head && answerFromSections(question, `# ${title}\n## \n${entry.slice(head.length)}`)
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
