// Replaces the programs of macOS that keep the local service running, so that the tests run on any machine. `launchctl` is a
// small script that stores its state in the test's home folder. `pkill` only records that it was called, so that no test ends
// processes that it hasn't started.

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

/** Lets the tests of the file run as on a Mac, each with its own state of launchd. Use it with `useFreshHome`. */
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

/** Returns the calls of these programs since the last time, with "501" for the user's id and "~" for the home folder. */
export function systemCalls(): string[] {
  if (!existsSync(inHome('calls'))) return []
  const calls = readFileSync(inHome('calls'), 'utf8').trimEnd().split('\n')
  rmSync(inHome('calls'))
  return calls.map((call) => call.replace(`/${process.getuid?.()}`, '/501').replaceAll(homedir(), '~'))
}

/** Lets launchd refuse to start the local service from now on. */
export function launchdRefuses(): void {
  writeFileSync(inHome('refuses'), '')
}

function inHome(name: string): string {
  return join(homedir(), 'mac', name)
}
