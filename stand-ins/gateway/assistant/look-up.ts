// Looks for the answer to a question in the memories, the knowledge pages and the attached files.

import { shortDate } from '../../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../../src/shared/interface-language.ts'
import { mentions } from '../../../src/shared/words/terms.ts'
import { call, type Move, resultOf } from './move.ts'
import { findIn } from './passages.ts'
import type { Talk } from './talk.ts'

const MEMORY = /^- (\S+) \[[^\]]*\](?::| —) (.*)$/gm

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
  const memories = [...`${found}\n${talk.context}`.matchAll(MEMORY)].map(([, , text]) => text!)
  const pages = pagesIn(resultOf(talk, 'search_wiki') ?? '')
  const texts = pages.filter(({ path }) => !/\/(?:journal|people)\//.test(path)).map(({ text }) => text)
  const others = [...texts, ...files.map(({ text }) => text ?? '')]
  return (
    toldBy(answerFrom(memories, others, question), language) ??
    whereMet(pages, subjectOf(question), language) ??
    admitLimits(talk, isQuestion(question) ? NOT_FOUND : undefined)
  )
}

const isQuestion = (words: string) =>
  /[?？]|^(?:wh\w+|how|is|are|do|does|did|can|find|list|search|show|tell me (?:about|wh))\b|什么|谁|哪|多少|怎么|几|吗/i.test(
    words,
  )

const NOT_FOUND = {
  en: 'I found nothing about that in your meetings, pages and memories. ',
  zh: '你的会议、页面和记忆里都没有找到。',
}
const CANT_HELP = { en: "I can't help with that. ", zh: '这个我帮不上忙。' }
/** Without this, somebody who tries Ombrel for the first time takes the rules here for all that it can do. */
const ABILITIES = {
  en: 'I am only the small built-in program, which answers by rules: I set reminders, keep your to-dos, remember what you tell me, record, and find what was said in your meetings. ',
  zh: '我只是内置的小程序，按规则回答：能设提醒、记待办、记住你告诉我的事、录音、查会议里说过的话。',
}
const NEEDS_MODEL = {
  en: 'To use your own tool servers, or to talk about anything else, connect a language model: “Get help” in the menu of your account has the steps.',
  zh: '想用自己的工具服务器，或者聊别的事，就接上语言模型，步骤在账号菜单的「获取帮助」里。',
}

export const whatICanDo = ({ language }: Talk) => textIn(language, ABILITIES) + textIn(language, NEEDS_MODEL)

/** Answers what no rule can do. What the assistant can do is only said once. */
export function admitLimits({ before, language }: Talk, opening: Texts = CANT_HELP): string {
  const abilities = textIn(language, ABILITIES)
  const isKnown = before.some(({ text }) => text.includes(abilities.trim()))
  return textIn(language, opening) + (isKnown ? '' : abilities) + textIn(language, NEEDS_MODEL)
}

/** Lists what the user has told. */
export function whatIsKnown(talk: Talk): Move {
  const { question, context, language } = talk
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) return call('search_memory', { query: question })
  // The application's own list comes last, since its lines are short and written for people.
  const memories = new Map([...`${found}\n${context}`.matchAll(MEMORY)].map(([, name, text]) => [name, text]))
  if (memories.size === 0) {
    return textIn(language, {
      en: 'Nothing yet. Tell me something, for example: “Remember that I take my coffee black.”',
      zh: '还不了解。可以告诉我，比如：「记住我喝黑咖啡」。',
    })
  }
  const lines = [...memories.values()].map((text) => `- ${text}`)
  const opening = textIn(language, { en: 'This is what I remember:', zh: '我记得这些：' })
  return `${opening}\n\n${lines.slice(0, MOST_LISTED).join('\n')}`
}

const MOST_LISTED = 12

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
  if (!memory || !/^(?:I|My)\b|^我/i.test(memory)) return memory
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
