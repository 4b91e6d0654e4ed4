import { describeDocument } from '../answers/documents.ts'
import type { Move } from './move.ts'
import { findIn } from './passages.ts'
import type { Attached, Talk } from './talk.ts'

// Answers out of the files that the user has attached.

const WHAT_IT_SAYS =
  /summar|\bwhat(?:'s| is| are| does| do)\b.*\b(?:this|these|file|files|document|documents|attachment|it)\b|总结|概括|讲了?什么|说了?什么|写了?什么|是什么$/i

export const isAboutFiles = ({ question, files, hasFiles }: Talk) =>
  files.length > 0 && (hasFiles || /\b(?:file|document|attachment|pdf)s?\b|文件|文档|附件/i.test(question))

export function aboutFiles({ question, files, chinese }: Talk): Move {
  const readable = files.filter(({ text }) => text?.trim())
  const unread = namesOf(
    files.filter((file) => !readable.includes(file)),
    chinese,
  )
  const answers = WHAT_IT_SAYS.test(question)
    ? readable.map(summaryOf)
    : answerFromFiles(readable, question, chinese)
  return [unread && (chinese ? `${unread} 读不出来。` : `I can't read ${unread}.`), ...answers]
    .filter(Boolean)
    .join('\n\n')
}

const namesOf = (files: Attached[], chinese: boolean) =>
  new Intl.ListFormat(chinese ? 'zh' : 'en').format(files.map(({ name }) => name))

function summaryOf({ name, text }: Attached): string {
  const { summary } = describeDocument(text!)
  return `**${name}**: ${summary || text!.trim().slice(0, 200)}`
}

function answerFromFiles(files: Attached[], question: string, chinese: boolean): string[] {
  const found = findIn(
    files.map(({ text }) => text!),
    question,
  )
  if (found || files.length === 0) return found ? [found] : []
  const names = namesOf(files, chinese)
  if (!files.some(({ isCut }) => isCut)) {
    return [chinese ? `${names} 里没有提到。` : `I found nothing about that in ${names}.`]
  }
  return chinese
    ? ['我只看得到文件的开头，那里没有提到。存进知识库以后，全文我都能查。', '>>> 存进我的知识库']
    : [
        'I see only the beginning here, and it says nothing about that. Once it is in Knowledge, I can search all of it.',
        '>>> Save it to my Knowledge',
      ]
}
