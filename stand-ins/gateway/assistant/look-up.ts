// Looks for the answer to a question in the memories, the knowledge pages and the attached files.

import { shortDate } from '../../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { mentions } from '../../../src/shared/words/terms.ts'
import { call, type Move, resultOf } from './move.ts'
import { findIn } from './passages.ts'
import type { Talk } from './talk.ts'

const MEMORY = /^- \S+ \[[^\]]*\](?::| —) (.*)$/gm

/** Searches the memories and the pages with two calls at once, and then answers. */
export function lookUp(talk: Talk): Move {
  const { question, files, language } = talk
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) {
    return [
      ...call('search_memory', { query: subjectOf(question) }),
      ...call('search_wiki', { query: question }),
    ]
  }
  // The application also adds memories to the question that may be useful.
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
  // For a question about the user, what they have told the assistant themselves comes first.
  const isPersonal = /\b(?:I|my|me)\b|我(?!们)/.test(question)
  return (
    (isPersonal ? findIn(memories, question) : undefined) ??
    findIn([...memories, ...others], question) ??
    memories.find((memory) => mentions(memory)(question))
  )
}

/** Quotes a memory in the user's own words: "I work at Northpine" would otherwise seem to be about the assistant. */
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

/** The last meeting with a person, from the list on their page. */
function whereMet(pages: Page[], name: string, language: InterfaceLanguage): string | undefined {
  const person = pages.find(({ title, path }) => path.includes('/people/') && title.includes(name))
  const [, day] = /- (\d{4}-\d\d-\d\d) — /.exec(person?.text ?? '') ?? []
  if (!person || !day) return undefined
  return textIn(language, {
    en: `You were in a meeting with ${person.title} on ${shortDate(`${day}T00:00`)}. I know no more yet.`,
    zh: `你和 ${person.title} 在 ${day} 开过会，别的我还不了解。`,
  })
}

/** What a question is about: "Lena Hoffmann" for "Who is Lena Hoffmann?". */
function subjectOf(question: string): string {
  return (
    /\bwho(?:'s| is| was) (.+?)\??$|^(.+?)是谁|^谁是(.+?)[？?]?$/i.exec(question)?.slice(1).find(Boolean) ??
    question
  )
}
