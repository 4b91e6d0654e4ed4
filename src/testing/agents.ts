import { existsSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, vi } from 'vitest'
import { writeProgram } from './mac.ts'

// Other tests find no agents at all.
beforeEach(() => void vi.stubEnv('OMBREL_AGENTS', undefined))

/** Installs a shell script as a command-line agent. Use it with `useFreshHome`. */
export function writeAgent(command: string, script: string): void {
  writeProgram(join(homedir(), '.local/bin', command), script)
  // Ombrel also asks the login shell for agents, which must not find the developer's own ones first.
  writeFileSync(join(homedir(), '.zprofile'), 'PATH="$HOME/.local/bin:$PATH"\n')
}

/** Whether the developer has installed this agent in a folder that Ombrel always searches. */
export function isReallyInstalled(command: string): boolean {
  return ['/usr/local/bin', '/opt/homebrew/bin'].some((folder) => existsSync(join(folder, command)))
}
