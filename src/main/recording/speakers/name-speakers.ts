// Decides who said each line of a running meeting. The meeting application marks who is speaking, and a helper program
// reads that. Where nobody is marked, it may still be clear who spoke. A wrong name is worse than none, and a name
// stays once it is given, unless it proves to be wrong.

import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import { isPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { sharedTimes } from '../../meetings/speakers/shown-names.ts'
import type { Participants } from './meeting-apps.ts'
import {
  isLeftOverMark,
  isNobodyElseMarked,
  isNobodyMarked,
  isWindowSeen,
  markedSpeaker,
  type Span,
  type SpeakerMark,
  spanOf,
} from './speaker-timeline.ts'

/** What the helper program has seen in the meeting's window so far. */
export interface Sight {
  marks: readonly SpeakerMark[]
  /**
   * A time during which the helper program hung, so that the window was not being watched. Names that were given during
   * it are taken back.
   */
  unwatched: Span | null
  participants: readonly Participants[]
  /** The names that the user may have in the meeting, the likeliest first. */
  selfNames: string[]
  /** Whether the helper program is running. */
  isWatching: boolean
}

/** A running meeting, with the names that its lines have been given. */
export interface NamedMeeting {
  /** Milliseconds since the epoch, or NaN while unknown. */
  startedAt: number
  /** All voices are in one stream, so the lines of the microphone may be anybody's. */
  isMono: boolean
  /** There is no system audio, so everybody is heard through the microphone. */
  isMicOnly: boolean
  /** The names, by the time of their line, such as "00:05 – 00:12". The sets below hold such times, too. */
  names: Map<string, GivenName>
  /** All lines that a name is looked for. */
  lines: Set<string>
  /** The lines of the far side, which are those of the other people on the call. */
  farSide: Set<string>
  /** Lines in which the user was marked, though it was probably somebody else who spoke. */
  doubted: Set<string>
  /** Lines of the microphone that were named after somebody else than the user. */
  othersOnMic: Set<string>
  /** Lines that got no name in time and will have none. */
  givenUp: Set<string>
  /** How many lines were named by the marks of the application. */
  byMark: number
}

/** A meeting in which no line has a name yet. */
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
    givenUp: new Set(),
    byMark: 0,
  }
}

export interface GivenName {
  name: string
  /** Whether the line came from the other people on the call. Names from before a restart count as such. */
  isFarSide: boolean
  /** When the name was given. */
  at: number
  /**
   * How the speaker was found: marked by the meeting application, the only other participant, the user because nobody
   * else spoke, or read from the meeting's file after a restart.
   */
  by: 'mark' | 'elimination' | 'self' | 'file'
}

/** How long the last list of participants counts when no newer one comes. */
const PARTICIPANTS_MS = 10 * 60_000
/** Reading the first list of a meeting may take this long, so that list also counts for the time before. */
const FIRST_LIST_MS = 30_000
/** A line that has no name after this long will have none. */
const OPEN_MS = 10 * 60_000
/** The marks, or the separate channel of the far side, are relied on once this many lines have had them. */
const MIN_EVIDENCE = 3

/** Names the lines that have no name yet. Returns true when any name was given or taken back. */
export function nameLines(meeting: NamedMeeting, segments: TranscriptSegment[], sight: Sight): boolean {
  const { names, othersOnMic } = meeting
  const shared = sharedTimes(segments)
  let hasChanged = false
  for (const { time, channel } of segments) {
    const isFarSide = channel === 'system'
    if (!time || !(isFarSide || (meeting.isMono && !shared.has(time)))) continue
    const known = names.get(time)
    if (known && isProvedWrong(known, meeting, time, channel, sight.unwatched)) {
      hasChanged = names.delete(time)
      othersOnMic.delete(time)
    }
    meeting.lines.add(time)
    if (isFarSide) meeting.farSide.add(time)
    if (names.has(time) || meeting.givenUp.has(time)) continue

    const span = spanOf(time, meeting.startedAt)
    if (!span) continue
    const given = speakerOf(meeting, { time, channel, span }, sight)
    if (!given) {
      if (Date.now() - span.end > OPEN_MS) meeting.givenUp.add(time)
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
  unwatched: Span | null,
): boolean {
  // The line was named as one of the microphone, but somebody on the far side spoke at exactly that time.
  if (channel === 'system' && !isFarSide) return true
  if (meeting.othersOnMic.has(time) && isUserAlone(meeting, channel)) return true
  return unwatched !== null && unwatched.start < at && at < unwatched.end
}

/**
 * Whether the microphone hears nobody but the user: the other people have a channel of their own, with more lines than
 * the microphone has with somebody else marked. Some of those are normal, since applications go on marking somebody for
 * a moment after they have spoken, even while the user answers.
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
  if (marked && !isSelf(marked) && isLeftOverMark(sight.marks, line.span, marked, isSelf)) return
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
  // Applications also mark the user's tile when the microphone picks up the others from the user's loudspeakers.
  const other = markedSpeaker(marks, span, isSelf)
  if (!other && !isFarSide && isNobodyElseMarked(marks, span, isSelf)) return marked
  meeting.doubted.add(time)
  return other
}

/**
 * Returns the name of the only other participant while the line was spoken, or null when there were more or none.
 * Somebody who stayed until after the others had left may not be the one who spoke earlier.
 */
function onlyOtherParticipant({ participants, selfNames }: Sight, { start, end }: Span): string | null {
  const present = participants.filter(({ from, seenAt }, index) => {
    const until = participants[index + 1]?.from ?? seenAt + PARTICIPANTS_MS
    return (index === 0 ? from - FIRST_LIST_MS : from) < end && start < until
  })
  const isSelf = isOneOf(selfNames)
  const names = new Set(present.flatMap(({ names }) => names).filter((name) => !isSelf(name)))
  return names.size === 1 ? [...names][0]! : null
}

/**
 * Whether the user said this line. Many applications don't mark the user's own tile, so when nobody is marked while
 * somebody speaks, it is the user.
 */
function isUsersLine(meeting: NamedMeeting, { channel, span }: Line, { marks, isWatching }: Sight): boolean {
  // The local service has recognised the voice itself, and knows better.
  if (!meeting.isMono || meeting.isMicOnly || channel === 'system' || !isPlaceholderSpeaker(channel))
    return false
  if (isWatching && meeting.byMark >= MIN_EVIDENCE && isNobodyMarked(marks, span)) return true
  return channel === 'mic' && meeting.farSide.size >= MIN_EVIDENCE && !isWindowSeen(marks, span)
}

function isOneOf(names: string[]): (name: string) => boolean {
  const known = new Set(names.map((name) => name.toLowerCase()))
  return (name) => known.has(name.toLowerCase())
}
