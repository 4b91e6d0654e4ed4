// Tells the model which skills the user's coding agents have that Ombrel lacks, so that it hands them such a request.

import { agentDisplayName } from '../../../shared/agent-profiles.ts'
import { GOOGLE_SERVICES, type GoogleService } from '../../../shared/google-services.ts'
import { inTime } from '../../../shared/in-time.ts'
import { enabledConfigs } from '../../connections/server-list.ts'
import { isPlainToolName } from '../../connections/tool-kind.ts'
import { readSetting } from '../../foundation/settings.ts'
import { workspaceStatus } from '../../google/workspace-status.ts'
import { agentSkillsBody } from '../../memory/agent-skills.ts'
import { capKey, withoutCovered } from '../../memory/agent-skills-text.ts'
import { installedSkillsNow } from '../../service/skills.ts'

/**
 * Only names, and none that could be a sentence, since this stands in every request: strangers may have written the skills.
 * discover_skills shows all of them with their descriptions.
 */
export async function agentsLine(): Promise<string> {
  const items = (await agentsOwnSkills()).flatMap(({ agent, entries }) => {
    const names = entries.map(({ name }) => name).filter(isPlainToolName)
    return names.length > 0 ? [`${agentDisplayName(agent)} [${agent}]: ${names.join(', ')}`] : []
  })
  if (items.length === 0) return ''
  return `Skills and tools that only your agents have — for a request that needs one, call delegate_to_agent with the id in brackets; discover_skills says what they are for: ${items.join(' · ')}`
}

/** An addition to the list of skills; empty if there is nothing to add. */
export async function agentSkillsBlock(): Promise<string> {
  const blocks = await agentsOwnSkills()
  if (blocks.length === 0) return ''
  const texts = blocks.map(({ agent, entries }) =>
    [`${agentDisplayName(agent)} [${agent}]`, ...entries.map(({ line }) => line)].join('\n'),
  )
  return `\n\nSKILLS OF YOUR AGENTS (never call them yourself: hand the request over with delegate_to_agent, with the id in brackets as agent):\n${texts.join('\n')}`
}

async function agentsOwnSkills(): Promise<ReturnType<typeof withoutCovered>> {
  const body = agentSkillsBody()
  return body ? withoutCovered(body, await ombrelCovered()) : []
}

const PATIENCE_MS = 2000

/** Other names under which agents have the services of Google. */
const GOOGLE_NAMES: Record<GoogleService, string[]> = {
  gmail: ['google mail', 'gws', 'google workspace'],
  calendar: ['gcal'],
  drive: ['gdrive'],
  docs: ['gdocs'],
  sheets: ['gsheets'],
}

/** Returns the keys of what Ombrel can do by itself. What can't be asked in time doesn't count. */
async function ombrelCovered(): Promise<Set<string>> {
  const off = readSetting('disabledSkills')
  const skills = (await inTime(PATIENCE_MS, installedSkillsNow())) ?? []
  const usable = skills.filter(({ id, status }) => id !== 'gws' && status === 'ready' && !off.includes(id))
  const names = [...usable, ...enabledConfigs()].flatMap(({ id, name }) => [id, name])
  const { signedIn, services } = workspaceStatus()
  if (signedIn && !off.includes('gws')) {
    names.push(...services.flatMap((service) => [GOOGLE_SERVICES[service], ...GOOGLE_NAMES[service]]))
  }
  return new Set(names.map(capKey).filter(Boolean))
}
