// Looks for the answer to a question in the memories, the knowledge pages, the attached files and the meetings.

import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { type InterfaceLanguage, type Texts, textIn } from '../../../src/shared/interface-language.ts'
import { shownMemory } from '../../../src/shared/shown-memory.ts'
import { mentions } from '../../../src/shared/words/terms.ts'
import { answerFrom, withMeeting } from './meetings.ts'
import { call, type Move, resultOf } from './move.ts'
import { findIn } from './passages.ts'
import type { Talk } from './talk.ts'

const MEMORY = /^- ([^\s[]+) \[[^\]]*\](?::| —) (.*)$/gm

/** Answers from the meeting that the user means. "Call" alone doesn't tell which it is, so everything else is searched too. */
export const aboutMeeting = withMeeting((meeting, talk) => answerFrom(meeting, talk) ?? lookUp(talk))

/** Searches the memories and the pages with two calls at once, then the meetings that were found, and answers. */
export function lookUp(talk: Talk): Move {
  const { question, files, language } = talk
  const subject = subjectOf(question)
  const found = resultOf(talk, 'search_memory')
  if (found === undefined) {
    const query = subject ?? question
    return [...call('search_memory', { query }), ...call('search_wiki', { query })]
  }
  // The application also adds memories to the question that may be useful.
  const memories = [...`${found}\n${talk.context}`.matchAll(MEMORY)].map(([, , text]) => text!)
  const pages = pagesIn(resultOf(talk, 'search_wiki') ?? '')
  const texts = pages
    .filter(({ path }) => !/\/(?:journal|people|meetings)\//.test(path))
    .map(({ text }) => text)
  const others = [...texts, ...files.map(({ text }) => text ?? '')]
  const known = toldBy(recall(memories, others, question, subject), language)
  const met = whereMet(pages, question, language)
  const first = known ?? (subject && met)
  if (first) return first

  const meetings = talk.calls.filter(({ args }) => args.about === question)
  const unread = meetings.length === 0 ? pages.flatMap(({ meeting }) => meeting ?? []) : []
  if (unread.length > 0) {
    return unread.slice(0, MOST_READ).flatMap((id) => call('read_meeting', { id, about: question }))
  }
  const said = meetings.map(({ result }) => answerFrom(result, talk)).find(Boolean)
  return said ?? met ?? admitLimits(talk, isQuestion(question) ? NOT_FOUND : undefined)
}

const MOST_READ = 3

const isQuestion = (words: string) =>
  /[?？]|^(?:wh\w+|how|is|are|do|does|did|can|find|list|search|show|tell me (?:about|wh))\b|什么|谁|哪|多少|怎么|几|吗/i.test(
    words,
  )

const NOT_FOUND = {
  en: 'I found no answer in your meetings, pages and memories. ',
  zh: '在你的会议、页面和记忆里，我没找到答案。',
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
  const lines = [...memories.values()].map((text) => `- ${shownMemory(text!, language)}`)
  const opening = textIn(language, { en: 'This is what I remember:', zh: '我记得这些：' })
  return `${opening}\n\n${lines.slice(0, MOST_LISTED).join('\n')}`
}

const MOST_LISTED = 12

function recall(
  memories: string[],
  others: string[],
  question: string,
  subject?: string,
): string | undefined {
  if (subject) {
    const isNamed = (memory: string) => memory.includes(subject)
    return findIn(memories, question, subject) ?? memories.find(isNamed) ?? findIn(others, question, subject)
  }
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
  if (!memory || !/^(?:I|My|Remember|Note)\b|^[我记]/i.test(memory)) return memory
  return textIn(language, { en: `You told me: “${memory}”`, zh: `你告诉过我：「${memory}」` })
}

interface Page {
  title: string
  path: string
  text: string
  /** The id of the meeting, if this is the page of one. */
  meeting?: string
}

const READ = /^# (.*) \((\S+)\) — dated ([\d-]+)\n([\s\S]*?)(?=\n\n---\n\n# |$(?![\s\S]))/gm
const LISTED = /^- (.*) \((\S+), ([\d-]+)\).* — (.*)$/gm

/** A snippet is in quotation marks, and may have a heading and the source of its page in the same line. */
const SNIPPET_MARKS = /^"(?:.*## Full text )?| --- Source: .*$|"$/g

function pagesIn(found: string): Page[] {
  const [read = '', others = ''] = found.split(/\n\n(?:Other matches:|Each source)/)
  return [...read.matchAll(READ), ...others.matchAll(LISTED)].map(([, title, path, day, text]) => {
    const [, name] = /\/raw\/meetings\/(.*)\.md$/.exec(path!) ?? []
    return {
      title: title!,
      path: path!,
      text: text!.replace(SNIPPET_MARKS, ''),
      ...(name && { meeting: `${day}/${name}` }),
    }
  })
}

/** The meetings with a person whom the question names, from the list on their page. */
function whereMet(pages: Page[], question: string, language: InterfaceLanguage): string | undefined {
  const person = pages.find(
    ({ title, path }) => path.includes('/people/') && question.includes(title.split(' ')[0]!),
  )
  const met = [...(person?.text ?? '').matchAll(/^- (\d{4}-\d\d-\d\d) — (.*)$/gm)]
  if (!person || met.length === 0) return undefined
  const colon = textIn(language, { en: ': ', zh: '：' })
  const lines = met.map(([, day, meeting]) => `- ${shortDateIn(language, `${day}T00:00`)}${colon}${meeting}`)
  const opening = textIn(language, {
    en: `I know of these meetings with ${person.title}:`,
    zh: `我知道你和${person.title}开过这些会：`,
  })
  return `${opening}\n\n${lines.join('\n')}`
}

/** The subject of questions such as "Who is Lena Hoffmann?" and "What do you know about Lena Hoffmann?". */
function subjectOf(question: string): string | undefined {
  return /\b(?:who(?:'s| is| was)|about) (?:the )?(.+?)\W*$|^(.+?)是谁|^谁是(.+?)[？?]?$|关于(.+?)(?:的|[，。？?]|$)/i
    .exec(question)
    ?.slice(1)
    .find(Boolean)
}
