// Finds out what the user's coding agents can do: their skills, and the tool servers that they may use.

import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import { excerpt } from '../../../shared/text.ts'
import { record, texts } from '../../../shared/untrusted.ts'
import { readTomlLines } from '../../ai-apps/settings-files/toml-lines.ts'
import { entriesOf, foldersIn } from '../../foundation/read-folder.ts'
import { readJson } from '../../foundation/read-text.ts'
import { OWN_SERVER } from '../../service/supervision/service-binary.ts'
import { allowedClaudeServers } from '../limits/claude-servers.ts'
import { codexSettings } from '../reader-agent.ts'
import { type ClaudeUsage, skillKey } from './claude-usage.ts'
import { skillsOf } from './skill-files.ts'

/** A skill, or a tool server ("mcp"). */
export interface Capability {
  kind: 'skill' | 'mcp'
  name: string
  description: string
  agents: AgentId[]
  /** When a skill was added last; 0 if that is unknown. */
  addedAt: number
}

const LONGEST_DESCRIPTION = 300
const NEW_MS = 14 * 24 * 60 * 60_000

/** What several agents have is listed once. Ombrel's own server and skill are left out. */
export async function scanAgentCapabilities(agents: readonly AgentId[]): Promise<Capability[]> {
  const found = new Map<string, Capability>()
  function add(agent: AgentId, { kind, name, description, addedAt }: Omit<Capability, 'agents'>): void {
    const key = `${kind} ${name.toLowerCase()}`
    if (!name || name.toLowerCase() === OWN_SERVER) return
    const known = found.get(key) ?? { kind, name, description: '', agents: [], addedAt: 0 }
    known.description ||= excerpt(description, 0, LONGEST_DESCRIPTION)
    known.addedAt = Math.max(known.addedAt, addedAt)
    if (!known.agents.includes(agent)) known.agents.push(agent)
    found.set(key, known)
  }
  for (const agent of agents) {
    for (const skill of await skillsOf(agent)) add(agent, { kind: 'skill', ...skill })
    for (const [name, description] of await serversOf(agent)) {
      add(agent, { kind: 'mcp', name: name.trim(), description, addedAt: 0 })
    }
  }
  return [...found.values()]
}

type Server = [name: string, description: string]

const SERVER = 'MCP server'

async function serversOf(agent: AgentId): Promise<Server[]> {
  if (agent === 'claude') return described((await allowedClaudeServers()).servers)
  if (agent === 'cursor')
    return described(record(readJson(join(homedir(), '.cursor', 'mcp.json'))).mcpServers)
  return agent === 'codex' ? codexServers() : antigravityServers()
}

const described = (servers: unknown) =>
  Object.entries(record(servers)).map(([name, config]): Server => [name, serverHint(config)])

/** The name of a package or the path of a program, but no option, address or setting such as "TOKEN=…". */
const PACKAGE = /^[\w@./~][\w@./~+-]*$/
const SECRET_OPTION = /^-.*(?:key|token|secret|pass|auth|credential)[^=]*$/i

/** Tells what is known of a server without asking it. Arguments may contain secrets, so only the name of a package is shown. */
function serverHint(config: unknown): string {
  const { url, command, args } = record(config)
  if (typeof url === 'string') return URL.canParse(url) ? `${SERVER} at ${new URL(url).host}` : SERVER
  if (typeof command !== 'string') return SERVER
  const given = texts(args).find(
    (argument, at, all) => PACKAGE.test(argument) && !SECRET_OPTION.test(all[at - 1] ?? ''),
  )
  return `${SERVER} (${[command, ...(given ? [given] : [])].map((path) => basename(path)).join(' ')})`
}

function codexServers(): Server[] {
  const paths = readTomlLines(codexSettings()).lines.map(({ header }) => header?.path ?? [])
  return paths.flatMap(([table, name, ...rest]) =>
    table === 'mcp_servers' && name && rest.length === 0 ? [[name, SERVER] as Server] : [],
  )
}

const MOST_TOOLS = 8

function antigravityServers(): Server[] {
  const folder = join(homedir(), '.gemini', 'antigravity-cli')
  const { allow } = record(record(readJson(join(folder, 'settings.json'))).permissions)
  const allowed = new Set(texts(allow).map((rule) => /^mcp\(([^/)]+)/.exec(rule)?.[1]))
  return foldersIn(join(folder, 'mcp'))
    .filter((name) => allowed.has(name))
    .map((name) => {
      const files = entriesOf(join(folder, 'mcp', name)).filter((file) => file.name.endsWith('.json'))
      const tools = files.slice(0, MOST_TOOLS).map((file) => basename(file.name, '.json'))
      return [name, tools.length > 0 ? `${SERVER} with ${tools.join(', ')}` : SERVER]
    })
}

/**
 * Leaves out the skills that only Claude Code has and that nobody uses, unless they are new. What is used most comes first. Of the
 * other agents, nobody knows what they use.
 */
export function keepActive(capabilities: readonly Capability[], usage: ClaudeUsage): Capability[] {
  const daysUsed = ({ kind, name }: Capability) => usage[kind].get(skillKey(name)) ?? 0
  const isActive = (capability: Capability) =>
    capability.kind === 'mcp' ||
    capability.agents.some((agent) => agent !== 'claude') ||
    daysUsed(capability) > 0 ||
    Date.now() - capability.addedAt < NEW_MS
  return capabilities.filter(isActive).sort((one, other) => daysUsed(other) - daysUsed(one))
}
