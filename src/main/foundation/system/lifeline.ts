// Ends programs that work for Ombrel when Ombrel itself ends, even if it crashes. A small shell waits for that beside them:
// its input is open as long as Ombrel runs.

import { spawn } from 'node:child_process'

/** What is still running after this time is killed. */
const GRACE_TENTHS = 50

/**
 * Programs can leave the group, as browsers and shells do. They are found by their parents, and so before anything has ended: after
 * that, nobody can tell who has started them.
 */
const FIND_OTHERS = `
{ parent[$1] = $2; if ($3 == group) known[$1] = 1 }
END {
  do {
    found = 0
    for (id in parent) if (!(id in known) && (parent[id] in known)) { known[id] = found = 1; print id }
  } while (found)
}`

const WAIT_AND_END = `
group=$1
read -r _
others=$(ps -A -o pid= -o ppid= -o pgid= | awk -v group="$group" "$3")
signal() {
  left=1
  for id in "-$group" $others; do kill -s "$1" -- "$id" 2>/dev/null && left=0; done
  return $left
}
sleep "$2"
signal TERM || exit
tenths=0
while [ $tenths -lt ${GRACE_TENTHS} ] && signal 0; do
  sleep 0.1
  tenths=$((tenths + 1))
done
signal KILL`

/**
 * Ties a process group to Ombrel, with all that its programs have started. To be released once the group has ended,
 * since its number may be used again. Programs that notice by themselves that Ombrel has ended may get some seconds to
 * store what they are working on.
 */
export function tieToOmbrel(group: number, graceSeconds = 0): { release(): void } {
  const watcher = spawn(
    '/bin/sh',
    ['-c', WAIT_AND_END, 'sh', String(group), String(graceSeconds), FIND_OTHERS],
    {
      // Otherwise a signal from the terminal would also end the watcher.
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    },
  )
  // Programs can work without a watcher.
  watcher.on('error', (error) => console.warn(`[programs] no watcher for group ${group}: ${error.message}`))
  watcher.unref()
  return { release: () => void watcher.kill('SIGKILL') }
}
