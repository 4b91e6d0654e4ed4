// What the windows of the meeting applications show, as far as the helper program has reported it: who takes part, who
// is marked as speaking, who shares the screen.

import type { MeetingAppWindows } from '../../../shared/contract/speakers.ts'
import { inOneLine } from '../../../shared/text.ts'
import { filledTexts, flag, number, rowsIn, texts, trimmed } from '../../../shared/untrusted.ts'
import { addMark, type Span, type SpeakerMark } from './speaker-timeline.ts'
import { withoutPrivateTitles } from './speaker-verdict.ts'
import { isParticipantName, isSpeakerName, selfTileName } from './tile-labels.ts'

const MAX_SHARER_CHARS = 60
const LATEST_MARKS = 20
const MAX_LISTS = 500
/**
 * The longest time that a report can take to arrive. One that claims to be older has a wrong time, which would change
 * who spoke in all that time.
 */
const MAX_DELAY_MS = 10_000

/**
 * The participants other than the user. A list holds from `from` until the next list, or until `seenAt` when there is
 * none.
 */
export interface Participants {
  from: number
  seenAt: number
  names: string[]
}

interface MeetingApps {
  marks: SpeakerMark[]
  /**
   * The last time during which the helper program hung: nobody was watching the windows, but that was noticed only at
   * its end.
   */
  unwatched: Span | null
  participants: Participants[]
  /** The name on the user's own tile, empty while unknown. */
  selfName: string
  sharing: { on: boolean; who: string }
  /** The identifiers of the meeting applications that run. */
  running: string[]
  windows: Record<string, MeetingAppWindows>
  /**
   * Whether macOS allows the helper program to read the windows of other applications; null until it has reported that.
   */
  isAllowed: boolean | null
}

const nothing = (): MeetingApps => ({
  marks: [],
  unwatched: null,
  participants: [],
  selfName: '',
  sharing: { on: false, who: '' },
  running: [],
  windows: {},
  isAllowed: null,
})

let state = nothing()

export function meetingApps(): Readonly<MeetingApps> {
  return state
}

/** The names of those who were marked as speaking in the latest reports. */
export function latestSpeakers(): string[] {
  return [...new Set(state.marks.slice(-LATEST_MARKS).flatMap(({ names }) => names))]
}

/** The names of everybody who was seen in the meeting, the user included. */
export function seenPeople(): string[] {
  const { marks, participants, selfName } = state
  return [...new Set([...participants, ...marks].flatMap(({ names }) => names)).add(selfName)].filter(Boolean)
}

/** Forgets everything when another meeting begins: the people in the last one say nothing about the next. */
export function forgetMeetingApps(): void {
  state = nothing()
}

/** Forgets whether the helper program may read the windows. Its next report says so again. */
export function forgetAllowed(): void {
  state.isAllowed = null
}

/** Records that nobody has watched the windows since `at`. Otherwise the last mark would count as still valid. */
export function markUnwatched(at: number): void {
  state.unwatched = { start: at, end: Date.now() }
  if (state.marks.length > 0) addMark(state.marks, { at, names: [], isSeen: false })
}

/** Handles a report of the helper program. Returns false when it is none. */
export function handleReport(report: Record<string, unknown>): boolean {
  switch (report.event) {
    case 'permission_missing':
      if (state.isAllowed !== false)
        console.log('[activeSpeaker] Accessibility NOT granted — speaker names off until enabled')
      state.isAllowed = false
      return true
    case 'apps':
      takeApps(texts(report.running))
      return true
    case 'windows':
      takeWindows(rowsIn(report.apps, readWindows))
      return true
    case 'sharing':
      takeSharing({ on: flag(report.on), who: trimmed(report.who).slice(0, MAX_SHARER_CHARS) })
      return true
    case 'participants':
      takeParticipants(report)
      return true
    case 'speakers':
      takeSpeakers(report)
      return true
    default:
      return false
  }
}

function takeApps(running: string[]): void {
  const isNews = state.isAllowed !== true || running.join() !== state.running.join()
  if (isNews) console.log(`[activeSpeaker] watching apps: ${JSON.stringify(running)}`)
  state.isAllowed = true
  state.running = running
}

function takeWindows(windows: MeetingApps['windows']): void {
  const isNews = JSON.stringify(windows) !== JSON.stringify(state.windows)
  if (isNews) console.log(`[activeSpeaker] AX windows: ${JSON.stringify(withoutPrivateTitles(windows))}`)
  state.windows = windows
}

function takeSharing(sharing: MeetingApps['sharing']): void {
  state.isAllowed = true
  if (sharing.on === state.sharing.on && sharing.who === state.sharing.who) return
  state.sharing = sharing
  const by = sharing.who && ` by ${sharing.who}`
  console.log(`[activeSpeaker] screen share ${sharing.on ? 'started' : 'ended'}${by}`)
}

function takeParticipants({ names, self, t }: Record<string, unknown>): void {
  state.selfName = trimmed(self) || state.selfName
  const others = labelsIn(names).filter((label) => !isOwnTile(label) && isParticipantName(label))
  const seenAt = timeOf(t)
  const last = state.participants.at(-1)
  if (last?.names.join('\n') === others.join('\n')) last.seenAt = seenAt
  else state.participants.push({ from: seenAt, seenAt, names: others })
  // In applications that show only the latest speakers, this list changes all the time.
  if (state.participants.length > MAX_LISTS) state.participants.shift()
}

function takeSpeakers({ names: labels, t }: Record<string, unknown>): void {
  const names = labelsIn(labels)
    .map((label) => (isOwnTile(label) ? selfTileName(label)! : label))
    .filter(isSpeakerName)
  if (names.length > 0 && !state.marks.some(({ names }) => names.length > 0))
    console.log(`[activeSpeaker] first speakers seen: ${JSON.stringify(names)}`)
  addMark(state.marks, { at: timeOf(t), names, isSeen: names.length > 0 || isWindowInSight() })
}

/**
 * Returns each label in one line. People choose their names themselves, and line breaks in a name would add lines to
 * the transcript.
 */
function labelsIn(labels: unknown): string[] {
  return filledTexts(labels).map(inOneLine)
}

function isOwnTile(label: string): boolean {
  const name = selfTileName(label)
  state.selfName ||= name ?? ''
  return name !== null
}

function isWindowInSight(): boolean {
  return Object.values(state.windows).some(({ windows, nodes }) => windows > 0 && nodes > 0)
}

function readWindows(report: Record<string, unknown>): MeetingAppWindows {
  const { windows, onScreen, minimized, collapsed, nodes, titles } = report
  return {
    windows: number(windows),
    ...(onScreen !== undefined && { onScreen: number(onScreen) }),
    minimized: number(minimized),
    collapsed: number(collapsed),
    nodes: number(nodes),
    titles: texts(titles),
  }
}

/** Returns when something happened, on the clock that Ombrel and the helper program share. */
function timeOf(t: unknown): number {
  const now = Date.now()
  return typeof t === 'number' && now - t < MAX_DELAY_MS ? t : now
}
