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
  /** Of the executable, when it was found. */
  path?: string
}

/** In the order in which they are preferred. */
const AGENTS: AgentId[] = ['claude', 'gemini', 'codex', 'cursor']

/** Antigravity is sought before the older Gemini program. */
const executablesOf = (id: AgentId) => [AGENT_PROFILES[id].command, ...(id === 'gemini' ? ['gemini'] : [])]

let detected: AgentInfo[] | undefined

/** All agents, found or not. What was found once is remembered until somebody asks for a fresh look. */
export async function detectAgents(refresh = false): Promise<AgentInfo[]> {
  if (detected && !refresh) return detected
  const [agents] = await Promise.all([Promise.all(AGENTS.map(detectOne)), refreshLoginPath()])
  detected = agents
  return agents
}

async function detectOne(id: AgentId): Promise<AgentInfo> {
  const name = agentDisplayName(id)
  for (const executable of executablesOf(id)) {
    const path = await findExecutable(executable)
    if (path) return { id, name, found: true, path }
  }
  const ownInstall = join(homedir(), '.claude', 'local', 'claude')
  if (id === 'claude' && existsSync(ownInstall)) return { id, name, found: true, path: ownInstall }
  return { id, name, found: false }
}

async function findExecutable(name: string): Promise<string | undefined> {
  const [fromShell = ''] = (await askLoginShell(`command -v ${name}`)).split('\n')
  // An alias or a function answers too, but can't be started.
  if (fromShell.startsWith('/')) return fromShell
  return [join(homedir(), '.local', 'bin'), '/usr/local/bin', '/opt/homebrew/bin']
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))
}
