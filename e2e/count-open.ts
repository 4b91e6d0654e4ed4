// Loaded before the application. On a signal it counts what the application holds open and has left on the disk, and writes
// the counts to a file.

import { createHook } from 'node:async_hooks'
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

const KINDS = [
  'Timeout',
  'PROCESSWRAP',
  'PIPEWRAP',
  'TCPWRAP',
  'TCPSERVERWRAP',
  'WORKER',
  'FSEVENTWRAP',
  'STATWATCHER',
]

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')
const open = new Map<number, string>()
createHook({
  init: (id, kind) => void (KINDS.includes(kind) && open.set(id, kind)),
  destroy: (id) => void open.delete(id),
}).enable()

// So that temporary files are counted too.
process.env.TMPDIR = mkdtempSync(join(homedir(), 'tmp-'))

process.on('SIGUSR2', () => {
  collectGarbage()
  // The hook hears of collected resources a moment later.
  setTimeout(() => {
    const files = readdirSync(homedir(), { recursive: true }) as string[]
    const counts: Record<string, number> = {
      'open files': readdirSync('/dev/fd').length,
      // The model for searches is downloaded once, a while after the start.
      'files on the disk': files.filter((path) => !path.includes('.ombrel/models')).length,
    }
    for (const kind of open.values()) counts[kind] = (counts[kind] ?? 0) + 1
    writeFileSync(join(homedir(), 'open.json'), JSON.stringify(counts))
  }, 100)
})
