// Where a memory came from: a word such as "chat", or the meeting in which it was said.

import { type InterfaceLanguage, type Texts, textIn } from './interface-language.ts'
import { excerpt, inOneLine } from './text.ts'

/** The source of what the assistant learned from an answer that quotes other people. */
export const READ_IN_CHAT = 'read in chat'

/**
 * Memories with these sources contain only the user's own words. What Ombrel notices by itself is not among them, since it may
 * contain the title of an invitation.
 */
const USERS_OWN = ['chat', 'you', 'manual', 'settings', 'dictation']

/** Whether a memory with this source quotes nobody else. A memory without a source was written by hand. */
export function isUsersOwnSource(source = ''): boolean {
  return !source.trim() || USERS_OWN.includes(source.trim().toLowerCase())
}

/**
 * Whether Ombrel reads a memory from the calendar or the list of recorded meetings, and writes it again whenever these change. What
 * was said in a meeting names that meeting as its source.
 */
export function isReadFromCalendar(source = ''): boolean {
  return ['calendar', 'meeting'].includes(source)
}

/**
 * Memories with these sources were worded by a model that may have seen a mail: in the chat, or among the user's to-dos and
 * rated answers.
 */
const MAY_COME_FROM_MAIL = [READ_IN_CHAT, 'gardener', 'notes', 'feedback']

/** Whether a memory may quote the user's mail. Nothing of that may reach coding agents, which have tools of their own. */
export function mayQuoteMail({
  quotesMail,
  source = '',
}: {
  quotesMail?: boolean
  source?: string
}): boolean {
  return quotesMail ?? MAY_COME_FROM_MAIL.includes(source.trim().toLowerCase())
}

const PHRASES = new Map<string, Texts>([
  ['chat', { en: 'you told me', zh: '你告诉我的' }],
  ['you', { en: 'you told me', zh: '你告诉我的' }],
  [READ_IN_CHAT, { en: 'from something we read in the chat', zh: '来自我们在聊天里看过的内容' }],
  ['manual', { en: 'you added it', zh: '你手动添加的' }],
  ['calendar', { en: 'from your calendar', zh: '来自你的日历' }],
  ['usage', { en: 'from how you use Ombrel', zh: '来自你使用 Ombrel 的习惯' }],
  ['summary edit', { en: 'from a summary you edited', zh: '来自你改过的会议摘要' }],
  ['dictation', { en: 'from your dictation', zh: '来自你的听写' }],
  ['notes', { en: 'from your sticky notes', zh: '来自你的便签' }],
  ['routines', { en: 'from your reminders in Ombrel', zh: '来自你在 Ombrel 里的提醒' }],
  ['reminders', { en: 'from Apple Reminders', zh: '来自 Apple 提醒事项' }],
  ['pages', { en: 'from your Knowledge pages', zh: '来自你的知识库' }],
  ['settings', { en: 'from your settings', zh: '来自你的设置' }],
  ['feedback', { en: 'from replies you rated', zh: '来自你评价过的回答' }],
  ['gardener', { en: 'from your notes and conversations', zh: '来自你的笔记和对话' }],
  ['meeting', { en: 'from a meeting', zh: '来自会议' }],
  ['clip', { en: 'from something you shared to Ombrel', zh: '来自你分享给 Ombrel 的内容' }],
  ['agents', { en: "from your AI agents' skills", zh: '来自你的 AI agent 的技能' }],
])

const MAX_TITLE = 60
const MAX_SHOWN_TITLE = 40

/** The source of what was said in a meeting: "meeting: Q3 pricing · 2026-09-25 · 20260925-101500-ab12" */
export function meetingSource(title: string, date?: string, id?: string): string {
  const named = excerpt(inOneLine(title), 0, MAX_TITLE) || 'Untitled'
  const when = date ? ` · ${date}${id ? ` · ${id}` : ''}` : ''
  return `meeting: ${named}${when}`
}

interface SourceMeeting {
  title: string
  /** Missing in older memories, like the id. */
  date?: string
  id?: string
}

/** The meeting that a source names; null if the memory came from elsewhere. */
export function meetingOfSource(source: string): SourceMeeting | null {
  const trimmed = source.trim()
  if (!/^meeting:/i.test(trimmed)) return null
  const rest = trimmed.slice('meeting:'.length).trim()
  // A title may contain the same dot, so the date has to be at the end.
  const tail = /\s·\s(\d{4}-\d{2}-\d{2})(?:\s·\s(\S+))?$/.exec(rest)
  if (!tail) return rest ? { title: rest } : null
  const [, date, id] = tail
  return { title: rest.slice(0, tail.index).trim(), date, ...(id && { id }) }
}

/** Where a memory came from, in words for the user. */
export function aboutFromSource(source: string, language: InterfaceLanguage = 'en'): string {
  const trimmed = source.trim()
  const phrase = PHRASES.get(trimmed.toLowerCase())
  if (!trimmed || phrase) return phrase?.[language] ?? ''
  const title = meetingOfSource(trimmed)?.title ?? trimmed
  const shown = title.length > MAX_SHOWN_TITLE ? `${excerpt(title, 0, MAX_SHOWN_TITLE)}…` : title
  return textIn(language, { en: `from the meeting "${shown}"`, zh: `来自会议「${shown}」` })
}
