import type { ChatAttachment } from '../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../shared/contract/workspaces.ts'
import type { Speaking } from '../assistant/conversation/speaking.ts'
import type { RowForAgents } from './for-agents.ts'
import type { SlotTurn } from './turn-slot.ts'

/** What all agents that work in one turn have in common. They end when its signal is aborted. */
export interface AgentTurn extends SlotTurn, Speaking {
  /** The message of the user that they work for, or the instruction of a scheduled task. */
  readonly asked: string
  /** What the user has typed of it, if they have pasted the rest. */
  readonly typed?: string
  /** The conversation, with this message at its end. */
  readonly history: readonly RowForAgents[]
  /** The files that came with the message. */
  readonly files: readonly ChatAttachment[]
  /** The message can't be understood without what was said before it. */
  readonly refersBack?: boolean
  /** The folder that the user has chosen for the agents. */
  readonly workspace: Workspace | null
}
