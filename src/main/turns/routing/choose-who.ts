// Finds out who answers a message: collects the facts, and has a model plan the work of agents. `route-message.ts` then decides.

import type { AgentRun, BotMessage } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { isDocFile } from '../../../shared/documents.ts'
import { inTime } from '../../../shared/in-time.ts'
import { agentsWithHealth } from '../../agents/agent-health.ts'
import { approvesCard } from '../../assistant/approvals/held-calls.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { unlessCancelled } from '../../assistant/turn.ts'
import { listSchedules } from '../../tasks/schedules/schedules.ts'
import { workspaceOfRun } from '../../workspaces/schedule-folder.ts'
import { folderExists, getWorkspace } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { planTeamTurn } from './plan/ask-planner.ts'
import type { Facts, Route } from './route.ts'
import { readMessage, routeMessage } from './route-message.ts'
import { latestRunReference } from './second-opinion.ts'
import { ordersWork } from './words/agent-work.ts'
import { namedAgents } from './words/asked-agents.ts'

/** A message that isn't for agents doesn't wait longer than this for news of them. */
const PATIENCE_MS = 300

const ASSISTANT: Route = { who: { kind: 'assistant' }, note: '', chips: [], mayDelegate: null }

/** `rows` is the whole conversation, with this message at its end. */
export async function chooseWho(
  turn: AgentTurn,
  message: BotMessage,
  rows: readonly BotMessage[],
): Promise<Route> {
  if (await approvesCard(rows)) return ASSISTANT
  const facts = await gatherFacts(turn, message)
  const reading = readMessage(facts)
  // Agents carry out the tasks that the planner words.
  if (!reading.needsPlanner || facts.quotesMail) return routeMessage(facts, reading, null)
  const latest = latestRunReference(facts.rows)
  turn.setStatus(turn.say({ en: 'Working out who does what…', zh: '正在安排队友…' }))
  try {
    const verdict = await planTeamTurn(turn, {
      typed: facts.typed,
      atAgents: reading.tags,
      recentRun: latest?.isRecent ? latest.run : null,
      isPassed: latest?.isPassed === true,
    })
    return routeMessage(facts, reading, verdict)
  } finally {
    turn.setStatus('')
  }
}

/** Whether this may be for agents, so that it has to wait for news of them. */
export function mayBeForAgents({ content, typed = content, chosen, files = [] }: BotMessage): boolean {
  return (
    chosen?.mode === 'agent' ||
    namedAgents(typed).length > 0 ||
    ordersWork(typed) ||
    !files.every(({ name }) => isDocFile(name))
  )
}

async function gatherFacts(turn: AgentTurn, message: BotMessage): Promise<Facts> {
  const { content: text, typed = text, images = [], files = [], chosen = {} } = message
  const search = mayBeForAgents(message) ? agentsWithHealth() : inTime(PATIENCE_MS, agentsWithHealth())
  const agents = await unlessCancelled(search, turn.signal)
  return {
    say: turn.say,
    text,
    typed,
    quotesMail: message.quotesMail === true,
    quotesOthers: message.quotesOthers === true || message.quotesMail === true,
    hasImages: images.length > 0,
    files,
    chosen,
    workspace: turn.workspace,
    missingWorkspace: chosen.workspaceId && !turn.workspace ? (chosenWorkspace(message)?.name ?? '') : null,
    taskFolder,
    agents: agents ?? [],
    isSearching: agents === null,
    settings: getAssistantSettings(),
    taskTitles: listSchedules().map(({ title }) => title),
    rows: turn.history,
  }
}

function taskFolder({ scheduleId, workspace }: AgentRun): Workspace | null {
  const folder = scheduleId && workspace ? workspaceOfRun(workspace) : null
  return folder && folderExists(folder.path) ? folder : null
}

const chosenWorkspace = ({ chosen }: BotMessage) =>
  chosen?.workspaceId ? getWorkspace(chosen.workspaceId) : null

/** The folder that the user has chosen for a message; null if there is none any more. */
export function usableWorkspace(message: BotMessage) {
  const workspace = chosenWorkspace(message)
  return workspace && folderExists(workspace.path) ? workspace : null
}
