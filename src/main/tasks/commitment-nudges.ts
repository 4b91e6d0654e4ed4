// Counts on how many days the assistant has reminded the user of a commitment from a meeting. After three days without
// a reaction of the user, the commitment is muted: the assistant no longer mentions it by itself.

import { rowsIn, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { isEndlessCommitment } from './endless-commitments.ts'

/** After reminders on this many days, a commitment is muted. */
const MAX_NUDGES = 3

export interface CommitmentNudge {
  /** YYYY-MM-DD, oldest first. */
  days: string[]
  /** The text of the action item when it was last mentioned. */
  text: string
  lastAt: number
}

type Nudges = Record<string, CommitmentNudge>

const file = stateFile<Nudges>(
  () => dataPath('bot', 'commitment-nudges.json'),
  (stored) => rowsIn(stored, readNudge),
)

function readNudge({ days, text: words, lastAt }: Record<string, unknown>): CommitmentNudge {
  return { days: texts(days), text: text(words), lastAt: typeof lastAt === 'number' ? lastAt : 0 }
}

export function nudgeKey({ meetingId, key }: { meetingId: string; key: string }): string {
  return `${meetingId}#${key}`
}

/** Returns the keys, as `nudgeKey` makes them, of the commitments that the assistant no longer mentions by itself. */
export function mutedCommitmentKeys(): Set<string> {
  const muted = Object.entries(file.read()).filter(
    ([, { days, text: words }]) => days.length >= MAX_NUDGES && !isEndlessCommitment(words),
  )
  return new Set(muted.map(([key]) => key))
}

/** Stores the changes if `edit` returns true. Errors are only logged, since a wrong count does little harm. */
export function changeNudges(edit: (nudges: Nudges) => boolean): void {
  const nudges = file.read()
  if (!edit(nudges)) return
  try {
    file.write(nudges)
  } catch (error) {
    console.warn('[commitments] the count was not kept:', error)
  }
}

/** Updates the keys of action items that were reworded. `keys` has the new key for each old one. */
export function updateNudgeKeys(meetingId: string, keys: Map<string, string>): void {
  changeNudges((nudges) => {
    const moved = [...keys].flatMap(([from, to]) => {
      const nudge = nudges[nudgeKey({ meetingId, key: from })]
      return nudge && from !== to ? [{ from, to, nudge }] : []
    })
    for (const { from } of moved) delete nudges[nudgeKey({ meetingId, key: from })]
    for (const { to, nudge } of moved) nudges[nudgeKey({ meetingId, key: to })] = nudge
    return moved.length > 0
  })
}

export function deleteNudge(meetingId: string, key: string): void {
  deleteNudges((nudge) => nudge === nudgeKey({ meetingId, key }))
}

export function deleteMeetingNudges(meetingId: string): void {
  deleteNudges((nudge) => nudge.startsWith(nudgeKey({ meetingId, key: '' })))
}

function deleteNudges(isGone: (nudge: string) => boolean): void {
  changeNudges((nudges) => {
    const gone = Object.keys(nudges).filter(isGone)
    for (const nudge of gone) delete nudges[nudge]
    return gone.length > 0
  })
}
