import type { ReactNode } from 'react'
import { AGENT_PROFILES, agentStateLine } from '../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../src/shared/contract/bot-agents.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { classes } from '../ui/classes.ts'
import { AgentAvatar } from './agent-avatar.tsx'
import { StateDot } from './state-dot.tsx'

interface RosterRowProps {
  agent: AgentHealth
  language: InterfaceLanguage
  /** Stands at the end of the row. */
  action?: ReactNode
  /** Stands below the texts. */
  children?: ReactNode
}

/** An agent with its state, or with what it is good at if it is ready. */
export function RosterRow({ agent, language, action, children }: RosterRowProps) {
  const { id, found, state } = agent
  const { name, tagline } = AGENT_PROFILES[id]
  const about = agentStateLine(id, agent)[language] || tagline[language]
  return (
    <li className="flex items-start gap-2.5 py-2">
      <AgentAvatar id={id} className={classes('mt-0.5', !found && 'opacity-50')} />
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <div>
          <p className="flex items-center gap-1.5 font-medium text-ink">
            {name}
            {found && <StateDot state={state} />}
          </p>
          <p className="text-sm text-pretty text-muted">{about}</p>
        </div>
        {children}
      </div>
      {action}
    </li>
  )
}
