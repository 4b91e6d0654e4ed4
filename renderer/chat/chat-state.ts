// The conversation as the page knows it. Once opened, it is listened to for the life of the page, so that a return to it
// paints at once and what was being written is still there.

import { create } from 'zustand'
import type { BotMessage, ListedMessage, RunningTurn } from '../../src/shared/contract/chat.ts'
import { isOfTask, taskOf } from '../../src/shared/tasks/task-line.ts'
import { languageOfText } from '../../src/shared/words/language-of-text.ts'
import { followState } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { keepDraft, keepMessages, keptDraft, keptMessages } from './kept-messages.ts'

export interface ChatRow extends ListedMessage {
  /** At hand for what was written on this page; else the core is asked for them. */
  images?: string[]
  /** The stamp that the page gave it until the core had stored it. */
  ownTs?: number
  isSending?: boolean
  /** Why the core didn't take it. */
  problem?: string
}

export interface AttachedFile {
  name: string
  path: string
  size: number
}

export interface Draft {
  text: string
  /** Data URLs. */
  images: string[]
  /** Pictures that are still being made small enough; null for a file that is none. */
  coming: Promise<string | null>[]
  files: AttachedFile[]
}

interface Chat {
  /** Oldest first. */
  rows: ChatRow[]
  /** How many of them were there already; the others have come since the page opened the conversation. */
  listed: number
  history: 'loading' | 'loaded' | 'failed'
  /** What the assistant is busy with. */
  turn: RunningTurn | null
  draft: Draft
}

export const EMPTY_DRAFT: Draft = { text: '', images: [], coming: [], files: [] }

export const useChat = create<Chat>(() => ({
  rows: keptMessages(),
  listed: 0,
  history: 'loading',
  turn: null,
  draft: { ...EMPTY_DRAFT, ...keptDraft() },
}))
useChat.subscribe(({ rows, draft }, before) => {
  if (rows !== before.rows) keepMessages(rows)
  if (draft !== before.draft) keepDraft(draft)
})

let isOpen = false

/** What failed at an earlier visit is asked for again. */
export function openChat(): void {
  if (!isOpen) follow()
  if (!isOpen || useChat.getState().history === 'failed') void loadHistory()
  isOpen = true
}

function follow(): void {
  ombrel.bot.onDone(({ message }) => addRow(message))
  ombrel.bot.onEdited(({ ts, content }) => changeRow(ts, { content }))
  followState(ombrel.bot.running, ombrel.bot.onStatus, (turn) => useChat.setState({ turn }))
}

export async function loadHistory(): Promise<void> {
  useChat.setState({ history: 'loading' })
  try {
    const listed = await ombrel.bot.history()
    const stamps = new Set(listed.map(({ ts }) => ts))
    // The answer to a message may not have reached the page before it was closed.
    const wasTaken = ({ problem, content, ts }: ChatRow) =>
      problem &&
      listed.some((row) => row.role === 'user' && row.content === content && row.ts >= Math.floor(ts))
    // What has come or was written meanwhile is newer than the list.
    useChat.setState(({ rows }) => ({
      rows: [...listed, ...rows.filter((row) => !stamps.has(row.ts) && !wasTaken(row))],
      listed: listed.length,
      history: 'loaded',
    }))
  } catch {
    useChat.setState({ history: 'failed' })
  }
}

export function addRow(row: ChatRow | BotMessage): void {
  useChat.setState(({ rows }) => (rows.some(({ ts }) => ts === row.ts) ? {} : { rows: [...rows, row] }))
}

export function changeRow(ts: number, change: Partial<ChatRow>): void {
  useChat.setState(({ rows }) => ({
    rows: rows.map((row) => (row.ts === ts ? { ...row, ...change } : row)),
  }))
}

export function dropRow(dropped: ChatRow): void {
  useChat.setState(({ rows }) => ({ rows: rows.filter((row) => row !== dropped) }))
}

export function changeDraft(change: Partial<Draft>): void {
  useChat.setState(({ draft }) => ({ draft: { ...draft, ...change } }))
}

export async function clearChat(): Promise<void> {
  await ombrel.bot.clear()
  useChat.setState({ rows: [], listed: 0, history: 'loaded' })
}

export function cancelTurn(): void {
  // What comes of it is told as every end of a turn.
  ombrel.bot.cancel().catch(() => {})
}

/** A rating shows at once; null takes it back. */
export async function rateRow({ ts, feedback }: ChatRow, rating: 'up' | 'down' | null): Promise<void> {
  changeRow(ts, { feedback: rating ?? undefined })
  await ombrel.bot.feedback(ts, rating).catch(() => changeRow(ts, { feedback }))
}

/** Changes with each message that is sent from this page. */
export const newestOwnRow = ({ rows }: Chat) => rows.findLast(({ ownTs }) => ownTs)?.ownTs

export const isBusy = ({ rows, turn }: Chat) => turn !== null || rows.some(({ isSending }) => isSending)

/**
 * The newest message of the user when nothing answers it any more: the turn failed, was cancelled, or ended with the
 * application.
 */
export function unansweredRow(chat: Chat): ChatRow | null {
  const { rows } = chat
  const at = rows.findLastIndex(({ role }) => role === 'user')
  if (at < 0 || isBusy(chat)) return null
  const asked = rows[at]!
  return rows.slice(at).some((row, after, rest) => isAnswerTo(asked, row, rest[after - 1])) ? null : asked
}

function isAnswerTo(asked: ChatRow, { role, answers }: ChatRow, above?: ChatRow): boolean {
  if (role !== 'assistant' || taskOf({ role }, above) !== null) return false
  // What was written while another message was answered stands above that answer.
  return answers === undefined || (answers !== null && answers >= asked.ts)
}

const isCard = ({ suggestions = [] }: ChatRow) => suggestions.some((chip) => chip.startsWith('[act_'))

/** The row whose chips can be tapped: a card of prepared actions or else the newest, if only tasks have pushed it up. */
export function rowWithChips({ rows }: Pick<Chat, 'rows'>): ChatRow | undefined {
  const newest = (counts: (row: ChatRow) => boolean) =>
    rows.findLast((row, at) => counts(row) || !isOfTask(row, rows[at - 1]))
  const card = newest(isCard)
  return card && isCard(card) ? card : newest(({ suggestions = [] }) => suggestions.length > 0)
}

/** The language of the conversation is that of the user's newest message. */
export const chatLanguage = ({ rows }: Chat) =>
  languageOfText(rows.findLast(({ role }) => role === 'user')?.content ?? '')
