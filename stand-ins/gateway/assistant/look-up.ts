import { shortDate } from '../../../src/shared/day-labels.ts'
import { mentions } from '../../../src/shared/terms.ts'
import { describeDocument } from '../answers/documents.ts'
import type { Passage } from '../answers/passages.ts'
import { findAnswer } from '../answers/search.ts'
import { call, type Move, resultOf } from './move.ts'
import { passagesIn } from './passages.ts'
import type { Attached, Talk } from './talk.ts'

// Finds what the user asks in the attached files, the memories and the pages.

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
    : answerIn(readable, question, chinese)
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

function answerIn(files: Attached[], question: string, chinese: boolean): string[] {
  const found = bestOf(
    question,
    files.flatMap(({ text }) => passagesIn(text!)),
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

/** Looks in the memories and the pages at once. */
export function lookUp(talk: Talk): Move {
  const { question, files, chinese } = talk
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) {
    return [
      ...call('search_memory', { query: subjectOf(question) }),
      ...call('search_wiki', { query: question }),
    ]
  }
  const memories = [...found.matchAll(/^- \S+ \[\w+, [\d-]+\]: (.*)$/gm)].map(([, text]) => text!)
  const pages = pagesIn(resultOf(talk, 'search_wiki') ?? '')
  const texts = pages.filter(({ path }) => !/\/(?:journal|people)\//.test(path)).map(({ text }) => text)
  const known = [...memories, ...texts, ...files.map(({ text }) => text ?? '')]
  return (
    bestOf(
      question,
      known.flatMap((text) => passagesIn(text)),
    ) ??
    toldBy(
      memories.find((memory) => mentions(memory)(question)),
      chinese,
    ) ??
    whereMet(pages, subjectOf(question), chinese) ??
    (chinese
      ? '你的会议、页面和记忆里都没有找到。'
      : 'I found nothing about that in your meetings, pages and memories.')
  )
}

/** What the user said is quoted: "I work at Northpine" is not about me. */
function toldBy(memory: string | undefined, chinese: boolean): string | undefined {
  if (!memory || !/^(?:I|My)\b|^我/.test(memory)) return memory
  return chinese ? `你告诉过我：「${memory}」` : `You told me: “${memory}”`
}

interface Page {
  title: string
  path: string
  text: string
}

const READ = /^# (.*) \((\S+)\) — dated [\d-]+\n([\s\S]*?)(?=\n\n---\n\n# |$(?![\s\S]))/gm
const LISTED = /^- (.*) \((\S+), [\d-]+\).* — "(.*)"$/gm

function pagesIn(found: string): Page[] {
  const [read = '', others = ''] = found.split(/\n\n(?:Other matches:|Each source)/)
  return [...read.matchAll(READ), ...others.matchAll(LISTED)].map(([, title, path, text]) => ({
    title: title!,
    path: path!,
    text: text!,
  }))
}

/** The page of a person lists the meetings with them. */
function whereMet(pages: Page[], name: string, chinese: boolean): string | undefined {
  const person = pages.find(({ title, path }) => path.includes('/people/') && title.includes(name))
  const [, day] = /- (\d{4}-\d\d-\d\d) — /.exec(person?.text ?? '') ?? []
  if (!person || !day) return undefined
  return chinese
    ? `你和 ${person.title} 在 ${day} 开过会，别的我还不了解。`
    : `You were in a meeting with ${person.title} on ${shortDate(`${day}T00:00`)}. I know no more yet.`
}

/** "Who is Lena Hoffmann?" is about Lena Hoffmann. */
function subjectOf(question: string): string {
  return /\bwho(?:'s| is| was) (.+?)\??$|^(.+?)是谁/i.exec(question)?.slice(1).find(Boolean) ?? question
}

/** Whoever names a number is not helped by a sentence about another. */
function bestOf(question: string, passages: Passage[]): string | undefined {
  const numbers = question.match(/\d{2,}/g) ?? []
  const fitting = passages.filter(({ text }) => numbers.every((number) => text.includes(number)))
  return findAnswer(question, fitting)?.text
}
