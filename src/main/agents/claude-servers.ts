// Claude Code may use those of the user's tool servers that the user has already allowed in Claude Code itself. Its
// permission rules name them as "mcp__<server>" or "mcp__<server>__<tool>".

import { record } from '../../shared/untrusted.ts'
import { OWN_SERVER } from '../service/supervision/service-binary.ts'

/**
 * Returns the allowed servers in `~/.claude.json`, by name. If a server is defined twice, the settings for the home
 * folder count, since Claude Code treats it as a project.
 */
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

/** Returns the rules that allow tools of these servers. */
export function rulesForServers(allowRules: string[], names: string[]): string[] {
  return allowRules.filter((rule) =>
    names.some((name) => rule === `mcp__${name}` || rule.startsWith(`mcp__${name}__`)),
  )
}
