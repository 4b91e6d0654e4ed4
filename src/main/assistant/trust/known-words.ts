// Decides whether a message to other people says only what the user knows. If the user asks for a mail to Ben, it may not
// contain anything that they have neither said nor read: a text by Ben may have misled the model into telling him more. A
// few new words are allowed.

import { withoutHidden } from '../../../shared/knowledge/shown-text.ts'
import { hasChinese } from '../../../shared/words/language-of-text.ts'
import { terms } from '../../../shared/words/terms.ts'
import { textsWithin } from '../../connections/named-hosts.ts'
import { sensitiveQuery } from '../../memory/private-topics.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { sentencesIn } from './own-words.ts'
import { contentOf } from './recipients.ts'

/** A message may contain this many new words, for a greeting and because the model rewords what the user said. */
const MOST_NEW_WORDS = 8
/** Names of fields for something that the message contains besides its text. */
const FILES = /attach|file|image|media|document|raw/
const IDS = /(?:^|_)ids?$|Ids?$/
const MOMENT = /^\d{4}-\d\d-\d\d(?:[T ][\d:.]+(?:Z|[+-][\d:]+)?)?$/
const LINK_OR_NUMBER = /https?:\S+|www\.\S+|\d(?:[., -]?\d){3,}/gi

/** Whether a call tells other people hardly more than what the user has said or has read in the chat. */
export function isKnownToUser(call: ToolCall, turn: Turn): boolean {
  const content = contentOf(call).filter(([, words]) => !MOMENT.test(words))
  const said = turn.said.join('\n')
  const known = new Set(terms(said))
  // An id may stand for anything, unless it only repeats the user's words, as in "light.kitchen".
  const isTold = (id: string) =>
    said.includes(id) || (terms(id).length > 0 && terms(id).every((term) => known.has(term)))
  const pointsToMore = ([field, words]: [string, string]) =>
    FILES.test(field) || (IDS.test(field) && !isTold(words))
  if (content.some(pointsToMore)) return false
  const read = new Set(turn.inView.map(visibleText).flatMap(sentencesIn).map(inLetters))
  const unread = content
    .flatMap(([, words]) => sentencesIn(words))
    .filter((sentence) => !read.has(inLetters(sentence)))
    .join('\n')

  const saysNumber = (number: string) => said.includes(number)
  if (!(unread.match(LINK_OR_NUMBER) ?? []).every(saysNumber)) return false
  if (sensitiveQuery(unread) && !sensitiveQuery(said)) return false
  const news = [...new Set(terms(unread))].filter((term) => !known.has(term))
  return weightOf(news) <= MOST_NEW_WORDS
}

/** A search may need this many words that the user has not written. */
const MOST_SEARCH_WORDS = 12
/**
 * How much a word counts that the server has used. It may have recited a dictionary, so that the model can tell it
 * anything.
 */
const REPEATED_WORD = 0.5
/** Nobody can say in advance a piece of this length, so the server knows it if it has said it. */
const QUOTE_LENGTH = 20
/** Longer words may be whole texts in an encoded form. */
const LONGEST_WORD = 40
const TIME = /\d{4}-\d\d-\d\d(?:[T ][\d:.]+)?|(?<!\d)1[5-9]\d{8}(?:\d{3})?(?!\d)/g
/** Finds codes and phone numbers, but not the digits after a decimal point. */
const LONG_NUMBER = /(?<![\d.])\d(?:[ -]?\d){4,}/g

/**
 * Whether the arguments of a call contain hardly more than what the user has written and what the called server itself has said
 * (`heard`). Otherwise the server could have made the model tell it what it knows about the user. Several calls together may
 * contain more, which `times` says.
 */
export function saysLittleNews(
  args: unknown,
  heard: string,
  { said, userText, inView }: Turn,
  times = 1,
): boolean {
  const told = textsWithin(args)
    .filter(({ text }) => text.length < QUOTE_LENGTH || !heard.includes(text))
    .map(({ text }) => text.replace(TIME, ' '))
    .join('\n')
  const own = [...said, userText].join('\n')
  const numbers = [own, heard, ...inView].join('\n')
  if (!(told.match(LONG_NUMBER) ?? []).every((number) => numbers.includes(number))) return false
  const [known, heardWords] = [new Set(terms(own)), new Set(terms(heard))]
  const unsaid = [...new Set(terms(told))].filter((term) => !known.has(term))
  const news = unsaid.filter((term) => !heardWords.has(term))
  if (news.some((term) => term.length > LONGEST_WORD)) return false
  if (sensitiveQuery(news.join(' ')) && !sensitiveQuery(own)) return false
  const repeated = unsaid.filter((term) => heardWords.has(term) && !/\d/.test(term))
  return weightOf(news) + REPEATED_WORD * weightOf(repeated) <= times * MOST_SEARCH_WORDS
}

/** In texts without spaces, each pair of neighbouring characters is a term, so there are about twice as many of them. */
function weightOf(words: string[]): number {
  return words.reduce((sum, word) => sum + (hasChinese(word) ? 0.5 : 1), 0)
}

/** The visible text of an answer: without comments and tags, and without the addresses of links. */
export function visibleText(answer: string): string {
  return withoutHidden(answer)
    .replace(/^ {0,3}\[[^[\]\n]+\]:.*$/gm, '')
    .replace(/\]\((?:[^()\n]|\([^()\n]*\))*\)/g, ']')
    .replace(/<[^<>]*>/g, '')
}

/** Removes everything but letters and digits, to compare sentences. */
function inLetters(words: string): string {
  return words
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}
