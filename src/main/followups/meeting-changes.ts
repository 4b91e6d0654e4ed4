// What becomes of a meeting's loops when the meeting changes.

import { changeLedger } from './ledger.ts'

/** A deleted meeting takes the loops with it that only it speaks of. */
export function meetingGone(id: string): void {
  const key = `meeting:${id}`
  changeLedger((ledger) => {
    delete ledger.mined[id]
    ledger.loops = ledger.loops.filter((loop) => {
      const isCiting = loop.evidence.some((row) => row.key === key)
      if (isCiting) loop.evidence = loop.evidence.filter((row) => row.key !== key)
      return !isCiting || loop.evidence.length > 0
    })
    for (const loop of ledger.loops) {
      if (loop.links?.meetingId !== id) continue
      if (loop.links.todoId) loop.links = { todoId: loop.links.todoId }
      else delete loop.links
    }
  })
}
