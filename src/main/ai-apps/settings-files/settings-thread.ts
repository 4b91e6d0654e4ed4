// The thread that reads and changes the settings of other applications. Some have tens of megabytes, which would block the core.

import { record } from '../../../shared/untrusted.ts'
import { readJson } from '../../foundation/read-text.ts'
import { answerCalls } from '../../foundation/thread-calls.ts'
import { addOwnEntry, readOwnEntry, removeOwnEntry } from './own-entry.ts'
import { retireFile } from './retire-file.ts'

const calls = { readOwnEntry, addOwnEntry, removeOwnEntry, retireFile, readClaudeServers }

export type SettingsCalls = typeof calls

answerCalls<SettingsCalls>(calls)

/** Returns all tool servers that Claude Code knows in a project, by name. If one is defined twice, the settings for the project count. */
function readClaudeServers(path: string, project: string): Record<string, unknown> {
  const { mcpServers, projects } = record(readJson(path))
  return { ...record(mcpServers), ...record(record(record(projects)[project]).mcpServers) }
}
