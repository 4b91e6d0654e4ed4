// The settings for the coding agents that work for the assistant.

import { AGENT_PROFILES } from '../../../src/shared/agent-profiles.ts'
import type { AssistantSettings } from '../../../src/shared/contract/settings.ts'
import { ASSISTANT_DEFAULTS } from '../../../src/shared/defaults.ts'
import { useAgents } from '../../agents/known-agents.ts'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { ToggleRow } from '../toggle-row.tsx'
import { DetectedAgents } from './detected-agents.tsx'

/**
 * The keys of `policies` are the values that get stored as `quotaPolicy`, since Object.entries
 * makes the options from them. Both languages therefore need the same keys, and their order here
 * is the order in the list.
 */
const TEXTS = {
  en: {
    team: 'Agent team',
    teamMore:
      'Shows the Team pill at the top of Chat: @ a teammate to hand it a task, watch it work on its card, and give it a workspace folder. Off = Ombrel delegates quietly on her own and teammates get no folder.',
    quota: 'When a teammate is out of quota',
    quotaMore: 'What happens to a task you @-ed to a CLI that has hit its own usage limit.',
    policies: {
      switch: 'Hand it to another ready teammate',
      wait: 'Say when it resumes; answer myself meanwhile',
      ask: 'Offer the others as one-tap chips',
    },
    agent: 'Default agent',
    agentMore: 'Which CLI handles delegated tasks. Auto picks the first one found.',
    auto: 'Auto-detect',
    missing: ' (not installed)',
  },
  zh: {
    team: 'Agent 团队',
    teamMore:
      '在聊天顶部显示「队友」：@ 一位队友把活交给它，在卡片上看它做，还可以给它一个工作区文件夹。关掉后 Ombrel 自己悄悄分派，队友没有文件夹。',
    quota: '队友额度用完时',
    quotaMore: '你 @ 的 CLI 到了它自己的用量上限时，这个任务怎么办。',
    policies: {
      switch: '交给另一位空闲的队友',
      wait: '告诉我何时恢复，这期间自己先答',
      ask: '把其他队友列成可点的选项',
    },
    agent: '默认 agent',
    agentMore: '分派的任务由哪个 CLI 来做。自动会选找到的第一个。',
    auto: '自动检测',
    missing: '（未安装）',
  },
}

interface AgentRowsProps {
  /** Null until the settings are loaded. */
  settings: AssistantSettings | null
  /**
   * Gets only the field that the user changed, such as `{ agentTeam: false }`, not the whole
   * settings.
   */
  onChange: (changes: Partial<AssistantSettings>) => void
}

/**
 * Keeps no copy of the settings: each control shows the value passed in and reports a change
 * upwards, and the new value shows once the parent passes it down again.
 */
export function AgentRows({ settings, onChange }: AgentRowsProps) {
  const texts = TEXTS[useLanguage()]
  const agents = useAgents((known) => known.agents) ?? []
  // The defaults only fill the controls until the settings arrive. All three controls are disabled
  // meanwhile, so that nobody changes a value that isn't the stored one.
  const shown = settings ?? ASSISTANT_DEFAULTS
  // Agents that weren't found stay in the list with a note after the name, so one of them can
  // still be chosen as the default.
  const labelOf = ({ id, found }: (typeof agents)[number]) =>
    AGENT_PROFILES[id].name + (found ? '' : texts.missing)
  // If the stored default agent isn't in the list, for instance because the list isn't loaded yet,
  // the last select shows 'auto'. That is only the display: the stored value stays until the user
  // picks another.
  return (
    <>
      <ToggleRow
        title={texts.team}
        subtitle={texts.teamMore}
        checked={shown.agentTeam}
        onChange={(agentTeam) => onChange({ agentTeam })}
        disabled={!settings}
      />
      <SettingRow title={texts.quota} subtitle={texts.quotaMore}>
        <Select
          label={texts.quota}
          value={shown.quotaPolicy}
          options={Object.entries(texts.policies).map(([value, label]) => ({ value, label }))}
          onChange={(quotaPolicy) => onChange({ quotaPolicy })}
          disabled={!settings}
        />
      </SettingRow>
      <SettingRow title={texts.agent} subtitle={texts.agentMore}>
        <Select
          label={texts.agent}
          value={agents.some(({ id }) => id === shown.defaultAgent) ? shown.defaultAgent : 'auto'}
          options={[
            { value: 'auto', label: texts.auto },
            ...agents.map((agent) => ({ value: agent.id as string, label: labelOf(agent) })),
          ]}
          onChange={(defaultAgent) => onChange({ defaultAgent })}
          disabled={!settings}
        />
      </SettingRow>
      <DetectedAgents />
    </>
  )
}
