// The knowledge pages that a message may be about: the model has them at once, without a search of its own.

import type { BotMessage, ChatSource } from '../../../shared/contract/chat.ts'
import type { WikiSearchHit } from '../../../shared/contract/knowledge.ts'
import { SHARED_WIKI } from '../../../shared/page-place.ts'
import { sourceDay } from '../../../shared/source-day.ts'
import { clip, excerpt, inOneLine } from '../../../shared/text.ts'
import { isSmallTalk } from '../../memory/prompt/small-talk.ts'
import { parseTemporalWindow } from '../../search/time-phrase.ts'
import { searchWikiPages } from '../../search/wiki-search.ts'

export interface FoundPages {
  /** For the model; empty when nothing was found. */
  block: string
  sources: ChatSource[]
  /** One of them was written by somebody else. */
  hasShared: boolean
}

export const NO_PAGES: FoundPages = { block: '', sources: [], hasShared: false }

const HEAD =
  'AUTO-RETRIEVED from the user\'s own knowledge (meetings, docs, journal) for the current message — over-fetched. Use only the excerpts that bear on the question, ground your answer in those, and cite their source titles naturally ("in the last meeting…"). Ignore the rest silently. Newest wins.'

const SHOWN = 5
const TITLE_CHARS = 120

/** The newest of these rows is what is answered. */
export async function findPages(rows: readonly BotMessage[]): Promise<FoundPages> {
  const message = rows.at(-1)!.content.trim()
  if (isSmallTalk(message) || asksAboutChat(message)) return NO_PAGES
  const found = await searchWikiPages(questionOf(rows))
  // From a page of others on, all that writes waits for the user: one that may have nothing to do with it is not worth that.
  const hits = found.filter((hit) => !(isShared(hit) && hit.isOnlyNear)).slice(0, SHOWN)
  if (hits.length === 0) return NO_PAGES
  return {
    block: [HEAD, ...hits.map(lineOf)].join('\n'),
    sources: hits.map(({ title, wiki, relPath }) => ({ title, wiki, relPath })),
    hasShared: hits.some(isShared),
  }
}

const LOOKS_BACK =
  /上次|之前|刚[才刚]|前面|聊到|说到|继续|where were we|where did we|left off|we talked|we were talking|earlier in (?:this|our) chat/i
const NAMES_A_SOURCE = /会议|开会|会上|纪要|电话|面试|文档|文件|笔记|资料|meeting|call|note|doc|file/i

/** "Where were we?" is answered by the chat itself. */
function asksAboutChat(message: string): boolean {
  return LOOKS_BACK.test(message) && !NAMES_A_SOURCE.test(message)
}

const QUESTION_CHARS = 700
const EARLIER_CHARS = 200
const REPLY_CHARS = 300

/** "And what did she say?" can only be searched for together with what was said before. */
function questionOf(rows: readonly BotMessage[]): string {
  const earlier = rows.slice(0, -1)
  const last = (role: BotMessage['role'], length: number) =>
    withoutTimes(excerpt(earlier.findLast((row) => row.role === role)?.content ?? '', 0, length))
  const parts = [rows.at(-1)!.content.trim(), last('user', EARLIER_CHARS), last('assistant', REPLY_CHARS)]
  return excerpt(parts.filter(Boolean).join('\n'), 0, QUESTION_CHARS)
}

/** The search keeps to the time that a question names. One that was spoken of earlier must not narrow it. */
function withoutTimes(text: string): string {
  const time = parseTemporalWindow(text)
  return time ? withoutTimes(time.cleaned) : text
}

const isShared = ({ wiki }: WikiSearchHit) => wiki === SHARED_WIKI

function lineOf(hit: WikiSearchHit): string {
  const { section, relPath, title, mtime, snippet } = hit
  const mark = isShared(hit) ? ' [shared with you]' : ''
  const day = sourceDay(relPath, title, mtime)
  return `- [${clip(inOneLine(title), TITLE_CHARS)}] (${section}, ${day})${mark} ${inOneLine(snippet)}`
}
