// A turn of the assistant in which the stand-ins for the coding agents work in a folder.

import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, vi } from 'vitest'
import { agentsEnvironment } from '../../stand-ins/testing.ts'
import { detectAgents } from '../main/agents/find-agents.ts'
import { speaking } from '../main/assistant/conversation/speaking.ts'
import type { AgentTurn } from '../main/turns/agent-turn.ts'
import { createWorkspace } from '../main/workspaces/workspaces.ts'

export const siteFolder = () => join(homedir(), 'site')

/** Installs the agents, and makes a workspace "Site" with one file. Use it with `useFreshHome`. */
export function useAgents(): void {
  beforeEach(async () => {
    for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
    for (const [name, value] of Object.entries(agentsEnvironment)) vi.stubEnv(name, value)
    mkdirSync(siteFolder())
    writeFileSync(join(siteFolder(), 'a.txt'), 'one')
    await detectAgents(true)
  })
}

/** `statuses` are what the user was shown during the turn. */
export function agentTurn(
  fields: Partial<AgentTurn> = {},
): AgentTurn & { cancel(): void; statuses: string[] } {
  const cancelled = new AbortController()
  const statuses: string[] = []
  return {
    signal: cancelled.signal,
    cancel: () => cancelled.abort(new Error('Cancelled.')),
    setStatus: (status) => void statuses.push(status),
    statuses,
    asked: 'Tidy up',
    history: [],
    files: [],
    workspace: createWorkspace({ path: siteFolder(), name: 'Site', level: 'edit' }),
    ...speaking(fields.language ?? 'other'),
    ...fields,
  }
}
