// Files what a meeting taught where it is looked for later. The minutes are written by then, so each step is best effort
// and none keeps another from its work.

import { isAutoMeetingTitle } from '../../shared/meeting-titles.ts'
import { stripAnchors } from '../../shared/summary-anchors.ts'
import { errMsg } from '../../shared/text.ts'
import { createHook } from '../foundation/hook.ts'
import { recordMeetingVocabulary } from '../knowledge/vocabulary.ts'
import { appendPersonPages, appendProjectPages } from './meeting-lines.ts'
import type { ParsedMinutes } from './reply.ts'
import { sidecarSelfNames, userNameFor } from './user-name.ts'

export interface FiledMeeting {
  id: string
  title: string
  startedAt: string
  participants: string[]
  /** The user's own name there; empty while unknown. */
  userName: string
}

/** What is worth remembering about people and work, still with its anchors. */
export const factsLearned = createHook<[meeting: FiledMeeting, facts: string[]]>()

/** Minutes in which somebody may have promised something. */
export const commitmentsMade = createHook<[meeting: FiledMeeting, minutes: ParsedMinutes]>()

/** A line for today's journal. */
export const meetingNoted = createHook<[icon: string, text: string]>()

const JOURNAL_CHARS = 80

/** `transcript` is the one that the model read. */
export function sediment(
  { id, title: given, startedAt, participants }: Omit<FiledMeeting, 'userName'>,
  transcript: string,
  minutes: ParsedMinutes,
): void {
  const title = (isAutoMeetingTitle(given) && minutes.genTitle) || given
  const summary = stripAnchors(minutes.summary).replace(/\s+/g, ' ')
  const userName = userNameFor(id, sidecarSelfNames(id))
  const meeting: FiledMeeting = { id, title, startedAt, participants, userName }

  attempt(() => {
    const terms = recordMeetingVocabulary(id, minutes.vocabulary, transcript)
    if (terms.length > 0) console.log(`[finalize] ${id}: vocabulary +${terms.length}`)
  })
  if (minutes.remember.length > 0) factsLearned.emit(meeting, minutes.remember)
  if (hasCommitments(minutes)) commitmentsMade.emit(meeting, minutes)
  attempt(() => appendPersonPages(title, participants, summary))
  attempt(() => appendProjectPages(title, minutes.entities, summary))
  meetingNoted.emit('🎙', summary ? `${title} — ${summary.slice(0, JOURNAL_CHARS)}` : title)
}

function hasCommitments({ summary, actionItems, waitingOn, followUps }: ParsedMinutes): boolean {
  return summary !== '' || [actionItems, waitingOn, followUps].some((items) => items.length > 0)
}

function attempt(step: () => void): void {
  try {
    step()
  } catch (error) {
    console.warn('[finalize] not everything was filed:', errMsg(error))
  }
}
