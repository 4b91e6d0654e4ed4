// The coding agents that Ombrel can hand work to.

export type AgentId = 'claude' | 'gemini' | 'codex' | 'cursor'

/** Antigravity took the place of the Gemini program, whose id it keeps. */
const NAMES: Record<AgentId, string> = {
  claude: 'Claude Code',
  gemini: 'Antigravity',
  codex: 'Codex CLI',
  cursor: 'Cursor Agent',
}

export function agentDisplayName(id: AgentId): string {
  return NAMES[id]
}
