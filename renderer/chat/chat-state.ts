// The page's state of the conversation with the assistant, with the message that the user is writing. Once the chat was opened,
// the state is kept up to date even while another screen is shown, so that the chat can be drawn at once when the user comes
// back.

import { create } from 'zustand'
import { endOfOutput } from '../../src/shared/chat/agent-output.ts'
import type { AgentRun, BotMessage, RunningTurn } from '../../src/shared/contract/bot-chat.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { languageOfText } from '../../src/shared/words/language-of-text.ts'
import { rememberIfAboutMeeting } from '../app/asked-about-meeting.ts'
import { followState } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { keepDraft, keepMessages, keptDraft, keptMessages } from './kept-messages.ts'
import { type ChatRow, canAskAgentAgain, type Draft, EMPTY_DRAFT, isAnswerTo } from './messages.ts'

interface Chat {
  /** The messages, oldest first. */
  rows: ChatRow[]
  /** How many of the rows were loaded with the history. The rows after them are new. */
  listed: number
  history: 'loading' | 'loaded' | 'failed'
  /** What the assistant is working on. */
  turn: RunningTurn | null
  /** What a coding agent writes in this turn. It stands apart, so that nothing else is drawn again with each word. */
  output: string
  draft: Draft
}

export const useChat = create<Chat>(() => ({
  rows: keptMessages(),
  listed: 0,
  history: 'loading',
  turn: null,
  output: '',
  draft: { ...EMPTY_DRAFT, ...keptDraft() },
}))
useChat.subscribe(({ rows, draft }, before) => {
  if (rows !== before.rows) keepMessages(rows)
  if (draft !== before.draft) keepDraft(draft)
})

let isOpen = false

/** Call this whenever the chat is shown. The history is loaded once, and again if that has failed. */
export function openChat(): void {
  if (!isOpen) follow()
  if (!isOpen || useChat.getState().history === 'failed') void loadHistory()
  isOpen = true
}

function follow(): void {
  ombrel.bot.onDone(({ message }) => {
    addRow(message)
    rememberIfAboutMeeting(message)
  })
  ombrel.bot.onRun(({ id, patch }) => changeRun(id, patch))
  ombrel.bot.onEdited(({ ts, content }) => changeRow(ts, { content }))
  followState(ombrel.bot.running, ombrel.bot.onStatus, (turn) =>
    useChat.setState({ turn, output: turn?.output ?? '' }),
  )
  ombrel.bot.onDelta(({ chunk }) =>
    useChat.setState(({ output }) => ({ output: endOfOutput(output + chunk) })),
  )
}

export async function loadHistory(): Promise<void> {
  useChat.setState({ history: 'loading' })
  newerRuns = []
  try {
    const listed = await ombrel.bot.history()
    const stamps = new Set(listed.map(({ ts }) => ts))
    // A message may have reached the core although the page was closed before it heard so. Then it is in the history.
    const wasTaken = ({ problem, content, ts }: ChatRow) =>
      problem &&
      listed.some((row) => row.role === 'user' && row.content === content && row.ts >= Math.floor(ts))
    // Rows that are not in the history have come, or were written, since it was asked for.
    useChat.setState(({ rows }) => ({
      rows: [...listed, ...rows.filter((row) => !stamps.has(row.ts) && !wasTaken(row))],
      listed: listed.length,
      history: 'loaded',
    }))
    for (const { id, patch } of newerRuns) changeRun(id, patch)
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

/** Changes of runs that were told while the history was on its way, which may be older. */
let newerRuns: { id: string; patch: Partial<AgentRun> | null }[] = []

function changeRun(id: string, patch: Partial<AgentRun> | null): void {
  const { rows, history } = useChat.getState()
  if (history === 'loading') newerRuns.push({ id, patch })
  const row = rows.find(({ run }) => run?.id === id)
  if (row && patch) changeRow(row.ts, { run: { ...row.run!, ...patch } })
  else if (row) dropRow(row)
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
  // The core reports the end of the turn as usual.
  ombrel.bot.cancel().catch(() => {})
}

/** Rates a reply of the assistant; null removes the rating. */
export async function rateRow({ ts, feedback }: ChatRow, rating: 'up' | 'down' | null): Promise<void> {
  changeRow(ts, { feedback: rating ?? undefined })
  await ombrel.bot.feedback(ts, rating).catch(() => changeRow(ts, { feedback }))
}

/** Returns the time stamp of the newest message that was sent from this page. It changes with each message. */
export const newestOwnRow = ({ rows }: Chat) => rows.findLast(({ ownTs }) => ownTs)?.ownTs

export const isBusy = ({ rows, turn }: Chat) => turn !== null || rows.some(({ isSending }) => isSending)

/**
 * Returns the user's newest message if it will get no answer, because the assistant has failed, was cancelled or was stopped when
 * Ombrel quit. The user can then send it again.
 */
export function unansweredRow(chat: Chat): ChatRow | null {
  const { rows } = chat
  const at = rows.findLastIndex(({ role }) => role === 'user')
  if (at < 0 || isBusy(chat) || rows.slice(at).some((row) => canAskAgentAgain(row) && !row.run?.scheduleId))
    return null
  const asked = rows[at]!
  return rows.slice(at).some((row, after, rest) => isAnswerTo(asked, row, rest[after - 1])) ? null : asked
}

/** Returns the language of the conversation: that of the user's newest message, or of the interface before the first one. */
export function conversationLanguage({ rows }: Chat): InterfaceLanguage {
  const newest = rows.findLast(({ role }) => role === 'user')
  return newest ? languageOfText(newest.content) : languageNow()
}

/** Returns the language of buttons and hints around the conversation. They never fall back into English in a Chinese interface. */
export const chatLanguage = (chat: Chat) => (languageNow() === 'zh' ? 'zh' : conversationLanguage(chat))
