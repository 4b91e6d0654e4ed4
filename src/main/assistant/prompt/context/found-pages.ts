// The knowledge pages that a message may be about: the model has them at once, without a search of its own.

import type { BotMessage } from '../../../../shared/contract/chat.ts'
import type { WikiSearchHit } from '../../../../shared/contract/knowledge.ts'
import { clip, excerpt, inOneLine } from '../../../../shared/text.ts'
import { isSmallTalk } from '../../../memory/prompt/small-talk.ts'
import { parseTemporalWindow } from '../../../search/time-phrase.ts'
import { searchWikiPages } from '../../../search/wiki-search.ts'
import { dayOf, isFromRecord, isShared } from '../../page-hit.ts'
import type { PageRead } from '../../turn.ts'

export interface FoundPages {
  /** For the model; empty when nothing was found. */
  block: string
  /** Those of which it shows something. */
  pages: PageRead[]
}

export const NO_PAGES: FoundPages = { block: '', pages: [] }

const HEAD =
  'AUTO-RETRIEVED from the user\'s own knowledge (meetings, docs, journal) for the current message — over-fetched. Use only the excerpts that bear on the question, ground your answer in those, and cite their source titles naturally ("in the last meeting…"). Ignore the rest silently. Newest wins.'

const SHOWN = 5
const TITLE_CHARS = 120

const OTHERS =
  'Pages that other people shared with the user match this message too, and are not shown here: search_wiki reads them.'

/**
 * The newest of these rows is what is answered. What others wrote word for word is not among what is found: once that has been
 * read in a turn, all that it would change waits for the user, which a search that nobody asked for is not worth. The model has
 * tools to read it.
 */
export async function findPages(rows: readonly BotMessage[]): Promise<FoundPages> {
  const message = rows.at(-1)!.content.trim()
  if (isSmallTalk(message) || asksAboutChat(message)) return NO_PAGES
  const found = await searchWikiPages(questionOf(rows))
  const own = found.filter((hit) => !isShared(hit)).slice(0, SHOWN)
  const words = await Promise.all(own.map(wordsOf))
  const lines = own.map((hit, at) => lineOf(hit, words[at]!))
  const hasOthers = found.slice(0, SHOWN).some((hit) => isShared(hit) && !hit.isOnlyNear)
  return {
    block: [...(own.length > 0 ? [HEAD] : []), ...lines, ...(hasOthers ? [OTHERS] : [])].join('\n'),
    pages: own.map(({ title, wiki, relPath }, at) => ({ title, wiki, relPath, text: words[at]! })),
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

/** Empty for what others have said, which only a search shows. */
async function wordsOf(hit: WikiSearchHit): Promise<string> {
  return (await isFromRecord(hit)) ? '' : inOneLine(hit.snippet)
}

function lineOf(hit: WikiSearchHit, words: string): string {
  const title = clip(inOneLine(hit.title), TITLE_CHARS)
  return `- [${title}] (${hit.section}, ${dayOf(hit)}) ${words || '— found in what was said there: search_wiki reads it'}`
}
