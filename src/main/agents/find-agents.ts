// Finds the command-line coding agents that the user has installed.

import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { AGENT_PROFILES, type AgentId, agentDisplayName } from '../../shared/agent-profiles.ts'
import { askLoginShell, refreshLoginPath } from '../foundation/system/search-path.ts'

export interface AgentInfo {
  id: AgentId
  name: string
  found: boolean
  /** The path of the program, if it was found. */
  path?: string
}

/** The agents in order of preference. */
const AGENTS: AgentId[] = ['claude', 'gemini', 'codex', 'cursor']

/** Antigravity has replaced the Gemini program, which is only used if Antigravity isn't installed. */
const executablesOf = (id: AgentId) => [AGENT_PROFILES[id].command, ...(id === 'gemini' ? ['gemini'] : [])]

let detected: AgentInfo[] | undefined

/**
 * Returns all agents, including those that are not installed. The result is remembered until the next call with
 * `refresh`, or until the user has removed or moved one of the programs.
 */
export async function detectAgents(refresh = false): Promise<AgentInfo[]> {
  const areThere = detected?.every(({ path }) => !path || existsSync(path))
  if (detected && areThere && !refresh) return detected
  const [agents] = await Promise.all([Promise.all(AGENTS.map(detectOne)), refreshLoginPath()])
  detected = agents
  return agents
}

/** Whether any agent is installed, as far as that is known without searching again. */
export function hasAnyAgent(): boolean {
  return detected?.some(({ found }) => found) ?? false
}

async function detectOne(id: AgentId): Promise<AgentInfo> {
  const name = agentDisplayName(id)
  for (const executable of executablesOf(id)) {
    const path = await findExecutable(executable)
    if (path) return { id, name, found: true, path }
  }
  const ownInstall = join(homedir(), '.claude', 'local', 'claude')
  if (id === 'claude' && !givenFolder() && existsSync(ownInstall)) {
    return { id, name, found: true, path: ownInstall }
  }
  return { id, name, found: false }
}

/** A folder that the environment names. Agents are then looked for only there, so that the user's own are left alone. */
const givenFolder = () => process.env.OMBREL_AGENTS

async function findExecutable(name: string): Promise<string | undefined> {
  const given = givenFolder()
  if (given) return [join(given, name)].find((path) => existsSync(path))
  const [fromShell = ''] = (await askLoginShell(`command -v ${name}`)).split('\n')
  // For an alias or a function of the shell, the answer isn't a path, and it can't be started.
  if (fromShell.startsWith('/')) return fromShell
  return [join(homedir(), '.local', 'bin'), '/usr/local/bin', '/opt/homebrew/bin']
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))
}
