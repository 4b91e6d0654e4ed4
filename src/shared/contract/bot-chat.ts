// The one conversation with the assistant.

import type { AgentId } from '../agent-profiles.ts'

/** What the user has chosen for coding agents beside the message. */
export interface AgentChoice {
  /** With "agent", an agent is to answer, whatever the message says. */
  mode?: 'auto' | 'agent'
  agentId?: AgentId
  workspaceId?: string
}

export interface BotMessage {
  /** "system" rows are lines of the application itself, such as the title of a reminder. */
  role: 'user' | 'assistant' | 'system'
  /** The text of the row; the assistant writes Markdown. */
  content: string
  /** When the row was written. This is also its key: no two rows have the same time. */
  ts: number
  /** Pictures that the user has attached, as data URLs; at most 4. */
  images?: string[]
  files?: ChatAttachment[]
  /** The coding agents that the user's words name with an "@". */
  mentions?: AgentId[]
  /** The assistant couldn't begin with this when the user sent it, and hasn't since. After a restart, it still has to. */
  isWaiting?: boolean
  /** Belongs to a message of the user, which may wait before it is answered. */
  chosen?: AgentChoice
  /** If the user has pasted a part of the message, which somebody else may have written: the rest. */
  typed?: string
  /** Tells a memory that the user has deleted since, or perhaps. Nothing is learnt from it later. */
  isForgotten?: boolean | 'perhaps'
  /** The id of the meeting that the user has handed to the assistant with this message, on the meeting's page. */
  handedMeeting?: string
  /** Who speaks. "deepseek" is the assistant itself, whatever its model is: stored conversations contain this word. */
  backend?: 'deepseek' | AgentId
  /** The row is only shown until the turn that is still running has a result. */
  interim?: boolean
  run?: AgentRun
  /**
   * The `ts` of the user's message that this row answers; null if the assistant says something by itself. Rows of earlier
   * versions don't have this.
   */
  answers?: number | null
  /** The row says that the model has refused the request. The model may refuse the same request again. */
  isRefusal?: boolean
  /** The row asks for a "yes" before calls of tools are carried out. These calls are forgotten when the application ends. */
  asksGoAhead?: boolean
  /** Answers that the user can send with one tap. */
  suggestions?: string[]
  /** The knowledge pages that the answer is based on. */
  sources?: ChatSource[]
  /** Whether the row may quote other people. Answers of earlier versions don't always say so, and then they may. */
  quotesOthers?: boolean
  /** The row may repeat what is in the user's mail. Coding agents don't get to read such rows, since they have tools. */
  quotesMail?: boolean
  /**
   * The row only has these marks because it may retell an earlier one, and gives them to no retelling of its own. Without them, it tells
   * of the user's memories or of open items, which others may have worded.
   */
  mayRetell?: boolean
  /** The row may retell minutes or pages of the user, and so what others have said. */
  afterMinutes?: boolean
  /** The id of the meeting whose summary the row shows. */
  meetingId?: string
  /** That summary isn't final yet. The row is updated once it is. */
  awaitsSummary?: boolean
  feedback?: 'up' | 'down'
}

export interface ChatAttachment {
  name: string
  /** Where Ombrel's own copy of the file is. */
  path: string
  size: number
}

export interface ChatSource {
  title: string
  wiki: string
  relPath: string
}

/** The card of one run of a coding agent. */
export interface AgentRun {
  id: string
  agent: AgentId
  task: string
  state: 'running' | 'done' | 'failed' | 'cancelled'
  startedAt: number
  endedAt?: number
  /** What the agent did, newest last. */
  steps: string[]
  /** `folder` is the name of a scheduled task's own folder in the workspace, if the agent has worked there. */
  workspace?: { id: string; name: string; folder?: string }
  /** The `ts` of the user's message that has asked for the work. */
  askedAt?: number
  /** The scheduled task that the agent has carried out. */
  scheduleId?: string
  role?: 'writer' | 'reviewer' | 'fixer' | 'step' | 'candidate'
  logPath?: string
  /** The snapshot of the folder before the run, with which the run can be undone. */
  snapshotId?: string
  noUndo?: boolean
  changes?: RunChange[]
  changesTruncated?: boolean
  output?: string
  outputTruncated?: boolean
  error?: string
  note?: string
  undone?: boolean
  /** What an undo of this run has replaced can be brought back. */
  canRedo?: boolean
  /** For a run that was interrupted: when it was surely still running. What has changed since may come from the user. */
  undoSince?: number
  /** The private copy of the folder in which the run has worked. */
  copy?: RunCopy
  /** Later runs that are undone together with this one. */
  roundRuns?: string[]
}

interface RunCopy {
  path: string
  adopted?: boolean
  missing?: boolean
  /** The snapshot with which the adoption can be undone, while that isn't finished. */
  adoptingSince?: string
}

export interface RunChange {
  path: string
  kind: 'added' | 'modified' | 'deleted'
}

/**
 * A row of the conversation without its pictures, which can be megabytes long. A page asks for them when it shows the
 * row.
 */
export type ListedMessage = Omit<BotMessage, 'images'> & { hasImages?: true }

/** What a page sends as the user's message. */
export interface BotSendRequest extends AgentChoice {
  text: string
  /** Pictures as data URLs, at most 4. */
  images?: string[]
  files?: { name: string; path: string }[]
  /** All that the user has pasted while they wrote the text. Some of it may be gone again. */
  pasted?: string[]
  /**
   * The `ts` of an earlier message, if a chip or the card of a run gives its request to an agent. What was attached there then belongs to
   * this message too.
   */
  repeats?: number
  handedMeeting?: string
}

/** The turn that the assistant is busy with. */
export interface RunningTurn {
  /** What the turn is about: the beginning of the user's message, or the title of a task. */
  label: string
  startedAt: number
  /** What the assistant is doing, such as "Searching memories…"; empty while it only thinks. */
  status: string
  /** The end of what a coding agent has written since then; empty if the assistant itself is at work. */
  output: string
  /** The `ts` of each message of the user that waits for the end of the turn. */
  waiting: number[]
}

/** The result of a chip that does something instead of only answering. The note is sent as the user's next message. */
export interface ChipAnswer {
  ok: boolean
  note: string
}

export interface BotChatRequests {
  /** Returns the user's row as soon as it is stored. The assistant's reply comes later, as a row of its own. */
  'bot:send': (message: BotSendRequest) => BotMessage
  'bot:running': () => RunningTurn | null
  'bot:cancel': () => void
  'bot:clear': () => void
  'bot:history': () => ListedMessage[]
  'bot:images': (ts: number) => string[]
  'bot:feedback': (input: { ts: number; feedback: 'up' | 'down' | null }) => void
  /** Adds a question that was asked on another screen to the conversation; `where` names that screen. */
  'bot:logExchange': (where: string, question: string, answer: string) => void
}

export interface BotChatEvents {
  /** Pushed whenever the running turn changes; null when no turn runs any more. */
  'bot:status': [turn: RunningTurn | null]
  /** A coding agent has written more. */
  'bot:delta': [written: { chunk: string }]
  'bot:done': [added: { message: BotMessage }]
  /** The card of a run has changed; without a patch, it is gone. */
  'bot:run': [change: { id: string; patch: Partial<AgentRun> | null }]
  /** The text of a row of the assistant has changed. */
  'bot:edited': [row: { ts: number; content: string }]
}
