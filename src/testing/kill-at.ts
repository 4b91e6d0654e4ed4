import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const CHANGING = [
  ...(['writeFileSync', 'copyFileSync', 'renameSync', 'unlinkSync', 'rmSync', 'rmdirSync'] as const),
  ...(['mkdirSync', 'symlinkSync', 'linkSync', 'chmodSync', 'utimesSync'] as const),
]

/**
 * Does some synchronous work as if the process were killed when it changes the disk for the `moment`th time: a file that it was
 * writing is half written, and nothing else changes. Returns false if the work had ended before.
 */
export function killAt(moment: number, work: () => void): boolean {
  const disk = watchDisk(moment)
  try {
    work()
  } catch (error) {
    if (disk.changes() < moment) throw error
  } finally {
    disk.release()
  }
  return disk.changes() >= moment
}

/** Counts the changes of the disk until `release` is called. The `moment`th one fails halfway, and all that follow fail too. */
export function watchDisk(moment: number): { changes(): number; release(): void } {
  const originals = CHANGING.map((name) => [name, fs[name]] as const)
  let changes = 0
  for (const [name, original] of originals) {
    const change = original as (...given: unknown[]) => unknown
    Object.assign(fs, {
      [name](...given: unknown[]) {
        changes++
        if (changes < moment) return change(...given)
        if (changes === moment && name === 'writeFileSync') change(given[0], halfOf(given[1]), given[2])
        throw new Error('killed')
      },
    })
  }
  syncBuiltinESMExports()
  return {
    changes: () => changes,
    release() {
      Object.assign(fs, Object.fromEntries(originals))
      syncBuiltinESMExports()
    },
  }
}

function halfOf(content: unknown): unknown {
  const whole = content as string | Uint8Array
  return whole.slice(0, whole.length / 2)
}

/** Does some synchronous work, and `deed` right before that changes the disk for the `moment`th time, as another program may. */
export function meanwhileAt(moment: number, deed: () => void, work: () => void): void {
  const originals = CHANGING.map((name) => [name, fs[name]] as const)
  const release = () => {
    Object.assign(fs, Object.fromEntries(originals))
    syncBuiltinESMExports()
  }
  let changes = 0
  for (const [name, original] of originals) {
    Object.assign(fs, {
      [name](...given: unknown[]) {
        if (++changes === moment) {
          release()
          deed()
        }
        return (original as (...given: unknown[]) => unknown)(...given)
      },
    })
  }
  syncBuiltinESMExports()
  try {
    work()
  } finally {
    release()
  }
}
