import { useEffect } from 'react'
import { AGENT_PROFILES, agentStateLine } from '../../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../../src/shared/contract/bot-agents.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { AgentSetup } from '../../agents/agent-setup.tsx'
import { CheckAgain } from '../../agents/check-again.tsx'
import { followAgents, useAgents } from '../../agents/known-agents.ts'
import { StateDot } from '../../agents/state-dot.tsx'
import { useLanguage } from '../../ui/language.ts'
import { THIS_MAC } from '../../ui/machine.ts'
import { SettingRow } from '../../ui/setting-row.tsx'

const TEXTS = {
  en: {
    title: `Detected on ${THIS_MAC.en}`,
    detecting: 'Detecting…',
    summaries:
      'If they are installed, Claude Code and Codex get each meeting to write its summary, also with “Agent team” off. Starting Ombrel with OMBREL_FINALIZE_NO_CLI=1 prevents that.',
    missing: 'not installed',
  },
  zh: {
    title: `${THIS_MAC.zh}上找到的`,
    detecting: '检测中…',
    summaries:
      '装了 Claude Code 或 Codex，每场会议的内容都会交给它们写纪要，关掉「Agent 团队」也一样。启动 Ombrel 时设置 OMBREL_FINALIZE_NO_CLI=1，就不会交给它们。',
    missing: '未安装',
  },
}

/** The coding agents that Ombrel has found, with help for those that can't work yet. */
export function DetectedAgents() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const agents = useAgents((known) => known.agents)
  useEffect(followAgents, [])
  return (
    <SettingRow
      title={texts.title}
      subtitle={agents ? texts.summaries : texts.detecting}
      below={
        agents && (
          <ul className="mt-2 flex flex-col gap-2.5">
            {agents.map((agent) => (
              <DetectedAgent key={agent.id} agent={agent} language={language} />
            ))}
          </ul>
        )
      }
    >
      <CheckAgain language={language} />
    </SettingRow>
  )
}

function DetectedAgent({ agent, language }: { agent: AgentHealth; language: InterfaceLanguage }) {
  const { id, found, state, version, path } = agent
  const about = found ? agentStateLine(id, agent)[language] || path : TEXTS[language].missing
  return (
    <li className="flex flex-col gap-1.5">
      <p className="flex items-center gap-2">
        <StateDot state={state} />
        <span className="shrink-0 text-ink">{AGENT_PROFILES[id].name}</span>
        {version && <span className="shrink-0 text-sm text-faint">v{version}</span>}
        <span title={path} className="min-w-0 truncate text-sm text-muted">
          {about}
        </span>
      </p>
      <div className="pl-3.5 empty:hidden">
        <AgentSetup id={id} condition={agent} language={language} />
      </div>
    </li>
  )
}
