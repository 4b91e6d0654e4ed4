// Files what a meeting teaches in the places where it is looked for later: vocabulary, follow-ups, memory, journal, and
// the pages of people and projects. The summary is already stored by then, so an error in one step never stops the
// others.

import { eventLocalDate } from '../../../shared/dates/event-times.ts'
import { isAutoMeetingTitle } from '../../../shared/meetings/meeting-titles.ts'
import { textForOthers } from '../../../shared/meetings/own-notes.ts'
import { clip, errMsg, inOneLine } from '../../../shared/text.ts'
import { searchMeeting } from '../../followups/finding/search-meeting.ts'
import { followUpMode } from '../../followups/mode.ts'
import { lastingWork } from '../../foundation/running-work.ts'
import { appendTimelineEvent } from '../../knowledge/journal.ts'
import { listEntities } from '../../knowledge/people-and-projects/entities.ts'
import { recordMeetingVocabulary } from '../../knowledge/vocabulary.ts'
import { rememberMeetingFacts } from '../../memory/learning/meeting-facts.ts'
import { queueWork } from '../../tasks/work-queue.ts'
import { attempt } from '../model/attempt.ts'
import type { ParsedSummary } from '../model/reply.ts'
import { ownNames, userNameFor } from '../prompt/user-name.ts'
import { appendPersonPages, appendProjectPages, MEETING_ICON, meetingLine } from './meeting-lines.ts'

const JOURNAL_GIST_CHARS = 80
/** A second search for follow-ups is planned after this time, in case the first one fails. */
const SECOND_SEARCH_MS = 3 * 60_000

interface FiledMeeting {
  id: string
  title: string
  startedAt?: string
  participants: string[]
}

/** Files what a summary teaches. `transcript` is the text that the model has read. */
export async function fileSummary(
  meeting: FiledMeeting,
  transcript: string,
  result: ParsedSummary,
): Promise<void> {
  const { id, title: given, participants } = meeting
  const title = inOneLine((isAutoMeetingTitle(given) && result.genTitle) || given)
  // The pages of people and projects may be shared.
  const summary = inRunningText(textForOthers(result.summary))

  attempt(() => {
    const terms = recordMeetingVocabulary(id, result.vocabulary, transcript)
    if (terms.length > 0) console.log(`[finalize] ${id}: vocabulary +${terms.length}`)
  })
  void findFollowUps({ ...meeting, title }, result)
  void learnFacts({ ...meeting, title }, result.remember)
  const gist = clip(summary, JOURNAL_GIST_CHARS)
  const line = meetingLine({ ...meeting, title }, summary)
  // The summary may be written on a later day than that of the meeting.
  const start = eventLocalDate(meeting.startedAt ?? '') ?? new Date()
  if (!line.isRepeated) appendTimelineEvent(MEETING_ICON, gist ? `${title} — ${gist}` : title, start)
  const known = await listEntities().catch(() => [])
  appendPersonPages(line, participants, known)
  appendProjectPages(line, result.entities, known)
}

/** A summary on one line has neither headings nor lists, so their marks would stand in the middle of its text. */
function inRunningText(summary: string): string {
  return inOneLine(summary.replace(/^[ \t]*(?:#{1,6}[ \t].*|[-*+>][ \t]+)/gm, '').replaceAll('**', ''))
}

async function findFollowUps(meeting: FiledMeeting, result: ParsedSummary): Promise<void> {
  if (followUpMode() === 'off') return
  const { id } = meeting
  const { summary, actionItems, waitingOn, followUps } = result
  if (!summary && actionItems.length + waitingOn.length + followUps.length === 0) return
  attempt(() =>
    queueWork('meeting-finalized', `meeting:${id}`, {
      payload: { id },
      notBefore: Date.now() + SECOND_SEARCH_MS,
    }),
  )
  const userName = await nameOfUser(id)
  await searchMeeting({ ...meeting, userName, summary, actionItems, waitingOn, followUps })
}

/** Remembers facts from a meeting. Does nothing when its facts are remembered already. */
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
