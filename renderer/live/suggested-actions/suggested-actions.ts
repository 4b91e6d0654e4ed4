// Looks in the transcript of the running meeting for promises, and keeps the cards that suggest a reminder or a to-do for them.
// Nothing is done before the user accepts a card.

import { create } from 'zustand'
import type { LiveActionFeedback, LiveActionSuggestion } from '../../../src/shared/contract/live-actions.ts'
import type { TranscriptSegment } from '../../../src/shared/contract/meetings.ts'
import type { RecordingUpdate } from '../../../src/shared/contract/recording.ts'
import { dayOf, MORNING, momentOf, shiftDay, timeOfMinutes } from '../../../src/shared/dates/days.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import {
  bigramSimilarity,
  isSameMatter,
  mayHoldAction,
} from '../../../src/shared/meetings/live-action-rules.ts'
import { anchorSeconds } from '../../../src/shared/meetings/moments.ts'
import { isPlaceholderSpeaker } from '../../../src/shared/meetings/placeholder-speakers.ts'
import { ombrel } from '../../ombrel.ts'
import { transcriptSegmentKey } from '../../transcript/segment-key.ts'
import { segmentStart } from '../../transcript/segment-times.ts'
import { languageNow } from '../../ui/language.ts'
import { CJK_PARTICLE_END } from '../question-line.ts'
import { useLive } from '../recording.ts'

/** An unused card disappears after this time. */
const CARD_LIFETIME_MS = 4 * 60_000
const SWEEP_MS = 15_000
/** How long a card still shows that its action has worked. */
const DONE_MS = 8000
const MOST_ASKED = 2
const MOST_CARDS = 3
const CONTEXT_LINES = 4
const CONTEXT_CHARS = 700
/** A suggestion is not shown if its title is at least this similar to that of a dismissed one. */
const UNWANTED_SIMILARITY = 0.5

export interface LiveActionCard {
  suggestion: LiveActionSuggestion
  status: 'ready' | 'running' | 'done' | 'error'
  /** When the card was shown. */
  at: number
  /** The result of the action, or why it has failed. */
  message?: string
}

interface LiveActions {
  /** Oldest first. */
  cards: LiveActionCard[]
  /** The suggestion that is open in the dialog. */
  edited: LiveActionSuggestion | null
}

export const useActions = create<LiveActions>(() => ({ cards: [], edited: null }))

let meeting: string | undefined
/** The number of lines of the transcript that were checked. */
let scanned = 0
/** The number of lines that the core has not answered yet. */
let asked = 0
/** The titles of dismissed suggestions. */
let unwanted: string[] = []

/** Keeps looking for suggestions while a meeting runs. Returns a function that stops this. */
export function followTranscript(): () => void {
  takeUpdate(useLive.getState().live)
  const stopListening = useLive.subscribe(({ live }, before) => live !== before.live && takeUpdate(live))
  const sweep = setInterval(expire, SWEEP_MS)
  return () => {
    stopListening()
    clearInterval(sweep)
  }
}

function takeUpdate(live: RecordingUpdate | null): void {
  const id = live?.state.session?.id
  if (id !== meeting) {
    meeting = id
    scanned = 0
    useActions.setState({ cards: [], edited: null })
    if (id) unwanted = []
  }
  if (id) scan()
}

/** Asks the core about the next lines that may contain a promise. When two answers are pending, the following lines wait. */
function scan(): void {
  const segments = useLive.getState().live?.segments ?? []
  for (; scanned < segments.length; scanned++) {
    const { text } = segments[scanned]!
    if (!mayHoldAction(text) || endsLikeQuestion(text) || isLongAgo(segments, scanned)) continue
    if (asked === MOST_ASKED) return
    void ask(segments, scanned)
  }
}

/**
 * Whether a line is so old that its card would have disappeared by now. This matters when Ombrel starts during a meeting and gets
 * the whole transcript at once.
 */
function isLongAgo(segments: TranscriptSegment[], index: number): boolean {
  const secondsAt = (place: number) => anchorSeconds(segmentStart(segments.at(place)!.time))
  return secondsAt(-1) - secondsAt(index) > CARD_LIFETIME_MS / 1000
}

/** Whether a line is a question. "Can you send it tomorrow?" is no promise. */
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
  // Goes on with the next lines, even if another meeting has begun since: its lines may have waited for this answer.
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

/** Returns the name of the speaker, if it is known. Some transcripts have the name in the place of the channel. */
function nameIn({ speaker, channel }: TranscriptSegment): string | undefined {
  const name = speaker?.trim() || channel
  return isPlaceholderSpeaker(name) ? undefined : name
}

function offer(suggestion: LiveActionSuggestion): void {
  if (unwanted.some((title) => bigramSimilarity(title, suggestion.title) >= UNWANTED_SIMILARITY)) {
    report('dismissed', suggestion)
    return
  }
  const { cards } = useActions.getState()
  if (
    cards.some((card) => card.suggestion.key === suggestion.key || isSameMatter(card.suggestion, suggestion))
  )
    return
  // Only one card is about a promise of somebody else, so a new one replaces it.
  const kept = cards.filter(
    (card) => !(suggestion.owner === 'other' && isOthers(card) && card.status === 'ready'),
  )
  const card: LiveActionCard = { suggestion, status: 'ready', at: Date.now() }
  useActions.setState({ cards: [...kept, card].slice(-MOST_CARDS) })
}

const isOthers = ({ suggestion }: LiveActionCard) => suggestion.owner === 'other'

function report(feedback: LiveActionFeedback, suggestion: LiveActionSuggestion, finalTitle?: string): void {
  ombrel.liveActions.feedback(feedback, suggestion, finalTitle).catch(() => {})
}

function expire(): void {
  const { cards, edited } = useActions.getState()
  const old = cards.filter(
    ({ suggestion, status, at }) =>
      status === 'ready' && suggestion.key !== edited?.key && Date.now() - at > CARD_LIFETIME_MS,
  )
  if (old.length === 0) return
  for (const { suggestion } of old) report('expired', suggestion)
  useActions.setState({ cards: cards.filter((card) => !old.includes(card)) })
}

/** Whether the user has to check the suggestion in the dialog before it is carried out. */
export function needsReview(suggestion: LiveActionSuggestion): boolean {
  if (suggestion.uncertainTerms.length > 0) return true
  if (suggestion.owner === 'other') return false
  return (
    suggestion.missing.length > 0 ||
    suggestion.owner === 'unclear' ||
    (suggestion.type !== 'todo' && hasPassed(suggestion))
  )
}

/** The time may have passed already, for instance when somebody says "by noon" at noon. */
function hasPassed({ whenISO }: LiveActionSuggestion): boolean {
  return whenISO !== null && (momentOf(whenISO) ?? 0) <= Date.now()
}

/** Returns the time that the dialog proposes, or an empty text for a to-do without a time. */
export function proposedWhen(suggestion: LiveActionSuggestion): string {
  if (suggestion.whenISO && !hasPassed(suggestion)) return suggestion.whenISO
  if (suggestion.type === 'todo' && suggestion.owner !== 'other') return ''
  return `${shiftDay(dayOf(Date.now()), 1)}T${timeOfMinutes(MORNING)}`
}

export function onActionClick(suggestion: LiveActionSuggestion): void {
  if (needsReview(suggestion)) openActionDialog(suggestion)
  else void execute(suggestion)
}

export function openActionDialog(suggestion: LiveActionSuggestion): void {
  useActions.setState({ edited: suggestion })
}

export function closeActionDialog(): void {
  useActions.setState({ edited: null })
}

/** Carries out the suggestion as the user has changed it in the dialog. With an empty title, it keeps the suggested one. */
export function confirmActionDialog(words: string, when: string): void {
  const { edited: suggestion } = useActions.getState()
  if (!suggestion) return
  closeActionDialog()
  const title = words.trim() || suggestion.title
  const owner = suggestion.owner === 'other' ? 'other' : 'me'
  // A to-do with a time becomes a reminder.
  const type = suggestion.type === 'todo' && when ? 'remind' : suggestion.type
  void execute(
    { ...suggestion, type, title, owner, whenISO: when || null, missing: [], uncertainTerms: [] },
    suggestion,
  )
}

async function execute(suggestion: LiveActionSuggestion, suggested = suggestion): Promise<void> {
  const from = meeting
  report(suggestion.title === suggested.title ? 'accepted' : 'edited', suggested, suggestion.title)
  show({ suggestion, status: 'running', at: Date.now() })
  const { ok, message } = await ombrel.liveActions
    .run(suggestion)
    .catch(() => ({ ok: false, message: textIn(languageNow(), { en: 'Failed', zh: '没成功' }) }))
  if (from !== meeting || (ok && !isShown(suggestion.key))) return
  // A failure is shown even if the card was dismissed, because the user counts on the reminder.
  show({ suggestion, status: ok ? 'done' : 'error', at: Date.now(), message })
  if (ok) setTimeout(() => from === meeting && remove(suggestion.key), DONE_MS)
}

const isShown = (key: string) => useActions.getState().cards.some(({ suggestion }) => suggestion.key === key)

/** Updates a card in its place. If newer cards have replaced it while the dialog was open, it is added again. */
function show(shown: LiveActionCard): void {
  const { cards } = useActions.getState()
  const place = cards.findIndex(({ suggestion }) => suggestion.key === shown.suggestion.key)
  useActions.setState({ cards: place < 0 ? [...cards, shown].slice(-MOST_CARDS) : cards.with(place, shown) })
}

export function dismiss({ suggestion, status }: LiveActionCard): void {
  unwanted.push(suggestion.title)
  if (status === 'ready') report('dismissed', suggestion)
  remove(suggestion.key)
}

function remove(key: string): void {
  useActions.setState(({ cards }) => ({ cards: cards.filter(({ suggestion }) => suggestion.key !== key) }))
}
