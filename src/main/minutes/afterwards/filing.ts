// Files what a meeting taught where it is looked for later. The minutes are written by then, so each step is best effort
// and none keeps another from its work.

import { isAutoMeetingTitle } from '../../../shared/meetings/meeting-titles.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { clip, errMsg, eventLocalDate, inOneLine } from '../../../shared/text.ts'
import { mineMeeting } from '../../followups/finding/mine-meeting.ts'
import { followUpMode } from '../../followups/mode.ts'
import { lastingWork } from '../../foundation/lasting-work.ts'
import { listEntities } from '../../knowledge/entities.ts'
import { appendTimelineEvent } from '../../knowledge/journal.ts'
import { recordMeetingVocabulary } from '../../knowledge/vocabulary.ts'
import { rememberMeetingFacts } from '../../memory/learning/meeting-facts.ts'
import { postEvent } from '../../tasks/work-queue.ts'
import { attempt } from '../model/attempt.ts'
import type { ParsedMinutes } from '../model/reply.ts'
import { ownNames, userNameFor } from '../prompt/user-name.ts'
import { appendPersonPages, appendProjectPages, meetingLine } from './meeting-lines.ts'

const JOURNAL_GIST_CHARS = 80
/** By then the search for follow-ups is over, if it went well. */
const SECOND_SEARCH_MS = 3 * 60_000

interface FiledMeeting {
  id: string
  title: string
  startedAt?: string
  participants: string[]
}

/** `transcript` is the one that the model read. */
export async function sediment(
  meeting: FiledMeeting,
  transcript: string,
  minutes: ParsedMinutes,
): Promise<void> {
  const { id, title: given, participants } = meeting
  const title = inOneLine((isAutoMeetingTitle(given) && minutes.genTitle) || given)
  const summary = inOneLine(stripAnchors(minutes.summary))

  attempt(() => {
    const terms = recordMeetingVocabulary(id, minutes.vocabulary, transcript)
    if (terms.length > 0) console.log(`[finalize] ${id}: vocabulary +${terms.length}`)
  })
  void findFollowUps({ ...meeting, title }, minutes)
  void learnFacts({ ...meeting, title }, minutes.remember)
  const gist = clip(summary, JOURNAL_GIST_CHARS)
  const line = meetingLine({ ...meeting, title }, summary)
  // The minutes may be written on another day than that of the meeting.
  const start = eventLocalDate(meeting.startedAt ?? '') ?? new Date()
  if (!line.isRepeated) appendTimelineEvent('🎙', gist ? `${title} — ${gist}` : title, start)
  const known = await listEntities().catch(() => [])
  appendPersonPages(line, participants, known)
  appendProjectPages(line, minutes.entities, known)
}

async function findFollowUps(meeting: FiledMeeting, minutes: ParsedMinutes): Promise<void> {
  if (followUpMode() === 'off') return
  const { id } = meeting
  const { summary, actionItems, waitingOn, followUps } = minutes
  if (!summary && actionItems.length + waitingOn.length + followUps.length === 0) return
  attempt(() =>
    postEvent('meeting-finalized', `meeting:${id}`, {
      payload: { id },
      notBefore: Date.now() + SECOND_SEARCH_MS,
    }),
  )
  const userName = await nameOfUser(id)
  await mineMeeting({ ...meeting, userName, summary, actionItems, waitingOn, followUps })
}

/** Does nothing when the facts of this meeting are remembered already. */
export async function learnFacts(meeting: FiledMeeting, facts: string[]): Promise<void> {
  if (facts.length === 0) return
  const { id } = meeting
  try {
    const names = await lastingWork('memory', async () =>
      rememberMeetingFacts({ ...meeting, userName: await nameOfUser(id) }, facts),
    )
    if (names.length > 0) console.log(`[finalize] ${id}: memory +${names.length}`)
  } catch (error) {
    console.warn(`[finalize] ${id}: nothing was remembered: ${errMsg(error)}`)
  }
}

async function nameOfUser(id: string): Promise<string> {
  return userNameFor(id, await ownNames(id).catch(() => []))
}
