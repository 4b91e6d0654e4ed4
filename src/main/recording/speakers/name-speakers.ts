// Whose words the lines of a running meeting are. The meeting application marks who speaks; where it marks nobody, it may
// still be clear who is left. A wrong name is worse than none, and one that was given stays.

import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { isPlaceholderSpeaker } from '../../../shared/placeholder-speakers.ts'
import { sharedTimes } from '../../meetings/speaker-sidecar.ts'
import {
  isNobodyElseMarked,
  isNobodyMarked,
  isWindowSeen,
  markedSpeaker,
  type Span,
  type SpeakerMark,
  spanOf,
} from './speaker-timeline.ts'

/** What can be seen of the meeting while it runs. */
export interface Sight {
  marks: readonly SpeakerMark[]
  participants: { at: number; names: string[] }
  /** The names under which the user may take part, the likeliest first. */
  selfNames: string[]
  /** The marks go on coming. */
  isWatching: boolean
}

export interface NamedMeeting {
  /** Milliseconds since the epoch, not a number while unknown. */
  startedAt: number
  /** All voices are in one stream: the lines of the microphone are not the user's alone. */
  isMono: boolean
  /** Every voice comes through the microphone. */
  isMicOnly: boolean
  /** By the times of the lines. */
  names: Map<string, GivenName>
  /** The times of the lines that could be named. */
  lines: Set<string>
  /** Those of the far side. */
  farSide: Set<string>
  /** The far side's lines in which the user was marked. */
  doubted: Set<string>
  /** How many names the marks have given. */
  byMark: number
}

export interface GivenName {
  name: string
  /** Whose line it was; a name from before a restart counts as the far side's. */
  isFarSide: boolean
  /** Marked by the application, the only one there, the user, or read from the meeting's file. */
  by: 'mark' | 'elimination' | 'self' | 'file'
}

const PARTICIPANTS_MS = 10 * 60_000
/** So many lines have to show first that the marks, or the two channels, can be relied on. */
const MIN_EVIDENCE = 3

/** Names the lines that have no name yet; true when a name was given, or taken back. */
export function nameLines(meeting: NamedMeeting, segments: TranscriptSegment[], sight: Sight): boolean {
  const { names } = meeting
  const shared = sharedTimes(segments)
  let hasChanged = false
  for (const { time, channel } of segments) {
    const isFarSide = channel === 'system'
    if (!time || !(isFarSide || (meeting.isMono && !shared.has(time)))) continue
    meeting.lines.add(time)
    if (isFarSide) meeting.farSide.add(time)
    // Somebody on the far side spoke in the very seconds of a line that was named before.
    if (isFarSide && names.get(time)?.isFarSide === false) hasChanged = names.delete(time)

    const span = names.has(time) ? null : spanOf(time, meeting.startedAt)
    const given = span && speakerOf(meeting, { time, channel, span }, sight)
    if (!given) continue
    names.set(time, { ...given, isFarSide })
    if (given.by === 'mark') meeting.byMark += 1
    hasChanged = true
  }
  return hasChanged
}

interface Line {
  time: string
  channel: string
  span: Span
}

function speakerOf(
  meeting: NamedMeeting,
  line: Line,
  sight: Sight,
): Pick<GivenName, 'name' | 'by'> | undefined {
  const marked = markedInLine(meeting, line, sight)
  if (marked) return { name: marked, by: 'mark' }
  const remaining = line.channel === 'system' && onlyOtherParticipant(sight)
  if (remaining) return { name: remaining, by: 'elimination' }
  if (isUsersLine(meeting, line, sight)) return { name: sight.selfNames[0] ?? 'You', by: 'self' }
}

function markedInLine(meeting: NamedMeeting, { time, channel, span }: Line, sight: Sight): string | null {
  const isSelf = isOneOf(sight.selfNames)
  const { marks } = sight
  const marked = markedSpeaker(marks, span)
  const isFarSide = channel === 'system'
  if (!marked || !isSelf(marked) || !(isFarSide || meeting.isMicOnly)) return marked
  // Applications also mark the user's tile while others are heard through the user's loudspeakers.
  const other = markedSpeaker(marks, span, isSelf)
  if (!other && !isFarSide && isNobodyElseMarked(marks, span, isSelf)) return marked
  meeting.doubted.add(time)
  return other
}

function onlyOtherParticipant({ participants, selfNames }: Sight): string | null {
  if (Date.now() - participants.at > PARTICIPANTS_MS) return null
  const isSelf = isOneOf(selfNames)
  const [other = null, ...more] = participants.names.filter((name) => !isSelf(name))
  return more.length === 0 ? other : null
}

/** The user's own tile is often not marked, so that silence in the window means that the user speaks. */
function isUsersLine(meeting: NamedMeeting, { channel, span }: Line, { marks, isWatching }: Sight): boolean {
  // A service that knows the voice knows better.
  if (!meeting.isMono || meeting.isMicOnly || channel === 'system' || !isPlaceholderSpeaker(channel))
    return false
  if (isWatching && meeting.byMark >= MIN_EVIDENCE && isNobodyMarked(marks, span)) return true
  return channel === 'mic' && meeting.farSide.size >= MIN_EVIDENCE && !isWindowSeen(marks, span)
}

function isOneOf(names: string[]): (name: string) => boolean {
  const known = new Set(names.map((name) => name.toLowerCase()))
  return (name) => known.has(name.toLowerCase())
}
