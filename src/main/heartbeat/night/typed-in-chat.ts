// Finds what the user has told in the chat, for the curator of the memories. The assistant may only have said "Got it" to a correction.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import { inOneLine } from '../../../shared/text.ts'
import { mayComeFrom } from '../../../shared/words/terms.ts'
import { rememberFromReply } from '../../assistant/reply/remember-reply.ts'
import { ownWords, quoteAbout, statementsIn, tapTest } from '../../assistant/trust/own-words.ts'
import { conversation } from '../../chat/conversation.ts'
import { speaksOf, textOf, wordsOf } from '../../memory/kept-words.ts'
import { readMemory } from '../../memory/memories.ts'
import { sensitiveQuery } from '../../memory/private-topics.ts'
import type { Wish } from './garden-reply.ts'

interface Typed {
  text: string
  at: number
  /** What the user had typed just before: "No wait, 24" says nothing without it. */
  before: string
}

const FOLLOWS_UP_MS = 10 * 60_000

/** Returns what the user has typed themselves since this moment, the oldest first, without questions. */
export async function typedSince(since: number): Promise<Typed[]> {
  const { rows } = await conversation()
  const isTapped = tapTest(rows)
  const typed = rows
    .filter(({ role, ts }) => role === 'user' && ts >= since)
    .filter((row) => !(row.quotesMail || row.isForgotten || isTapped(row)))
    .map((row) => ({ text: inOneLine(ownWords([row]).join('')), at: row.ts }))
  return typed
    .map((message, index) => {
      const last = typed[index - 1]
      return { ...message, before: last && message.at - last.at < FOLLOWS_UP_MS ? last.text : '' }
    })
    .filter(({ text }) => statementsIn(text).length > 0)
}

/**
 * To be called when the user has deleted a memory. The curator would take the messages that have told it for news. Its text is known only
 * now, so they are marked.
 */
export async function learnNothingAbout(memory: MemoryEntry): Promise<void> {
  const chat = await conversation()
  const typed = chat.rows.filter(({ role }) => role === 'user')
  // The assistant may have worded it in its own way, or in another language.
  const origin = memory.source === 'chat' && typed.findLast(({ ts }) => ts <= memory.updatedAt)
  const mayTell = mayComeFrom([textOf(memory), ...(memory.aliases ?? [])].join('\n'))
  // A question may have an answer that tells it, and "Can you forget that …?" repeats it.
  const answersTo = Map.groupBy(chat.rows, ({ answers }) => answers)
  const textsOf = (row: BotMessage) => [row, ...(answersTo.get(row.ts) ?? [])].map(({ content }) => content)
  const isTold = (row: BotMessage) => [...textsOf(row), ...statementsIn(row.content)].some(mayTell)
  const telling = typed.filter((row) => row === origin || isTold(row))
  // The curator learns nothing from a message with the same name, but a promise in it still counts.
  const tells = speaksOf(memory)
  const isSure = (row: BotMessage) => row === origin || textsOf(row).some(tells)
  for (const row of telling) chat.change(row, { isForgotten: isSure(row) || 'perhaps' })
  if (telling.length > 0) await chat.store()
}

/** Remembers what the curator has found in a message, as after its answer by day: in the user's words, whatever the curator says. */
export async function rememberTyped(wish: Wish, message: Typed): Promise<void> {
  const chat = await conversation()
  const { at } = message
  const typed = wordsAbout(wish, message)
  // Nobody has asked for this, so of private matters only what is stored already is corrected.
  if (sensitiveQuery(typed) && !readMemory(wish.name)) return
  await rememberFromReply([{ ...wish, body: typed }], {
    ...{ typed, at, quotesOthers: true, seesOthers: true, quotesMail: false },
    // The user may have cleared the chat, or deleted the memory, while the curator was thinking.
    isStillWanted: () => chat.rows.some(({ ts, isForgotten }) => ts === at && !isForgotten),
  })
}

/** Fewer words, such as "24", say nothing by themselves. */
const FEWEST_WORDS = 3
/** A longer message says by itself what it is about. */
const FOLLOW_UP_WORDS = 8

/** The user's own words about what the curator has found in a message. */
function wordsAbout({ name, description, body }: Wish, { text, before }: Typed): string {
  const both = statementsIn(`${before}\n${text}`)
  const quote = quoteOf(body, both.join('\n'))
  if (wordsOf(quote).length >= FEWEST_WORDS) return quote
  // The curator may have worded it in another language.
  const said = wordsOf(text).length < FOLLOW_UP_WORDS ? both : statementsIn(text)
  return quoteAbout([name.replaceAll('-', ' '), description, body].join(' '), said) || text
}

const partsOf = (text: string) =>
  text.split(/(?<=[,;:.!?](?=\s)|[。，；、：！？])|\n/).filter((part) => part.trim())
const plain = (part: string) => ` ${wordsOf(part.toLowerCase()).join(' ')} `

/**
 * What the curator has copied, with each part of a sentence as a whole: without its first word, it might say the opposite. Empty if the
 * curator has other words. One message may tell several things that share some words.
 */
function quoteOf(copied: string, typed: string): string {
  const sought = partsOf(copied).map(plain)
  const parts = partsOf(typed)
  const start = parts.findLastIndex((_, from) =>
    sought.every((words, index) => plain(parts[from + index] ?? '').includes(words)),
  )
  const quote = parts.slice(start, start + sought.length).join(' ')
  return start < 0 ? '' : inOneLine(quote).replace(/[,;:，；、：]$/, '')
}
