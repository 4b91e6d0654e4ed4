// The text of the memory that says what the user's coding agents can do: an introduction, then a block for each agent.

import { type AgentId, agentDisplayName, isAgentId } from '../../shared/agent-profiles.ts'
import { clip, inOneLine } from '../../shared/text.ts'
import type { Capability } from '../agents/skills/scan-skills.ts'

const MOST_CHARS = 1800
const DESCRIPTION_CHARS = 70
const LONGEST_NAME = 60

const INTRODUCTION =
  "What the AI agents on this Mac can do. When a request needs one of these skills or tools, because it names it or asks for what it does, hand it to that agent with delegate_to_agent (agent: the id in brackets) instead of saying that it can't be found or done."

interface AgentSkillsText {
  description: string
  body: string
  aliases: string[]
}

/** Returns null if the agents can do nothing special. */
export function agentSkillsDoc(capabilities: readonly Capability[]): AgentSkillsText | null {
  const agents = [...new Set(capabilities.flatMap((capability) => capability.agents))]
  if (agents.length === 0) return null
  const blocks = agents.map((agent) => [
    `${agentDisplayName(agent)} [${agent}]`,
    ...capabilities.filter((capability) => capability.agents.includes(agent)).map(lineFor),
  ])
  const counts = blocks.map((block, at) => `${agentDisplayName(agents[at]!)} (${block.length - 1})`)
  return {
    description: clip(`What your AI agents can do: ${counts.join(', ')}`, 200),
    body: shortened(blocks),
    aliases: ['agent skills', 'agents', ...agents.map(agentDisplayName)],
  }
}

function lineFor({ kind, name, description }: Capability): string {
  const about = description && `: ${clip(inOneLine(description), DESCRIPTION_CHARS)}`
  return `- ${clip(inOneLine(name), LONGEST_NAME)}${kind === 'mcp' ? ' (tool)' : ''}${about}`
}

/** The last entries of the longest list are left out first, since these are used least. */
function shortened(blocks: string[][]): string {
  const text = () => [INTRODUCTION, ...blocks.map((block) => block.join('\n'))].join('\n\n')
  while (text().length > MOST_CHARS) {
    blocks.reduce((longest, block) => (block.length > longest.length ? block : longest)).pop()
  }
  return text()
}

interface AgentBlock {
  agent: AgentId
  entries: { name: string; line: string }[]
}

/** Returns the name in a line such as "- lumo (tool): Data"; empty for any other line. */
function nameIn(line: string): string {
  const [entry = ''] = line.startsWith('- ') ? line.slice(2).split(': ', 1) : []
  return entry.trim().replace(/ \(tool\)$/, '')
}

/** The user may have changed the text, so what isn't understood is left out. */
function readBlocks(body: string): AgentBlock[] {
  return body.split('\n\n').flatMap((block) => {
    const [heading = '', ...lines] = block.split('\n')
    const agent = /\[(\w+)\]\s*$/.exec(heading.slice(-20))?.[1]
    if (!isAgentId(agent)) return []
    const entries = lines.flatMap((line) => {
      const name = nameIn(line)
      return name ? [{ name, line }] : []
    })
    return entries.length > 0 ? [{ agent, entries }] : []
  })
}

/** Leaves out what Ombrel can do by itself. `covered` has the keys of that. */
export function withoutCovered(body: string, covered: ReadonlySet<string>): AgentBlock[] {
  return readBlocks(body)
    .map(({ agent, entries }) => ({
      agent,
      entries: entries.filter(({ name }) => !covered.has(capKey(name))),
    }))
    .filter(({ entries }) => entries.length > 0)
}

/** Returns the first agent that has a skill or tool server of this name. */
export function agentHaving(body: string, name: string): AgentId | undefined {
  const key = capKey(name)
  return readBlocks(body).find(({ entries }) =>
    entries.some((entry) => key !== '' && capKey(entry.name) === key),
  )?.agent
}

/** Returns the same for names such as "Notion" and "notion-mcp". */
export function capKey(name: string): string {
  const words = name.toLowerCase().split(/[^\p{L}\p{N}]+/u)
  return words.filter((word) => word !== 'mcp' && word !== 'server').join('')
}
