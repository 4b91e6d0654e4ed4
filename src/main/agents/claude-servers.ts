// Which of the user's own tool servers a Claude Code run may use: those that the user already allowed Claude to use.

import { record } from '../../shared/untrusted.ts'
import { OWN_SERVER } from '../service/supervision/service-binary.ts'

/** The allowed servers in `~/.claude.json`, by name; those of the home folder's project win over general ones. */
export function usableClaudeServers(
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

export function rulesForServers(allowRules: string[], names: string[]): string[] {
  return allowRules.filter((rule) =>
    names.some((name) => rule === `mcp__${name}` || rule.startsWith(`mcp__${name}__`)),
  )
}
