// The user's own list of what check-ins watch. They may edit the file.

import { existsSync } from 'node:fs'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readTextFile } from '../../foundation/read-text.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'

const FIRST = `# Heartbeat checklist
Ombrel reads this file at every check-in (twice a working day) and acts on
it quietly — it only messages you when something actually needs you.
Edit freely; keep items small and stable.
- Anything overdue or due within the next hour? Nudge me once.
- A meeting starting soon that has open prep items? Point them out.
- Sticky to-dos that have been sitting for days? Gentle reminder, max one.
`
/** Earlier versions wrote the same list with other words. */
const EARLIER = FIRST.replace(
  'at every check-in (twice a working day)',
  'on every heartbeat (about twice an hour)',
)

const path = () => dataPath('HEARTBEAT.md')

export function writeFirstChecklist(): void {
  if (existsSync(path())) return
  tryOrLog('[heartbeat] no checklist could be written', () => writeFileAtomicSync(path(), FIRST))
}

/** Empty if the file is missing or can't be read. */
export function readChecklist(): string {
  try {
    return readTextFile(path()).trim()
  } catch {
    return ''
  }
}

/** Whether the user has added wishes of their own. */
export function hasOwnWishes(checklist: string): boolean {
  return !['', FIRST.trim(), EARLIER.trim()].includes(checklist)
}
