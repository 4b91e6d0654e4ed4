// On how many days the assistant has brought up a commitment from a meeting. What it said on three days, and the user
// never took up, it leaves alone.

import { rowsIn, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { isEvergreenCommitment } from './evergreen.ts'

/** The days that mute a commitment. */
const MAX_NUDGES = 3

export interface CommitmentNudge {
  /** YYYY-MM-DD, oldest first. */
  days: string[]
  /** The words of the action item as they were last seen. */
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

/** The commitments that the assistant no longer brings up by itself. */
export function mutedCommitmentKeys(): Set<string> {
  const muted = Object.entries(file.read()).filter(
    ([, { days, text: words }]) => days.length >= MAX_NUDGES && !isEvergreenCommitment(words),
  )
  return new Set(muted.map(([key]) => key))
}

/** Stores what `edit` does, unless it answers that nothing has changed. Nothing else depends on the count being kept. */
export function changeNudges(edit: (nudges: Nudges) => boolean): void {
  const nudges = file.read()
  if (!edit(nudges)) return
  try {
    file.write(nudges)
  } catch (error) {
    console.warn('[commitments] the count was not kept:', error)
  }
}

/** Gives the counts of a meeting's action items the new keys of these. */
export function moveCommitments(meetingId: string, keys: Map<string, string>): void {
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

export function forgetCommitment(meetingId: string, key: string): void {
  forget((nudge) => nudge === nudgeKey({ meetingId, key }))
}

export function forgetMeetingCommitments(meetingId: string): void {
  forget((nudge) => nudge.startsWith(nudgeKey({ meetingId, key: '' })))
}

function forget(isGone: (nudge: string) => boolean): void {
  changeNudges((nudges) => {
    const gone = Object.keys(nudges).filter(isGone)
    for (const nudge of gone) delete nudges[nudge]
    return gone.length > 0
  })
}
