// Searches the messages that are too old for the model to see, for questions such as "what did we say about the offsite?"
// or "where were we?".

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { type DateWindow, withoutDays } from '../../../shared/dates/date-window.ts'
import { stampOf } from '../../../shared/dates/day-labels.ts'
import { noteMarkAfter } from '../../../shared/meetings/summary-anchors.ts'
import { clip, excerpt, inOneLine } from '../../../shared/text.ts'
import { createTextRanking } from '../../search/rank-texts.ts'
import { raiseDays } from './raise-days.ts'

/** A message of the user with its answer. */
export interface ChatExchange {
  at: number
  /** Empty when the assistant has written without being asked. */
  user: string
  reply: string
}

/** A message of the assistant that comes later than this after the previous one doesn't count as an answer. */
const REPLY_GAP_MS = 30 * 60 * 1000

export function pairExchanges(rows: readonly BotMessage[]): ChatExchange[] {
  const exchanges: ChatExchange[] = []
  let asked: ChatExchange | null = null
  let lastAt = 0
  for (const { role, content, ts, answers, run } of rows) {
    if (role === 'system') continue
    // The card of a run belongs to the message that has asked for the work.
    const isUnasked = answers === null && !run
    if (role === 'user') {
      asked = { at: ts, user: content, reply: '' }
      exchanges.push(asked)
    } else if (asked && !isUnasked && ts - lastAt < REPLY_GAP_MS) {
      asked.reply = asked.reply ? `${asked.reply}\n${content}` : content
    } else {
      if (!isUnasked) asked = null
      exchanges.push({ at: ts, user: '', reply: content })
    }
    lastAt = ts
  }
  return exchanges
}

/** Words that refer to an earlier conversation. */
const LOOKS_BACK =
  /上次|之前|刚才|前面|聊到|说到|讲到|继续|那件事|那个事|上回|早前|\b(?:where (?:were|did) we|left off|last time|earlier|before|previous(?:ly)?|we (?:talked|discussed))\b/gi

/** Words of a question that don't belong to its topic. */
const NO_TOPIC = [
  LOOKS_BACK,
  /[说聊讲谈问]了?些?(?:什么|啥)|什么|哪[儿里]?|吗|呢|了(?!解)/g,
  /\bwhat (?:did (?:we|i|you) (?:say|talk about|discuss)|was (?:said|discussed))\b/gi,
]

/** Removes dates and question words, so that only the topic is left. Nothing is left of "上次聊到哪了" ("where were we?"). */
function topicOf(question: string): string {
  return inOneLine(NO_TOPIC.reduce((rest, words) => rest.replace(words, ' '), withoutDays(question)))
}

export interface EarlierChat {
  exchanges: ChatExchange[]
  /** Whether they share words with the question, come from the days that it names, or are just the latest. */
  foundBy: 'words' | 'days' | 'latest'
}

const MOST_FOUND = 4
const MOST_LATEST = 3

/**
 * Finds the exchanges that a question is about. Those from the days that it names come first. If none shares a word with a question
 * that refers to an earlier conversation, returns the latest ones.
 */
export async function searchEarlierChat(
  question: string,
  exchanges: ChatExchange[],
  window: DateWindow | null = null,
): Promise<EarlierChat> {
  const latestFirst = exchanges.toReversed()
  const rank = createTextRanking<ChatExchange>(({ user, reply }) => `${user}\n${reply}`)
  const found = await rank(topicOf(question), latestFirst)
  if (found.length > 0 || window) {
    const raised = raiseDays(found, latestFirst, window).slice(0, MOST_FOUND)
    return { exchanges: raised, foundBy: found.length > 0 ? 'words' : 'days' }
  }
  const looksBack = question.search(LOOKS_BACK) >= 0
  return { exchanges: looksBack ? latestFirst.slice(0, MOST_LATEST) : [], foundBy: 'latest' }
}

const HEADS: Record<EarlierChat['foundBy'], string> = {
  words: 'Earlier in this chat (older than the messages you can see):',
  days: 'Earlier in this chat, from the day or period asked about (latest first):',
  latest: 'Earlier in this chat — the most recent messages before the ones you can see (latest first):',
}

const USER_CHARS = 220
const REPLY_CHARS = 280
const MOST_CHARS = 1800

/** Returns the exchanges as a text for the model. */
export function formatEarlierChat({ exchanges, foundBy }: EarlierChat): string {
  if (exchanges.length === 0) return ''
  return excerpt([HEADS[foundBy], ...exchanges.map(lineOf)].join('\n'), 0, MOST_CHARS)
}

function lineOf({ at, user, reply }: ChatExchange): string {
  const said = user && `User: ${quoted(user, USER_CHARS)}`
  const answered = reply.trim() ? `You: ${quoted(reply, REPLY_CHARS)}` : ''
  if (said && !answered) return `- ${stampOf(at)} — ${said} (no reply)`
  return `- ${stampOf(at)} — ${[said, answered].filter(Boolean).join(' → ')}`
}

function quoted(words: string, length: number): string {
  const line = inOneLine(words)
  return `"${clip(line, length)}${line.length > length ? noteMarkAfter(line, length) : ''}"`
}
