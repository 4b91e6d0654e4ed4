import { shortDate } from '../../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { mentions } from '../../../src/shared/words/terms.ts'
import { call, type Move, resultOf } from './move.ts'
import { findIn } from './passages.ts'
import type { Talk } from './talk.ts'

// Finds what the user asks in the memories, the pages and the files in view.

const MEMORY = /^- \S+ \[[^\]]*\](?::| —) (.*)$/gm

/** Looks in the memories and the pages at once. */
export function lookUp(talk: Talk): Move {
  const { question, files, language } = talk
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) {
    return [
      ...call('search_memory', { query: subjectOf(question) }),
      ...call('search_wiki', { query: question }),
    ]
  }
  // The application shows those that may matter by itself.
  const memories = [...`${found}\n${talk.context}`.matchAll(MEMORY)].map(([, text]) => text!)
  const pages = pagesIn(resultOf(talk, 'search_wiki') ?? '')
  const texts = pages.filter(({ path }) => !/\/(?:journal|people)\//.test(path)).map(({ text }) => text)
  const others = [...texts, ...files.map(({ text }) => text ?? '')]
  return (
    toldBy(answerFrom(memories, others, question), language) ??
    whereMet(pages, subjectOf(question), language) ??
    textIn(language, {
      en: 'I found nothing about that in your meetings, pages and memories.',
      zh: '你的会议、页面和记忆里都没有找到。',
    })
  )
}

function answerFrom(memories: string[], others: string[], question: string): string | undefined {
  // What users ask about themselves, nobody has answered better than they did.
  const isPersonal = /\b(?:I|my|me)\b|我(?!们)/.test(question)
  return (
    (isPersonal ? findIn(memories, question) : undefined) ??
    findIn([...memories, ...others], question) ??
    memories.find((memory) => mentions(memory)(question))
  )
}

/** What the user said is quoted: "I work at Northpine" is not about me. */
function toldBy(memory: string | undefined, language: InterfaceLanguage): string | undefined {
  if (!memory || !/^(?:I|My)\b|^我/.test(memory)) return memory
  return textIn(language, { en: `You told me: “${memory}”`, zh: `你告诉过我：「${memory}」` })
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
function whereMet(pages: Page[], name: string, language: InterfaceLanguage): string | undefined {
  const person = pages.find(({ title, path }) => path.includes('/people/') && title.includes(name))
  const [, day] = /- (\d{4}-\d\d-\d\d) — /.exec(person?.text ?? '') ?? []
  if (!person || !day) return undefined
  return textIn(language, {
    en: `You were in a meeting with ${person.title} on ${shortDate(`${day}T00:00`)}. I know no more yet.`,
    zh: `你和 ${person.title} 在 ${day} 开过会，别的我还不了解。`,
  })
}

/** "Who is Lena Hoffmann?" is about Lena Hoffmann. */
function subjectOf(question: string): string {
  return (
    /\bwho(?:'s| is| was) (.+?)\??$|^(.+?)是谁|^谁是(.+?)[？?]?$/i.exec(question)?.slice(1).find(Boolean) ??
    question
  )
}
