// Files what a meeting taught where it is looked for later. The minutes are written by then, so each step is best effort
// and none keeps another from its work.

import { isAutoMeetingTitle } from '../../shared/meeting-titles.ts'
import { stripAnchors } from '../../shared/summary-anchors.ts'
import { clip, inOneLine } from '../../shared/text.ts'
import { listEntities } from '../knowledge/entities.ts'
import { appendTimelineEvent } from '../knowledge/journal.ts'
import { recordMeetingVocabulary } from '../knowledge/vocabulary.ts'
import { attempt } from './attempt.ts'
import { appendPersonPages, appendProjectPages } from './meeting-lines.ts'
import type { ParsedMinutes } from './reply.ts'

const JOURNAL_GIST_CHARS = 80

interface FiledMeeting {
  id: string
  title: string
  participants: string[]
}

/** `transcript` is the one that the model read. */
export async function sediment(
  { id, title: given, participants }: FiledMeeting,
  transcript: string,
  minutes: ParsedMinutes,
): Promise<void> {
  const title = inOneLine((isAutoMeetingTitle(given) && minutes.genTitle) || given)
  const summary = inOneLine(stripAnchors(minutes.summary))

  attempt(() => {
    const terms = recordMeetingVocabulary(id, minutes.vocabulary, transcript)
    if (terms.length > 0) console.log(`[finalize] ${id}: vocabulary +${terms.length}`)
  })
  const gist = clip(summary, JOURNAL_GIST_CHARS)
  appendTimelineEvent('🎙', gist ? `${title} — ${gist}` : title)
  const known = await listEntities().catch(() => [])
  appendPersonPages(title, participants, summary, known)
  appendProjectPages(title, minutes.entities, summary, known)
}
