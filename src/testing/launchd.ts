// Plays the parts of macOS that keep the local service running, on any machine. launchd is a small script that keeps
// its state in the test's home; `pkill` only notes that it was called, so that no test ends what it didn't start.

import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import { useMac, writeProgram } from './mac.ts'

const LAUNCHCTL = `
case "$1" in
  print) cat "$HOME/mac/loaded" 2>/dev/null || exit 113 ;;
  bootout) rm "$HOME/mac/loaded" 2>/dev/null || exit 3 ;;
  bootstrap)
    if [ -e "$HOME/mac/refuses" ]; then echo 'Bootstrap failed: 5' >&2; exit 5; fi
    printf 'state = running\\n\\tpid = 4321\\n' > "$HOME/mac/loaded" ;;
esac`

/** Every test of the file runs on a Mac with a launchd of its own. Needs a fresh home. */
export function useLaunchd(): void {
  const path = process.env.PATH
  useMac()
  beforeEach(() => {
    const recordCall = 'echo "$(basename "$0") $*" >> "$HOME/mac/calls"'
    writeProgram(inHome('launchctl'), recordCall + LAUNCHCTL)
    writeProgram(inHome('pkill'), recordCall)
    process.env.PATH = `${inHome('')}:${path}`
  })
  afterEach(() => {
    process.env.PATH = path
  })
}

/** What the system was asked since the last look; the user's id reads "501", the home folder "~". */
export function systemCalls(): string[] {
  if (!existsSync(inHome('calls'))) return []
  const calls = readFileSync(inHome('calls'), 'utf8').trimEnd().split('\n')
  rmSync(inHome('calls'))
  return calls.map((call) => call.replace(`/${process.getuid?.()}`, '/501').replaceAll(homedir(), '~'))
}

export function launchdRefuses(): void {
  writeFileSync(inHome('refuses'), '')
}

function inHome(name: string): string {
  return join(homedir(), 'mac', name)
}
