/*
 * Shows a settings row with the coding agents that a shared store knows about, each on a line with
 * its state, name, version and a short description. Mounting the row starts the following of
 * agents, and the row then draws whatever list the store holds. While there is no list, only the
 * detecting text and the button to check again appear. Each line passes its agent on to the setup
 * help, whose wrapper disappears when that help renders nothing.
 */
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
      'With each task, an agent gets memories, titles of meetings and open commitments, and it can read your meetings and Knowledge. Claude Code and Codex also get each meeting to write its summary, even with “Agent team” off; starting Ombrel with OMBREL_FINALIZE_NO_CLI=1 prevents that. With a language model on your own machine, agents get nothing unless you ask for one.',
    missing: 'not installed',
  },
  zh: {
    title: `${THIS_MAC.zh}上找到的`,
    detecting: '检测中…',
    summaries:
      'Agent 接到任务时，也会收到记忆、会议标题和未完成的承诺，还能读你的会议和知识库。Claude Code 和 Codex 还会收到每场会议的内容来写纪要，关掉「Agent 团队」也一样；启动 Ombrel 时设置 OMBREL_FINALIZE_NO_CLI=1，就不会交给它们。使用你自己电脑上的语言模型时，只有你点名或选中的 Agent 才会收到内容。',
    missing: '未安装',
  },
}

/** The coding agents that Ombrel has found, with help for those that can't work yet. */
export function DetectedAgents() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Tested for being present and not for its length: an empty array still counts as a finished
  // search, so it switches the subtitle from the detecting text to the summaries text.
  const agents = useAgents((known) => known.agents)
  // The empty dependency list starts this once per mount. The function is handed over directly, so
  // whatever it returns is what React uses as the cleanup on unmount; wrapping it in a block body
  // would lose that.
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
  // For an agent that was found, `||` lets an empty state line fall through to the path, which
  // `??` would not do. An agent that wasn't found gets the missing text, whatever its state line
  // would say.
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
