// What becomes of a meeting's loops when the user changes the meeting.

import { closeLoop, isUnsettled, reopenLoop } from './close-loop.ts'
import { changeLedger } from './ledger.ts'

/** Stands in the ledger, and tells which loops come back with their action item. */
const TICKED = 'ticked off on the meeting page'

/** Closes the loop of a ticked action item. Reopening the item brings back what its tick has closed, and nothing else. */
export function followTick(meetingId: string, actionKey: string, isTicked: boolean): void {
  changeLedger(({ loops }) => {
    for (const loop of loops) {
      const { status, closedWhy, links = {} } = loop
      if (links.meetingId !== meetingId || links.actionKey !== actionKey) continue
      if (isTicked && isUnsettled(loop)) closeLoop(loop, 'done', TICKED)
      if (!isTicked && status === 'done' && closedWhy === TICKED) reopenLoop(loop)
    }
  })
}

/** Action items are known by their words: those that got new ones have new keys. */
export function followRewording(meetingId: string, keys: Map<string, string>): void {
  changeLedger(({ loops }) => {
    for (const { links } of loops) {
      if (links?.meetingId === meetingId && links.actionKey)
        links.actionKey = keys.get(links.actionKey) ?? links.actionKey
    }
  })
}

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
