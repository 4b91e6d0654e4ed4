// Watches what is said in the running meeting for something that the user should remember, and keeps the cards that offer it.
// A card does nothing by itself, whoever said what.

import { create } from 'zustand'
import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'
import type {
  LiveActionFeedback,
  LiveActionSuggestion,
  RecordingUpdate,
} from '../../src/shared/contract/recording.ts'
import { dayOf, momentOf, shiftDay } from '../../src/shared/dates/days.ts'
import { bigramSimilarity, isSameMatter, mayHoldAction } from '../../src/shared/meetings/live-actions.ts'
import { isPlaceholderSpeaker } from '../../src/shared/meetings/placeholder-speakers.ts'
import { anchorSeconds } from '../../src/shared/meetings/summary-anchors.ts'
import { ombrel } from '../ombrel.ts'
import { transcriptSegmentKey } from '../transcript/segment-key.ts'
import { segmentStart } from '../transcript/segment-times.ts'
import { CJK_PARTICLE_END } from './question-line.ts'
import { useLive } from './recording.ts'

const ACTION_TTL_MS = 4 * 60_000
const SWEEP_MS = 15_000
const DONE_MS = 8000
const MOST_ASKED = 2
const MOST_CARDS = 3
const CONTEXT_LINES = 4
const CONTEXT_CHARS = 700
/** As near as this to what the user did not want. */
const UNWANTED = 0.5

export interface LiveActionCard {
  s: LiveActionSuggestion
  status: 'ready' | 'running' | 'done' | 'error'
  /** When it appeared. */
  at: number
  /** What came of it. */
  message?: string
}

interface LiveActions {
  /** Oldest first. */
  cards: LiveActionCard[]
  /** The suggestion that the user looks at in the dialog. */
  edited: LiveActionSuggestion | null
}

export const useActions = create<LiveActions>(() => ({ cards: [], edited: null }))

let meeting: string | undefined
/** How many lines of the transcript were looked at. */
let scanned = 0
/** Lines that the core is asked about now. */
let asked = 0
let unwanted: string[] = []

/** Answers the function that ends it. */
export function followTalk(): () => void {
  take(useLive.getState().live)
  const stopListening = useLive.subscribe(({ live }, before) => live !== before.live && take(live))
  const sweep = setInterval(expire, SWEEP_MS)
  return () => {
    stopListening()
    clearInterval(sweep)
  }
}

function take(live: RecordingUpdate | null): void {
  const id = live?.state.session?.id
  if (id !== meeting) {
    meeting = id
    scanned = 0
    useActions.setState({ cards: [], edited: null })
    if (id) unwanted = []
  }
  if (id) scan()
}

/** At most two lines are asked about at a time; the next ones wait for their answers. */
function scan(): void {
  const segments = useLive.getState().live?.segments ?? []
  for (; scanned < segments.length; scanned++) {
    const { text } = segments[scanned]!
    if (!mayHoldAction(text) || endsLikeQuestion(text) || isLongAgo(segments, scanned)) continue
    if (asked === MOST_ASKED) return
    void ask(segments, scanned)
  }
}

/** Its card would be gone by now. When Ombrel starts again in a meeting, it knows none of the earlier lines. */
function isLongAgo(segments: TranscriptSegment[], index: number): boolean {
  const secondsAt = (place: number) => anchorSeconds(segmentStart(segments.at(place)!.time))
  return secondsAt(-1) - secondsAt(index) > ACTION_TTL_MS / 1000
}

/** Who asks whether something will be done has not taken it on. */
function endsLikeQuestion(text: string): boolean {
  const words = text.trim()
  return /[?？]$/.test(words) || CJK_PARTICLE_END.test(words)
}

async function ask(segments: TranscriptSegment[], index: number): Promise<void> {
  const segment = segments[index]!
  const { text, channel } = segment
  const from = meeting
  const key = transcriptSegmentKey(segment, index)
  asked++
  const suggestion = await ombrel.liveActions
    .detect({ key, text, prev: contextOf(segments, index), channel, speaker: nameIn(segment) })
    .catch(() => null)
  asked--
  if (suggestion && from === meeting) offer(suggestion)
  // Lines of the next meeting may have waited for an answer that the last one still got.
  if (meeting) scan()
}

function contextOf(segments: TranscriptSegment[], index: number): string {
  return segments
    .slice(Math.max(0, index - CONTEXT_LINES), index)
    .filter(({ text }) => text.trim())
    .map((segment) => `${speakerOf(segment)}: ${segment.text.trim()}`)
    .join(' / ')
    .slice(-CONTEXT_CHARS)
}

const speakerOf = (segment: TranscriptSegment) =>
  nameIn(segment) ?? (segment.channel === 'mic' ? 'You' : 'Them')

/** A transcript that knows its speakers heads their words with their names, in the place of the channel. */
function nameIn({ speaker, channel }: TranscriptSegment): string | undefined {
  const name = speaker?.trim() || channel
  return isPlaceholderSpeaker(name) ? undefined : name
}

function offer(s: LiveActionSuggestion): void {
  if (unwanted.some((title) => bigramSimilarity(title, s.title) >= UNWANTED)) {
    report('dismissed', s)
    return
  }
  const { cards } = useActions.getState()
  if (cards.some((card) => card.s.key === s.key || isSameMatter(card.s, s))) return
  // What others owe is worth one card at a time.
  const kept = cards.filter((card) => !(s.owner === 'other' && isOthers(card) && card.status === 'ready'))
  const card: LiveActionCard = { s, status: 'ready', at: Date.now() }
  useActions.setState({ cards: [...kept, card].slice(-MOST_CARDS) })
}

const isOthers = ({ s }: LiveActionCard) => s.owner === 'other'

function report(feedback: LiveActionFeedback, s: LiveActionSuggestion, finalTitle?: string): void {
  ombrel.liveActions.feedback(feedback, s, finalTitle).catch(() => {})
}

function expire(): void {
  const { cards, edited } = useActions.getState()
  const old = cards.filter(
    ({ s, status, at }) => status === 'ready' && s.key !== edited?.key && Date.now() - at > ACTION_TTL_MS,
  )
  if (old.length === 0) return
  for (const { s } of old) report('expired', s)
  useActions.setState({ cards: cards.filter((card) => !old.includes(card)) })
}

/** Whether the user has to look at it before it is done. */
export function needsReview(s: LiveActionSuggestion): boolean {
  if (s.uncertainTerms.length > 0) return true
  if (s.owner === 'other') return false
  return s.missing.length > 0 || s.owner === 'unclear' || (s.type !== 'todo' && hasPassed(s))
}

/** "By noon" may have been said at noon. */
function hasPassed({ whenISO }: LiveActionSuggestion): boolean {
  return whenISO !== null && (momentOf(whenISO) ?? 0) <= Date.now()
}

/** The time that the dialog proposes, or none for what needs none. */
export function proposedWhen(s: LiveActionSuggestion): string {
  if (s.whenISO && !hasPassed(s)) return s.whenISO
  if (s.type === 'todo' && s.owner !== 'other') return ''
  return `${shiftDay(dayOf(Date.now()), 1)}T09:00`
}

export function onActionClick(s: LiveActionSuggestion): void {
  if (needsReview(s)) openClarify(s)
  else void execute(s)
}

export function openClarify(s: LiveActionSuggestion): void {
  useActions.setState({ edited: s })
}

export function closeClarify(): void {
  useActions.setState({ edited: null })
}

/** Does what the user has made of it in the dialog; an empty title keeps the suggested one. */
export function confirmClarify(words: string, when: string): void {
  const { edited: s } = useActions.getState()
  if (!s) return
  closeClarify()
  const title = words.trim() || s.title
  const owner = s.owner === 'other' ? 'other' : 'me'
  // Whoever gives a to-do a time wants to hear of it then.
  const type = s.type === 'todo' && when ? 'remind' : s.type
  void execute({ ...s, type, title, owner, whenISO: when || null, missing: [], uncertainTerms: [] }, s)
}

async function execute(s: LiveActionSuggestion, suggested = s): Promise<void> {
  const from = meeting
  report(s.title === suggested.title ? 'accepted' : 'edited', suggested, s.title)
  show({ s, status: 'running', at: Date.now() })
  const { ok, message } = await ombrel.liveActions.run(s).catch(() => ({ ok: false, message: 'Failed' }))
  if (from !== meeting || (ok && !isShown(s.key))) return
  // A failure also shows when its card is gone: the user counts on what was to be done.
  show({ s, status: ok ? 'done' : 'error', at: Date.now(), message })
  if (ok) setTimeout(() => from === meeting && remove(s.key), DONE_MS)
}

const isShown = (key: string) => useActions.getState().cards.some(({ s }) => s.key === key)

/** In its old place, if the card is still there: newer ones may have pushed it out while the user was in the dialog. */
function show(shown: LiveActionCard): void {
  const { cards } = useActions.getState()
  const place = cards.findIndex(({ s }) => s.key === shown.s.key)
  useActions.setState({ cards: place < 0 ? [...cards, shown].slice(-MOST_CARDS) : cards.with(place, shown) })
}

export function dismiss({ s, status }: LiveActionCard): void {
  unwanted.push(s.title)
  if (status === 'ready') report('dismissed', s)
  remove(s.key)
}

function remove(key: string): void {
  useActions.setState(({ cards }) => ({ cards: cards.filter(({ s }) => s.key !== key) }))
}
