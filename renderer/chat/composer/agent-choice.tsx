// The user's choice of who answers: the assistant decides by itself ("Auto"), or a coding agent does the work ("Agent").

import { create } from 'zustand'
import { AGENT_PROFILES, type AgentId, agentStateLine } from '../../../src/shared/agent-profiles.ts'
import type { AgentChoice } from '../../../src/shared/contract/bot-chat.ts'
import { AgentAvatar } from '../../agents/agent-avatar.tsx'
import { useAgents } from '../../agents/known-agents.ts'
import { assistantSettings, useHasTeam } from '../../app/assistant-settings.ts'
import { Choice } from '../../ui/fields/choice.tsx'
import { useWorkspaces } from '../../workspaces/known-workspaces.ts'
import { chatLanguage, useChat } from '../chat-state.ts'

const useChoice = create<{ mode: 'auto' | 'agent'; agentId: AgentId | null }>(() => ({
  mode: 'auto',
  agentId: null,
}))

const hasTeam = () => assistantSettings.use.getState().settings?.agentTeam !== false

/** Returns what belongs to the next message. */
export function choiceForMessage(): AgentChoice {
  const { mode } = useChoice.getState()
  const workspaceId = (hasTeam() && useWorkspaces.getState().currentId) || undefined
  if (mode === 'auto') return { workspaceId }
  return { mode, workspaceId, ...(!hasTeam() && { agentId: readyChoice() }) }
}

/** Returns the chosen agent, or the first one that can take work if the chosen one can't. */
function readyChoice(): AgentId | undefined {
  const ready = (useAgents.getState().agents ?? []).filter(({ state }) => state === 'ready')
  return (ready.find(({ id }) => id === useChoice.getState().agentId) ?? ready[0])?.id
}

const TEXTS = {
  en: { who: 'Who answers', auto: 'Auto', agent: 'Agent that answers' },
  zh: { who: '由谁回答', auto: '自动', agent: '由哪个 Agent 回答' },
}

export function ModeSwitch() {
  const mode = useChoice((choice) => choice.mode)
  const texts = TEXTS[useChat(chatLanguage)]
  return (
    <Choice
      label={texts.who}
      value={mode}
      options={[
        { value: 'auto', label: texts.auto },
        { value: 'agent', label: 'Agent' },
      ]}
      onChange={(next) => useChoice.setState({ mode: next })}
      className="shrink-0"
    />
  )
}

/** The agents to choose from, if the message doesn't name them. */
export function AgentChips() {
  const isShown = useChoice(({ mode }) => mode === 'agent')
  const agents = useAgents((known) => known.agents)
  const language = useChat(chatLanguage)
  // Draws the marks again when the user has chosen.
  useChoice()
  const chosen = readyChoice()
  const isTeam = useHasTeam()
  if (!isShown || isTeam || !agents) return null
  return (
    <Choice
      look="chips"
      label={TEXTS[language].agent}
      value={chosen ?? null}
      options={agents
        .filter(({ found }) => found)
        .map((agent) => {
          const { id, state } = agent
          const why = agentStateLine(id, agent)[language]
          return {
            value: id,
            label: AGENT_PROFILES[id].name + (why && ` · ${why.split(/ — |，/)[0]}`),
            icon: <AgentAvatar id={id} size={16} />,
            title: why || undefined,
            disabled: state !== 'ready',
          }
        })}
      onChange={(agentId) => useChoice.setState({ agentId })}
      className="px-2 py-1.5"
    />
  )
}
