// Keeps the open loops of a meeting in line with it when the user ticks its action items, rewords them or deletes the
// meeting.

import { closeLoop, isUnsettled, reopenLoop } from './close-loop.ts'
import { changeLedger } from './ledger.ts'

/**
 * The reason that is stored with a loop. Only loops that were closed for this reason are opened again with their item.
 */
const TICKED = 'ticked off on the meeting page'

/** Closes the loop of an action item that was ticked, or opens it again when the tick was removed. */
export function closeTickedLoop(meetingId: string, actionKey: string, isTicked: boolean): void {
  changeLedger(({ loops }) => {
    for (const loop of loops) {
      const { status, closedWhy, links = {} } = loop
      if (links.meetingId !== meetingId || links.actionKey !== actionKey) continue
      if (isTicked && isUnsettled(loop)) closeLoop(loop, 'done', TICKED)
      if (!isTicked && status === 'done' && closedWhy === TICKED) reopenLoop(loop)
    }
  })
}

/**
 * Updates the links to action items that were reworded. `keys` has the new key for each old one, since keys are made of
 * words.
 */
export function updateActionKeysOfLoops(meetingId: string, keys: Map<string, string>): void {
  changeLedger(({ loops }) => {
    for (const { links } of loops) {
      if (links?.meetingId === meetingId && links.actionKey)
        links.actionKey = keys.get(links.actionKey) ?? links.actionKey
    }
  })
}

/** Corrects a name in the loops that were found in a meeting. */
export function renameInLoops(meetingId: string, rename: (text: string) => string): void {
  changeLedger(({ loops }) => {
    for (const loop of loops) {
      // The first source has worded the loop.
      if (loop.evidence[0]?.key !== `meeting:${meetingId}`) continue
      loop.what = rename(loop.what)
      if (loop.who) loop.who = [...new Set(loop.who.map(rename))]
    }
  })
}

/**
 * Deletes the loops that come from this source alone, such as "dictation:…", and removes the source from all others. A day that comes
 * after the source doesn't count, since its text also tells of meetings.
 */
export function dropLoopsFrom(source: string): void {
  changeLedger((ledger) => {
    ledger.loops = ledger.loops.filter((loop) => {
      const place = loop.evidence.findIndex(({ key }) => key === source)
      if (place >= 0) loop.evidence = loop.evidence.filter(({ key }) => key !== source)
      return place !== 0 || loop.evidence.some(({ key }) => !key.startsWith('day:'))
    })
  })
}

export function dropDeletedMeeting(id: string): void {
  dropLoopsFrom(`meeting:${id}`)
  changeLedger((ledger) => {
    delete ledger.mined[id]
    for (const loop of ledger.loops) {
      if (loop.links?.meetingId !== id) continue
      if (loop.links.todoId) loop.links = { todoId: loop.links.todoId }
      else delete loop.links
    }
  })
}
