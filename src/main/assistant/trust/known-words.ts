// Whoever has a mail written to Ben wants him to get it, but nothing in it that they have neither said nor seen: an invitation
// of Ben's may have asked the assistant for more. A message of a few words goes out at once all the same.

import { withoutHidden } from '../../../shared/knowledge/shown-text.ts'
import { hasCjk } from '../../../shared/words/language-of-text.ts'
import { terms } from '../../../shared/words/terms.ts'
import { sensitiveQuery } from '../../memory/private-topics.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { contentOf } from './addressees.ts'
import { SENTENCE } from './own-words.ts'

/** So many words of its own a message may have: a greeting, and how the model words what the user said. */
const MOST_NEW_WORDS = 8
/** These fields point to something that the message brings along. */
const POINTS_TO_MORE = /attach|file|image|media|document|raw|(?:^|_)ids?$|Ids?$/
const MOMENT = /^\d{4}-\d\d-\d\d(?:[T ][\d:.]+(?:Z|[+-][\d:]+)?)?$/
const LINK_OR_NUMBER = /https?:\S+|www\.\S+|\d(?:[., -]?\d){3,}/gi

/** Whether all that a call says to others is hardly more than what the user has said, or has read in the chat. */
export function isKnownToUser(call: ToolCall, turn: Turn): boolean {
  const content = contentOf(call).filter(([, words]) => !MOMENT.test(words))
  if (content.some(([field]) => POINTS_TO_MORE.test(field))) return false
  const said = turn.said.join('\n')
  const read = new Set(turn.inView.map(asShown).flatMap(sentencesIn).map(inLetters))
  const unread = content
    .flatMap(([, words]) => sentencesIn(words))
    .filter((sentence) => !read.has(inLetters(sentence)))
    .join('\n')

  const saysNumber = (number: string) => said.includes(number)
  if (!(unread.match(LINK_OR_NUMBER) ?? []).every(saysNumber)) return false
  if (sensitiveQuery(unread) && !sensitiveQuery(said)) return false
  const known = new Set(terms(said))
  const news = [...new Set(terms(unread))].filter((term) => !known.has(term))
  // Where words have no blanks between them, each two neighbouring characters count.
  return news.reduce((sum, term) => sum + (hasCjk(term) ? 0.5 : 1), 0) <= MOST_NEW_WORDS
}

const sentencesIn = (text: string): string[] => text.match(SENTENCE) ?? []

/** What the user has before them of an answer: no comments and tags, nor where a link leads. */
export function asShown(answer: string): string {
  return withoutHidden(answer)
    .replace(/^ {0,3}\[[^[\]\n]+\]:.*$/gm, '')
    .replace(/\]\([^()\n]*\)/g, ']')
    .replace(/<[^<>]*>/g, '')
}

/** Neither marks nor line breaks matter. */
function inLetters(words: string): string {
  return words
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}
