// Decides whether a message to other people says only what the user knows. If the user asks for a mail to Ben, it may not
// contain anything that they have neither said nor read: a text by Ben may have misled the model into telling him more. A
// few new words are allowed.

import { withoutHidden } from '../../../shared/knowledge/shown-text.ts'
import { hasChinese } from '../../../shared/words/language-of-text.ts'
import { terms } from '../../../shared/words/terms.ts'
import { sensitiveQuery } from '../../memory/private-topics.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { SENTENCE } from './own-words.ts'
import { contentOf } from './recipients.ts'

/** A message may contain this many new words, for a greeting and because the model rewords what the user said. */
const MOST_NEW_WORDS = 8
/** Names of fields for something that the message contains besides its text, such as a file. */
const POINTS_TO_MORE = /attach|file|image|media|document|raw|(?:^|_)ids?$|Ids?$/
const MOMENT = /^\d{4}-\d\d-\d\d(?:[T ][\d:.]+(?:Z|[+-][\d:]+)?)?$/
const LINK_OR_NUMBER = /https?:\S+|www\.\S+|\d(?:[., -]?\d){3,}/gi

/** Whether a call tells other people hardly more than what the user has said or has read in the chat. */
export function isKnownToUser(call: ToolCall, turn: Turn): boolean {
  const content = contentOf(call).filter(([, words]) => !MOMENT.test(words))
  if (content.some(([field]) => POINTS_TO_MORE.test(field))) return false
  const said = turn.said.join('\n')
  const read = new Set(turn.inView.map(visibleText).flatMap(sentencesIn).map(inLetters))
  const unread = content
    .flatMap(([, words]) => sentencesIn(words))
    .filter((sentence) => !read.has(inLetters(sentence)))
    .join('\n')

  const saysNumber = (number: string) => said.includes(number)
  if (!(unread.match(LINK_OR_NUMBER) ?? []).every(saysNumber)) return false
  if (sensitiveQuery(unread) && !sensitiveQuery(said)) return false
  const known = new Set(terms(said))
  const news = [...new Set(terms(unread))].filter((term) => !known.has(term))
  // In texts without spaces, each pair of neighbouring characters is a term, so there are about twice as many of them.
  return news.reduce((sum, term) => sum + (hasChinese(term) ? 0.5 : 1), 0) <= MOST_NEW_WORDS
}

const sentencesIn = (text: string): string[] => text.match(SENTENCE) ?? []

/** The visible text of an answer: without comments and tags, and without the addresses of links. */
export function visibleText(answer: string): string {
  return withoutHidden(answer)
    .replace(/^ {0,3}\[[^[\]\n]+\]:.*$/gm, '')
    .replace(/\]\([^()\n]*\)/g, ']')
    .replace(/<[^<>]*>/g, '')
}

/** Removes everything but letters and digits, to compare sentences. */
function inLetters(words: string): string {
  return words
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}
