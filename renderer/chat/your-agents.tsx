// The button above the conversation that shows the user's coding agents, with help for those that can't take work yet.

import { Users } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { AGENT_PROFILES, agentStateLine } from '../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../src/shared/contract/bot-agents.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { AgentAvatar } from '../agents/agent-avatar.tsx'
import { AgentSetup } from '../agents/agent-setup.tsx'
import { CheckAgain } from '../agents/check-again.tsx'
import { followAgents, useAgents } from '../agents/known-agents.ts'
import { StateDot } from '../agents/state-dot.tsx'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { Popover, PopoverClose } from '../ui/overlays/popover.tsx'
import { insertMention } from './composer/insert-mention.ts'

/**
 * The button shows at most this many avatars. With six agents installed, the first four appear,
 * and nothing stands for the other two.
 */
const MOST_BADGES = 4

const TEXTS = {
  en: {
    team: 'Team',
    yourTeam: 'Your team',
    none: 'No teammates yet. Install one command-line agent and Ombrel can hand it research and code tasks, and watch it work here.',
    canJoin: 'Can join',
    type: 'Or just type @ in the composer.',
    searching: 'Looking for your agents…',
    // Serves as both the tooltip and the accessible name of a button whose visible text is only
    // "@".
    mention: (name: string) => `@ ${name} in the composer`,
  },
  zh: {
    team: '队友',
    yourTeam: '你的队友',
    none: '还没有队友。装一个命令行 agent，Ombrel 就能把调研、代码这类活交给它，并在这里看着它做。',
    canJoin: '可以加入',
    type: '直接在输入框里打 @ 也行。',
    searching: '正在找你的 agent…',
    mention: (name: string) => `在输入框里 @ ${name}`,
  },
}

/**
 * The button and the panel read the same list of known agents. Until it has arrived, the button
 * shows the general icon and the popover says that the search is still going on. An empty list
 * counts as arrived and opens the panel instead.
 */
export function YourAgents() {
  const agents = useAgents((known) => known.agents)
  const language = useLanguage()
  const texts = TEXTS[language]
  // The function is passed as the effect itself, so what it returns is what React calls when the
  // button unmounts. The empty list keeps following from starting again with each render.
  useEffect(followAgents, [])
  // Only agents that were found count here, whether they are ready or not, so the button can show
  // an avatar for one that still needs some setup.
  const installed = (agents ?? []).filter(({ found }) => found)
  return (
    <Popover
      label={texts.yourTeam}
      className="w-96 max-w-[calc(100vw-16px)]"
      trigger={
        <Button
          variant="quiet"
          title={texts.yourTeam}
          icon={installed.length > 0 ? <Badges agents={installed} /> : <Users size={15} aria-hidden />}
        >
          <span className="@max-xl:sr-only">{texts.team}</span>
        </Button>
      }
    >
      {agents ? (
        <Panel agents={agents} language={language} />
      ) : (
        <p className="text-muted">{texts.searching}</p>
      )}
    </Popover>
  )
}

function Badges({ agents }: { agents: AgentHealth[] }) {
  return (
    <span className="flex -space-x-0.5">
      {agents.slice(0, MOST_BADGES).map(({ id }) => (
        <AgentAvatar key={id} id={id} size={18} />
      ))}
    </span>
  )
}

/**
 * Splits the agents by whether they were found, each part in the order of the list. With none
 * installed, the invitation takes the place of the first part, and the others follow without the
 * heading "Can join", which would only repeat it. The hint about typing @ needs at least one
 * installed agent. Its span stays in the footer even when empty, so that the button to check again
 * keeps its place on the right.
 */
function Panel({ agents, language }: { agents: AgentHealth[]; language: InterfaceLanguage }) {
  const texts = TEXTS[language]
  const installed = agents.filter(({ found }) => found)
  const missing = agents.filter(({ found }) => !found)
  return (
    <>
      {installed.length === 0 && <p className="mb-2 text-pretty text-muted">{texts.none}</p>}
      {installed.length > 0 && <Rows agents={installed} language={language} />}
      {missing.length > 0 && (
        <section className="not-first:mt-2 not-first:border-t not-first:border-line not-first:pt-3">
          {installed.length > 0 && <h3 className="text-sm font-medium text-faint">{texts.canJoin}</h3>}
          <Rows agents={missing} language={language} />
        </section>
      )}
      <footer className="mt-2 flex items-center justify-between gap-3 border-t border-line pt-2.5">
        <span className="text-sm text-faint">{installed.length > 0 && texts.type}</span>
        <CheckAgain language={language} />
      </footer>
    </>
  )
}

/**
 * Used for both parts of the panel, so the same row serves installed and missing agents. Only a
 * ready agent gets the button that mentions it. For the others `action` is `false`, which React
 * renders as nothing. The setup help is handed the whole agent as its condition, in each row.
 */
function Rows({ agents, language }: { agents: AgentHealth[]; language: InterfaceLanguage }) {
  return (
    <ul>
      {agents.map((agent) => (
        <AgentRow
          key={agent.id}
          agent={agent}
          language={language}
          action={agent.state === 'ready' && <MentionButton agent={agent} language={language} />}
        >
          <AgentSetup id={agent.id} condition={agent} language={language} />
        </AgentRow>
      ))}
    </ul>
  )
}

interface AgentRowProps {
  agent: AgentHealth
  language: InterfaceLanguage
  /** Stands at the end of the row. */
  action?: ReactNode
  /** Stands below the texts. */
  children?: ReactNode
}

/** An agent with its state, or with what it is good at if it is ready. */
function AgentRow({ agent, language, action, children }: AgentRowProps) {
  const { id, found, state } = agent
  const { name, tagline } = AGENT_PROFILES[id]
  // An empty state line falls through to the tagline, which is why this uses `||`: with `??`, an
  // empty string would stay and leave the row without a text.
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

/**
 * The label shows the agent's name from its profile, while the composer is given its id.
 * `PopoverClose` wraps the button, so one click inserts the mention and also closes the panel that
 * lies over the conversation.
 */
function MentionButton({ agent: { id }, language }: { agent: AgentHealth; language: InterfaceLanguage }) {
  const label = TEXTS[language].mention(AGENT_PROFILES[id].name)
  return (
    <PopoverClose>
      <Button size="sm" title={label} aria-label={label} onClick={() => insertMention(id)}>
        @
      </Button>
    </PopoverClose>
  )
}
