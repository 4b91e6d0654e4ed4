// Answers questions about the files that the user has attached.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { describeDocument } from '../answers/documents.ts'
import type { Move } from './move.ts'
import { findIn } from './passages.ts'
import type { Attached, Talk } from './talk.ts'

const WHAT_IT_SAYS =
  /summar|\bwhat(?:'s| is| are| does| do)\b.*\b(?:this|these|file|files|document|documents|attachment|it)\b|总结|概括|讲了?什么|说了?什么|写了?什么|是什么$/i

export const isAboutFiles = ({ question, files, hasFiles }: Talk) =>
  files.length > 0 && (hasFiles || /\b(?:file|document|attachment|pdf)s?\b|文件|文档|附件/i.test(question))

export function aboutFiles({ question, files, language }: Talk): Move {
  const readable = files.filter(({ text }) => text?.trim())
  const unread = namesOf(
    files.filter((file) => !readable.includes(file)),
    language,
  )
  const answers = WHAT_IT_SAYS.test(question)
    ? readable.map(summaryOf)
    : answerFromFiles(readable, question, language)
  return [
    unread && textIn(language, { en: `I can't read ${unread}.`, zh: `${unread} 读不出来。` }),
    ...answers,
  ]
    .filter(Boolean)
    .join('\n\n')
}

const namesOf = (files: Attached[], language: InterfaceLanguage) =>
  new Intl.ListFormat(language).format(files.map(({ name }) => name))

function summaryOf({ name, text }: Attached): string {
  const { summary } = describeDocument(text!)
  return `**${name}**: ${summary || text!.trim().slice(0, 200)}`
}

function answerFromFiles(files: Attached[], question: string, language: InterfaceLanguage): string[] {
  const found = findIn(
    files.map(({ text }) => text!),
    question,
  )
  if (found || files.length === 0) return found ? [found] : []
  const names = namesOf(files, language)
  if (!files.some(({ isCut }) => isCut)) {
    return [textIn(language, { en: `I found nothing about that in ${names}.`, zh: `${names} 里没有提到。` })]
  }
  return textIn(language, {
    en: [
      'I see only the beginning here, and it says nothing about that. Once it is in Knowledge, I can search all of it.',
      '>>> Save it to my Knowledge',
    ],
    zh: ['我只看得到文件的开头，那里没有提到。存进知识库以后，全文我都能查。', '>>> 存进我的知识库'],
  })
}
