// Claude Code may use those of the user's tool servers that the user has already allowed in Claude Code itself. Its
// permission rules name them as "mcp__<server>" or "mcp__<server>__<tool>".

import { homedir } from 'node:os'
import { join } from 'node:path'
import { record, texts } from '../../../shared/untrusted.ts'
import { inThread } from '../../ai-apps/settings-files/in-thread.ts'
import { readJson } from '../../foundation/read-text.ts'
import { OWN_SERVER } from '../../service/supervision/service-binary.ts'

/** Returns the servers that the user has allowed, by name, and all their rules. */
export async function allowedClaudeServers(): Promise<{ servers: Record<string, unknown>; rules: string[] }> {
  const rules = userPermissions('allow')
  // Claude Code treats the home folder as a project.
  const known = await inThread('readClaudeServers', join(homedir(), '.claude.json'), homedir())
  const allowed = Object.entries(known).filter(
    ([name]) => name !== OWN_SERVER && rulesForServers(rules, [name]).length > 0,
  )
  return { servers: Object.fromEntries(allowed), rules }
}

/** Returns a list of the permissions in the user's settings of Claude Code. */
export function userPermissions(name: 'allow' | 'additionalDirectories'): string[] {
  return ['settings.json', 'settings.local.json'].flatMap((file) => {
    const { permissions } = record(readJson(join(homedir(), '.claude', file)))
    return texts(record(permissions)[name])
  })
}

/** Returns the rules that allow tools of these servers. */
export function rulesForServers(allowRules: string[], names: string[]): string[] {
  return allowRules.filter((rule) =>
    names.some((name) => rule === `mcp__${name}` || rule.startsWith(`mcp__${name}__`)),
  )
}
