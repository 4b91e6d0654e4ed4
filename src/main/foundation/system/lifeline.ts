// Ends programs that work for Ombrel when Ombrel itself ends, even if it crashes. A small shell waits for that beside them:
// its input is open as long as Ombrel runs.

import { spawn } from 'node:child_process'

/** What is still running after this time is killed. */
const GRACE_TENTHS = 50

const WAIT_AND_END = `
read -r _
sleep "$2"
kill -s TERM -- "-$1" 2>/dev/null || exit
tenths=0
while [ $tenths -lt ${GRACE_TENTHS} ] && kill -s 0 -- "-$1" 2>/dev/null; do
  sleep 0.1
  tenths=$((tenths + 1))
done
kill -s KILL -- "-$1" 2>/dev/null`

/**
 * Ties a process group to Ombrel. To be released once the group has ended, since its number may be used again. Programs
 * that notice by themselves that Ombrel has ended may get some seconds to store what they are at.
 */
export function tieToOmbrel(group: number, graceSeconds = 0): { release(): void } {
  const watcher = spawn('/bin/sh', ['-c', WAIT_AND_END, 'sh', String(group), String(graceSeconds)], {
    // Otherwise a signal from the terminal would also end the watcher.
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  // Programs can work without a watcher.
  watcher.on('error', (error) => console.warn(`[programs] no watcher for group ${group}: ${error.message}`))
  watcher.unref()
  return { release: () => void watcher.kill('SIGKILL') }
}
