// Gives a running meeting without a name a title, which a model makes once enough has been said.

import type { TranscriptSegment } from '../../shared/contract/meetings.ts'
import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { assistChat } from '../gateway/models.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { setMeetingTitle } from '../meetings/meeting-store.ts'
import { perRecording, type Recording } from './recorder.ts'

const AUTO_TITLE_AFTER_MS = 600_000
const AUTO_TITLE_MIN_CHARS = 300
const PROMPT_CHARS = 4000
const TITLE_CHARS = 60

const PROMPT =
  "Name this meeting. Reply with ONLY a short title (3-8 words) in the transcript's dominant language — concrete and specific to what was discussed. No quotes, no punctuation at the end, no explanations."

/** Whether the recording has such a title, or one is being made. */
const titling = perRecording(() => ({ hasBegun: false }))

export async function maybeAutoTitle(recording: Recording, segments: TranscriptSegment[]): Promise<void> {
  const { id, title, startedAt } = recording
  const progress = titling(recording)
  if (progress.hasBegun || !isAutoMeetingTitle(title)) return
  const ageMs = Date.now() - Date.parse(startedAt ?? '')
  if (!(ageMs >= AUTO_TITLE_AFTER_MS)) return
  const spoken = segments.map((segment) => segment.text).join('\n')
  if (spoken.length < AUTO_TITLE_MIN_CHARS) return

  progress.hasBegun = true
  try {
    const reply = await assistChat(
      [
        { role: 'system', content: PROMPT },
        { role: 'user', content: spoken.slice(0, PROMPT_CHARS) },
      ],
      { fast: true, purpose: 'meeting' },
    )
    const made = withoutQuotes(reply.trim()).slice(0, TITLE_CHARS)
    if (!made) progress.hasBegun = false
    // The user or the calendar may have given the meeting a name while the model was working.
    else if (isAutoMeetingTitle(readSession(folderForId(id))?.title ?? '')) await setMeetingTitle(id, made)
  } catch (error) {
    console.warn('[recording] no title could be made yet:', error)
    progress.hasBegun = false
  }
}

function withoutQuotes(title: string): string {
  return title.replace(/^["'「『“”]+/, '').replace(/(?<!["'」』“”])["'」』“”]+$/, '')
}
