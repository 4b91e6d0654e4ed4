// Files what a meeting taught where it is looked for later. The minutes are written by then, so each step is best effort
// and none keeps another from its work.

import { isAutoMeetingTitle } from '../../shared/meeting-titles.ts'
import { stripAnchors } from '../../shared/summary-anchors.ts'
import { errMsg } from '../../shared/text.ts'
import { appendTimelineEvent } from '../knowledge/journal.ts'
import { recordMeetingVocabulary } from '../knowledge/vocabulary.ts'
import { appendPersonPages, appendProjectPages } from './meeting-lines.ts'
import type { ParsedMinutes } from './reply.ts'

const JOURNAL_GIST_CHARS = 80

interface FiledMeeting {
  id: string
  title: string
  participants: string[]
}

/** `transcript` is the one that the model read. */
export function sediment(
  { id, title: given, participants }: FiledMeeting,
  transcript: string,
  minutes: ParsedMinutes,
): void {
  const title = (isAutoMeetingTitle(given) && minutes.genTitle) || given
  const summary = stripAnchors(minutes.summary).replace(/\s+/g, ' ')

  attempt(() => {
    const terms = recordMeetingVocabulary(id, minutes.vocabulary, transcript)
    if (terms.length > 0) console.log(`[finalize] ${id}: vocabulary +${terms.length}`)
  })
  attempt(() => appendPersonPages(title, participants, summary))
  attempt(() => appendProjectPages(title, minutes.entities, summary))
  const gist = summary.slice(0, JOURNAL_GIST_CHARS)
  appendTimelineEvent('🎙', gist ? `${title} — ${gist}` : title)
}

function attempt(step: () => void): void {
  try {
    step()
  } catch (error) {
    console.warn('[finalize] not everything was filed:', errMsg(error))
  }
}
