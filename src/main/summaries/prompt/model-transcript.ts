// Writes the transcript in the form that the model reads. Each block begins with who spoke and when, so that the
// summary can name people and refer to times.

import type { MeetingRecord, TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { isMonoTranscript } from '../../../shared/languages.ts'
import { transcriptMarkdown } from '../../../shared/meetings/transcript-markdown.ts'
import { readSetting } from '../../foundation/settings.ts'

/** Fewer blocks than this from the far side may be echoes, which means that the microphone heard everybody. */
const MIN_FAR_SIDE = 3

export function transcriptForModel(
  meeting: Pick<MeetingRecord, 'language' | 'segments' | 'transcriptRaw'>,
): string {
  const { language, segments, transcriptRaw } = meeting
  if (segments.length === 0) return transcriptRaw
  const farSide = segments.filter(({ channel }) => channel !== 'mic' && channel !== 'Room')
  const isMicUser = !isMonoTranscript(language) || farSide.length >= MIN_FAR_SIDE
  const selfName = readSetting('whoIsSpeaking').selfName.toLowerCase()

  const labelOf = ({ speaker = '', channel }: TranscriptSegment) => {
    const name = speaker.trim()
    if (name) return name.toLowerCase() === selfName ? 'You' : name
    if (channel === 'mic') return isMicUser ? 'You' : 'Speaker'
    return channel === 'system' ? 'Others' : channel
  }
  return transcriptMarkdown(segments, labelOf)
}

const HEADER = /^## (.*?)(?= {2}_\()/gm

/** Returns the speakers that stand above the blocks, each once. */
export function speakersIn(transcript: string): string[] {
  return [...new Set([...transcript.matchAll(HEADER)].map(([, speaker]) => speaker!))]
}

/** Writes `name` above the blocks of "You" and of all names in `own`. */
export function nameUser(transcript: string, own: string[], name: string): string {
  const names = new Set(own.map((one) => one.toLowerCase()))
  const isUser = (speaker: string) => speaker === 'You' || names.has(speaker.trim().toLowerCase())
  return transcript.replace(HEADER, (header, speaker) => (isUser(speaker) ? `## ${name}` : header))
}
