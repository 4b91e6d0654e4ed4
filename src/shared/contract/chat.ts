// The one conversation with the assistant.

import type { AgentId } from '../agent-profiles.ts'

export interface BotMessage {
  /** "system" rows are lines of the application itself, such as the title of a reminder. */
  role: 'user' | 'assistant' | 'system'
  /** Markdown in what the assistant says. */
  content: string
  /** When it was written, and the row's key: no two rows have the same. */
  ts: number
  /** Pictures of the user as data URLs, at most 4. */
  images?: string[]
  files?: ChatAttachment[]
  /** The coding agents that the user's words name. */
  mentions?: AgentId[]
  /** Who speaks: "deepseek" is the assistant itself, whatever its model is; files have always held this word. */
  backend?: 'deepseek' | AgentId
  /** Stands until the result of a turn that is still running follows. */
  interim?: boolean
  run?: AgentRun
  /**
   * The stamp of the user's message that it answers; null for what the assistant says by itself. Rows of earlier versions
   * don't tell.
   */
  answers?: number | null
  /** Of a line that stands in the place of an answer: the model refused what it was sent, and may refuse it again. */
  isRefusal?: boolean
  /** Calls of tools wait for the "yes" that it asks for. They are forgotten when the application ends. */
  asksGoAhead?: boolean
  /** Answers that one tap gives. */
  suggestions?: string[]
  /** The knowledge pages that an answer was found in. */
  sources?: ChatSource[]
  /** Whether what others have written may stand in it. Answers of earlier versions don't always say so, and then it may. */
  quotesOthers?: boolean
  feedback?: 'up' | 'down'
}

export interface ChatAttachment {
  name: string
  /** Our own copy. */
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
  workspace?: { id: string; name: string }
  role?: 'writer' | 'reviewer' | 'fixer' | 'step' | 'candidate'
  logPath?: string
  /** The folder as it was before the run, for undoing it. */
  snapshotId?: string
  noUndo?: boolean
  changes?: RunChange[]
  changesTruncated?: boolean
  output?: string
  outputTruncated?: boolean
  error?: string
  note?: string
  undone?: boolean
  /** From when on later changes to the same files count, where that is not the run's end. */
  undoSince?: number
  copy?: { path: string; adopted?: boolean; missing?: boolean }
  /** Later runs that are undone together with this one. */
  roundRuns?: string[]
}

export interface RunChange {
  path: string
  kind: 'added' | 'modified' | 'deleted'
}

/** Pictures can have megabytes: a page asks for those of a row once it shows the row. */
export type ListedMessage = Omit<BotMessage, 'images'> & { hasImages?: true }

/** What a page sends as the user's message. */
export interface BotSendRequest {
  text: string
  /** Pictures as data URLs, at most 4. */
  images?: string[]
  files?: { name: string; path: string }[]
}

/** The turn that the assistant is busy with. */
export interface RunningTurn {
  /** What it is about: the beginning of the user's message, or the title of a task. */
  label: string
  startedAt: number
  /** What the assistant is doing, such as "Searching memories…"; empty while it only thinks. */
  status: string
  /** The stamps of the user's messages that wait for its end. */
  waiting: number[]
}

/** What became of a chip that acts. A note is sent as the user's next message. */
export interface ChipAnswer {
  ok: boolean
  note: string
}

export interface ChatRequests {
  /** Answers the user's row as soon as it is stored. The reply comes later, as a row of its own. */
  'bot:send': (message: BotSendRequest) => BotMessage
  'bot:running': () => RunningTurn | null
  'bot:cancel': () => void
  'bot:clear': () => void
  'bot:history': () => ListedMessage[]
  'bot:images': (ts: number) => string[]
  'bot:feedback': (input: { ts: number; feedback: 'up' | 'down' | null }) => void
}

export interface ChatEvents {
  /** Pushed at each change of the turn that runs; null when none runs any more. */
  'bot:status': [turn: RunningTurn | null]
  'bot:done': [added: { message: BotMessage }]
  'bot:run': [change: { id: string; patch: Partial<AgentRun> }]
  /** The words of an assistant's row were written anew. */
  'bot:edited': [row: { ts: number; content: string }]
}
