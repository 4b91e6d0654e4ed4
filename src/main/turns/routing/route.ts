// What decides who answers a message, and the decision. Both are records: the functions of this folder turn one into the other,
// and nothing is posted or started before they have.

import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentHealth } from '../../../shared/contract/bot-agents.ts'
import type { AgentChoice, AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { AssistantSettings } from '../../../shared/contract/settings.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import type { Speaking } from '../../assistant/conversation/speaking.ts'
import type { RowForAgents } from '../for-agents.ts'
import type { PlanStep, TeamMode } from './plan/plan-shape.ts'

export interface Facts extends Pick<Speaking, 'say'> {
  /** The message as the user has sent it. */
  text: string
  /** The message without what the user has pasted, which somebody else may have written. */
  typed: string
  /** The text may repeat the user's mail, by way of a chip that the user has tapped. */
  quotesMail: boolean
  /** The text may repeat words of other people, by way of a chip that the user has tapped. */
  quotesOthers: boolean
  hasImages: boolean
  files: readonly { name: string }[]
  chosen: AgentChoice
  workspace: Workspace | null
  /** The name of the chosen workspace, if its folder is gone. Empty if the user has removed the workspace itself. */
  missingWorkspace: string | null
  /**
   * Looks up where an agent has carried out a scheduled task, which is a folder that the user hasn't chosen for the chat. Returns
   * null for other runs, and if the folder is gone.
   */
  taskFolder(run: AgentRun): Workspace | null
  agents: readonly AgentHealth[]
  /** Ombrel is still looking for agents, so `agents` is empty. */
  isSearching?: boolean
  settings: Pick<AssistantSettings, 'agentTeam' | 'quotaPolicy' | 'defaultAgent'>
  /** The titles of the scheduled tasks. */
  taskTitles: readonly string[]
  /** The conversation, with this message at its end. */
  rows: readonly RowForAgents[]
}

/** Somebody who works alone. */
export interface SingleWork {
  kind: 'agent'
  agent: AgentId
  /** What the agent is told. */
  text: string
  /** The task as its card shows it. */
  task: string
  /** For an agent that judges what another has done: where it may look, without changing anything. */
  judges?: { run: AgentRun; workspace: Workspace | null }
}

export interface TeamWork {
  kind: 'team'
  mode: TeamMode
  steps: readonly PlanStep[]
}

export type AgentsWork =
  | SingleWork
  | TeamWork
  /** Pieces into which the assistant's model has divided the work. */
  | { kind: 'subtasks'; subtasks: { agent: AgentId; task: string }[] }

export type Who =
  | { kind: 'assistant' }
  /** No model is asked: the user has to say first what the agents are to do. */
  | { kind: 'question'; texts: Texts }
  | AgentsWork

export interface Route {
  who: Who
  /** Why somebody else answers than the user has asked for. Stands above the answer, or on the first card. */
  note: string
  /** What the user is offered below the answer. */
  chips: string[]
  /** The agent to which the assistant may hand the work if it can't do it by itself, or the usual one. */
  mayDelegate: AgentId | 'usual' | null
  /** The message can't be understood without what was said before it. */
  refersBack?: boolean
  /** The user wants it at a later time. */
  isForLater?: boolean
  /** The user has asked for this agent, which can't work now. */
  unable?: AgentId
  /** The work is for an agent, and none is ready. */
  lacksAgent?: boolean
}
