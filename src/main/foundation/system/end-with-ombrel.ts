// Ends programs that Ombrel has started for the user when Ombrel itself ends, even if it crashes or is killed. A small
// program watches for that: a pipe that only Ombrel holds open tells it.

import { type ChildProcess, spawn } from 'node:child_process'

/** Reads "+ <group>" and "- <group>" until the pipe closes, and then ends the groups that are left. */
const WATCHER = `
trap '' HUP INT TERM
groups=
while read -r sign group; do
  rest=
  for known in $groups; do
    [ "$known" = "$group" ] || rest="$rest $known"
  done
  [ "$sign" = + ] && rest="$rest $group"
  groups=$rest
done
[ -n "$groups" ] || exit 0
# Most programs end by themselves when their input closes, and may be storing something until then.
sleep 1
for group in $groups; do kill -s TERM -- "-$group"; done
sleep 2
for group in $groups; do kill -s KILL -- "-$group"; done
`

let watcher: ChildProcess | undefined

/**
 * Ends this process group, which Ombrel has just started, with Ombrel. The returned function is to be called once the
 * group has ended.
 */
export function endWithOmbrel(group: number): () => void {
  tell(`+ ${group}`)
  return () => tell(`- ${group}`)
}

function tell(line: string): void {
  watcher ??= startWatcher()
  watcher.stdin?.write(`${line}\n`)
}

function startWatcher(): ChildProcess {
  // A group of its own, so that Control+C in a terminal doesn't end the watcher before Ombrel.
  const started = spawn('/bin/sh', ['-c', WATCHER], { detached: true, stdio: ['pipe', 'ignore', 'ignore'] })
  started.on('error', (error) => console.warn('[programs] nothing watches for the end of Ombrel:', error))
  started.on('exit', () => {
    watcher = undefined
  })
  started.stdin.on('error', () => {})
  started.unref()
  // Neither the program nor the pipe to it may keep Ombrel running.
  ;(started.stdin as unknown as { unref?(): void }).unref?.()
  return started
}
