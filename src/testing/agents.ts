import { existsSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { writeProgram } from './mac.ts'

/** Installs a shell script as a command-line agent. Needs a fresh home. */
export function writeAgent(command: string, script: string): void {
  writeProgram(join(homedir(), '.local/bin', command), script)
  // Where there is a login shell to ask, it must not find the developer's own agents first.
  writeFileSync(join(homedir(), '.zprofile'), 'PATH="$HOME/.local/bin:$PATH"\n')
}

/** Whether this machine has an agent of its own in a place that every search looks at. */
export function isReallyInstalled(command: string): boolean {
  return ['/usr/local/bin', '/opt/homebrew/bin'].some((folder) => existsSync(join(folder, command)))
}
