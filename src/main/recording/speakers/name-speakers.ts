// Whose words the lines of a running meeting are. The meeting application marks who speaks; where it marks nobody, it may
// still be clear who is left. A wrong name is worse than none, and one that was given stays unless it proves to be wrong.

import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { isPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { sharedTimes } from '../../meetings/speakers/shown-names.ts'
import type { Participants } from './shown-speakers.ts'
import {
  isLeftOver,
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
  /** The names that were given in this time rest on nothing: nobody looked at the windows. */
  blind: Span | null
  participants: readonly Participants[]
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
  /** The lines of the microphone that were named after others. */
  othersOnMic: Set<string>
  /** The lines of which it will never be known. */
  leftOpen: Set<string>
  /** How many names the marks have given. */
  byMark: number
}

/** A meeting of which nothing is known yet but when it began. */
export function unnamedMeeting(startedAt: number): NamedMeeting {
  return {
    startedAt,
    isMono: false,
    isMicOnly: false,
    names: new Map(),
    lines: new Set(),
    farSide: new Set(),
    doubted: new Set(),
    othersOnMic: new Set(),
    leftOpen: new Set(),
    byMark: 0,
  }
}

export interface GivenName {
  name: string
  /** Whose line it was; a name from before a restart counts as the far side's. */
  isFarSide: boolean
  /** When the name was given. */
  at: number
  /** Marked by the application, the only one there, the user, or read from the meeting's file. */
  by: 'mark' | 'elimination' | 'self' | 'file'
}

/** How long a list of participants holds that is not seen again. */
const PARTICIPANTS_MS = 10 * 60_000
/** The first list of a meeting may take so long to be read. */
const FIRST_LIST_MS = 30_000
/** What was not clear by then stays open. */
const OPEN_MS = 10 * 60_000
/** So many lines have to show first that the marks, or the two channels, can be relied on. */
const MIN_EVIDENCE = 3

/** Names the lines that have no name yet; true when a name was given, or taken back. */
export function nameLines(meeting: NamedMeeting, segments: TranscriptSegment[], sight: Sight): boolean {
  const { names, othersOnMic } = meeting
  const shared = sharedTimes(segments)
  let hasChanged = false
  for (const { time, channel } of segments) {
    const isFarSide = channel === 'system'
    if (!time || !(isFarSide || (meeting.isMono && !shared.has(time)))) continue
    const known = names.get(time)
    if (known && isProvedWrong(known, meeting, time, channel, sight.blind)) {
      hasChanged = names.delete(time)
      othersOnMic.delete(time)
    }
    meeting.lines.add(time)
    if (isFarSide) meeting.farSide.add(time)
    if (names.has(time) || meeting.leftOpen.has(time)) continue

    const span = spanOf(time, meeting.startedAt)
    if (!span) continue
    const given = speakerOf(meeting, { time, channel, span }, sight)
    if (!given) {
      if (Date.now() - span.end > OPEN_MS) meeting.leftOpen.add(time)
      continue
    }
    names.set(time, { ...given, isFarSide, at: Date.now() })
    if (given.by === 'mark') {
      meeting.byMark += 1
      if (channel === 'mic' && !isOneOf(sight.selfNames)(given.name)) othersOnMic.add(time)
    }
    hasChanged = true
  }
  return hasChanged
}

function isProvedWrong(
  { at, isFarSide }: GivenName,
  meeting: NamedMeeting,
  time: string,
  channel: string,
  blind: Span | null,
): boolean {
  // Somebody on the far side spoke in the very seconds of a line that was named before.
  if (channel === 'system' && !isFarSide) return true
  if (meeting.othersOnMic.has(time) && isUserAlone(meeting, channel)) return true
  return blind !== null && blind.start < at && at < blind.end
}

/**
 * Whether the microphone hears nobody but the user. Applications go on marking others for a moment, also while the user
 * answers them.
 */
function isUserAlone({ isMicOnly, farSide, othersOnMic }: NamedMeeting, channel: string): boolean {
  if (channel !== 'mic' || isMicOnly) return false
  return farSide.size >= MIN_EVIDENCE && farSide.size > othersOnMic.size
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
  const isSelf = isOneOf(sight.selfNames)
  if (marked && !isSelf(marked) && isLeftOver(sight.marks, line.span, marked, isSelf)) return
  if (marked) return { name: marked, by: 'mark' }
  const remaining = line.channel === 'system' && onlyOtherParticipant(sight, line.span)
  if (remaining) return { name: remaining, by: 'elimination' }
  if (isUsersLine(meeting, line, sight)) return { name: sight.selfNames[0] ?? 'You', by: 'self' }
}

function markedInLine(meeting: NamedMeeting, { time, channel, span }: Line, sight: Sight): string | null {
  const isSelf = isOneOf(sight.selfNames)
  const { marks } = sight
  const marked = markedSpeaker(marks, span)
  const isFarSide = channel === 'system'
  if (marked && isUserAlone(meeting, channel)) return isSelf(marked) ? marked : null
  if (!marked || !isSelf(marked) || !(isFarSide || meeting.isMicOnly)) return marked
  // Applications also mark the user's tile while others are heard through the user's loudspeakers.
  const other = markedSpeaker(marks, span, isSelf)
  if (!other && !isFarSide && isNobodyElseMarked(marks, span, isSelf)) return marked
  meeting.doubted.add(time)
  return other
}

/** Whoever was alone with the user while the line was spoken; somebody who stayed behind says nothing about it. */
function onlyOtherParticipant({ participants, selfNames }: Sight, { start, end }: Span): string | null {
  const present = participants.filter(({ from, seenAt }, index) => {
    const until = participants[index + 1]?.from ?? seenAt + PARTICIPANTS_MS
    return (index === 0 ? from - FIRST_LIST_MS : from) < end && start < until
  })
  const isSelf = isOneOf(selfNames)
  const names = new Set(present.flatMap(({ names }) => names).filter((name) => !isSelf(name)))
  return names.size === 1 ? [...names][0]! : null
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
