// Claude Code may use those of the user's tool servers that the user has already allowed in Claude Code itself. Its
// permission rules name them as "mcp__<server>" or "mcp__<server>__<tool>".

import { homedir } from 'node:os'
import { join } from 'node:path'
import { record, texts } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'
import { OWN_SERVER } from '../service/supervision/service-binary.ts'

/** Returns the servers that the user has allowed, and all rules of theirs. */
export function allowedClaudeServers(): { servers: Record<string, unknown>; rules: string[] } {
  const home = homedir()
  const rules = userPermissions('allow')
  return { servers: usableClaudeServers(readJson(join(home, '.claude.json')), rules, home), rules }
}

/** Returns a list of the permissions in the user's settings of Claude Code. */
export function userPermissions(name: 'allow' | 'additionalDirectories'): string[] {
  return ['settings.json', 'settings.local.json'].flatMap((file) => {
    const { permissions } = record(readJson(join(homedir(), '.claude', file)))
    return texts(record(permissions)[name])
  })
}

/**
 * Returns the allowed servers in `~/.claude.json`, by name. If a server is defined twice, the settings for the home
 * folder count, since Claude Code treats it as a project.
 */
function usableClaudeServers(
  claudeJson: unknown,
  allowRules: string[],
  home: string,
): Record<string, unknown> {
  const { mcpServers, projects } = record(claudeJson)
  const defined = { ...record(mcpServers), ...record(record(record(projects)[home]).mcpServers) }
  const usable = Object.entries(defined).filter(
    ([name]) => name !== OWN_SERVER && rulesForServers(allowRules, [name]).length > 0,
  )
  return Object.fromEntries(usable)
}

/** Returns the rules that allow tools of these servers. */
export function rulesForServers(allowRules: string[], names: string[]): string[] {
  return allowRules.filter((rule) =>
    names.some((name) => rule === `mcp__${name}` || rule.startsWith(`mcp__${name}__`)),
  )
}
