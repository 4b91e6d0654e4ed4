// What the meeting applications show, as far as the helper has told: who takes part, who is marked as speaking, what
// their windows hold.

import type { MeetingAppWindows } from '../../../shared/contract/recording.ts'
import { inOneLine } from '../../../shared/text.ts'
import { filledTexts, flag, number, rowsIn, texts, trimmed } from '../../../shared/untrusted.ts'
import { addMark, type Span, type SpeakerMark } from './speaker-timeline.ts'
import { withoutPrivateTitles } from './speaker-verdict.ts'
import { isParticipantName, isSpeakerName, selfTileName } from './tile-labels.ts'

const MAX_SHARER_CHARS = 60
const LATEST_MARKS = 20
const MAX_LISTS = 500
/** No report is under way for longer. What claims to be older would change who spoke all that time. */
const MAX_DELAY_MS = 10_000

/** Who took part beside the user, from one moment until the next list, or until it was last seen. */
export interface Participants {
  from: number
  seenAt: number
  names: string[]
}

interface Shown {
  marks: SpeakerMark[]
  /** When nobody looked at the windows, though it seemed so until the end of it. */
  blind: Span | null
  participants: Participants[]
  /** The name on the user's own tile, empty while unknown. */
  selfName: string
  sharing: { on: boolean; who: string }
  /** The identifiers of the meeting applications that run. */
  running: string[]
  windows: Record<string, MeetingAppWindows>
  /** Whether macOS lets the helper read other applications' labels; null until it has said so. */
  isAllowed: boolean | null
}

const nothing = (): Shown => ({
  marks: [],
  blind: null,
  participants: [],
  selfName: '',
  sharing: { on: false, who: '' },
  running: [],
  windows: {},
  isAllowed: null,
})

let state = nothing()

export function shown(): Readonly<Shown> {
  return state
}

/** Who was marked in the latest reports. */
export function lastNames(): string[] {
  return [...new Set(state.marks.slice(-LATEST_MARKS).flatMap(({ names }) => names))]
}

/** Everybody who was seen beside the user, and the user. */
export function seenPeople(): string[] {
  const { marks, participants, selfName } = state
  return [...new Set([...participants, ...marks].flatMap(({ names }) => names)).add(selfName)].filter(Boolean)
}

/** Another meeting begins: whoever was seen in the last one says nothing about this one. */
export function forgetShown(): void {
  state = nothing()
}

/** The next report says anew whether the helper may look. */
export function forgetAllowed(): void {
  state.isAllowed = null
}

/** Nobody has looked since then: the last mark must not hold for all that was said, and will be. */
export function markUnseen(at: number): void {
  state.blind = { start: at, end: Date.now() }
  if (state.marks.length > 0) addMark(state.marks, { at, names: [], isSeen: false })
}

/** Takes in what the helper reports; false when it is no report. */
export function takeReport(report: Record<string, unknown>): boolean {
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

function takeWindows(windows: Shown['windows']): void {
  const isNews = JSON.stringify(windows) !== JSON.stringify(state.windows)
  if (isNews) console.log(`[activeSpeaker] AX windows: ${JSON.stringify(withoutPrivateTitles(windows))}`)
  state.windows = windows
}

function takeSharing(sharing: Shown['sharing']): void {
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
  // Where only the latest speakers have tiles, the list changes all the time.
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

/** People choose their names themselves, and one with line breaks would write lines of its own into the transcript. */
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

/** The helper has the same clock. */
function timeOf(t: unknown): number {
  const now = Date.now()
  return typeof t === 'number' && now - t < MAX_DELAY_MS ? t : now
}
