// Finds the command-line coding agents that the user has installed. An application that was started from the Dock knows
// nothing of the user's search path, so a login shell is asked for it.

import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'

export type AgentId = 'claude' | 'gemini' | 'codex' | 'cursor'

export interface AgentInfo {
  id: AgentId
  name: string
  found: boolean
  /** Of the executable, when it was found. */
  path?: string
}

/** Antigravity took the place of the Gemini program, whose id it keeps. */
const AGENTS: Record<AgentId, { name: string; executables: string[] }> = {
  claude: { name: 'Claude Code', executables: ['claude'] },
  gemini: { name: 'Antigravity', executables: ['agy', 'gemini'] },
  codex: { name: 'Codex CLI', executables: ['codex'] },
  cursor: { name: 'Cursor Agent', executables: ['cursor-agent'] },
}

const LOGIN_SHELL = '/bin/zsh'
const SHELL_LIMIT_MS = 5000

export function agentDisplayName(id: AgentId): string {
  return AGENTS[id].name
}

export function agentCommand(id: AgentId): string {
  return AGENTS[id].executables[0]!
}

let detected: AgentInfo[] | undefined
let loginPath = ''
let firstLoginPath: Promise<string> | undefined

/** All agents, found or not. What was found once is remembered until somebody asks for a fresh look. */
export async function detectAgents(refresh = false): Promise<AgentInfo[]> {
  if (detected && !refresh) return detected
  const ids = Object.keys(AGENTS) as AgentId[]
  const [path, agents] = await Promise.all([askLoginPath(), Promise.all(ids.map(detectOne))])
  loginPath = path
  detected = agents
  return agents
}

async function detectOne(id: AgentId): Promise<AgentInfo> {
  const { name, executables } = AGENTS[id]
  for (const executable of executables) {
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

/** The search path for programs that Ombrel starts for the user. */
export async function spawnPath(): Promise<string> {
  firstLoginPath ??= askLoginPath().then((path) => {
    loginPath ||= path
    return path
  })
  return searchPath((await firstLoginPath) || loginPath)
}

/** The search path for one agent, which may want what is installed beside it. */
export function agentPath(executable: string): string {
  return searchPath(dirname(executable), loginPath)
}

function searchPath(...first: string[]): string {
  const folders = [...first, process.env.PATH ?? ''].join(':').split(':').filter(Boolean)
  return [...new Set(folders)].join(':')
}

async function askLoginPath(): Promise<string> {
  const path = await askLoginShell('printf %s "$PATH"')
  return path.includes('/') ? path : ''
}

/** What a command prints; empty when it fails, takes too long or there is no such shell. */
async function askLoginShell(command: string): Promise<string> {
  try {
    const limits = { timeout: SHELL_LIMIT_MS, killSignal: 'SIGKILL' } as const
    const { stdout } = await promisify(execFile)(LOGIN_SHELL, ['-lc', command], limits)
    return stdout.trim()
  } catch {
    return ''
  }
}
