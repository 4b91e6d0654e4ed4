// Looks for a commitment in a line of the running meeting. A model is asked only where the words make one likely, and the
// same thing is suggested once: a card that comes too often is a nuisance in the middle of a talk.

import type { LiveActionInput, LiveActionSuggestion } from '../../../shared/contract/recording.ts'
import { isSameMatter, mayHoldAction } from '../../../shared/meetings/live-actions.ts'
import { modelFailure } from '../../../shared/model-failure.ts'
import { errMsg, inOneLine } from '../../../shared/text.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { vocabularyPromptBlock } from '../../knowledge/personal-vocabulary.ts'
import { ownNames } from '../../minutes/prompt/user-name.ts'
import { getLastBroadcast } from '../broadcast.ts'
import { extractionPrompt } from './action-prompts.ts'
import { askQuickly } from './ask-model.ts'
import { clarify, isShaky, MIN_CONFIDENCE } from './clarify-action.ts'
import { readSuggestion, type SpokenLine } from './suggestion.ts'

const RECENT_TITLE_MS = 20 * 60_000
const LINE_KEY_CHARS = 120

/** What others say to each other is none of the user's business. */
const ADDRESSES_USER = /你|您|咱们|我们|帮我|帮忙|麻烦|\b(?:you|your|we|us|let['’]?s|please)\b/i

/** The lines of the present meeting that a model has read. */
let seen = { meeting: '', lines: new Set<string>() }
let recent: (Pick<LiveActionSuggestion, 'title' | 'whenISO'> & { at: number })[] = []

/** Never fails: without an answer there is nothing to suggest. */
export async function detectLiveAction(input: LiveActionInput): Promise<LiveActionSuggestion | null> {
  const text = input.text.trim()
  if (!mayHoldAction(text)) return null
  const meeting = getLastBroadcast()?.state.session?.id ?? ''
  const own = await ownNames(meeting).catch(() => [])
  const speaker = speakerOf(input, own)
  if (speaker !== 'You' && !ADDRESSES_USER.test(text)) {
    logDecision('live-actions', { kind: 'skipped', reason: 'other-not-addressing', speaker, text })
    return null
  }
  const lines = linesOf(meeting)
  const key = inOneLine(text).toLowerCase().slice(0, LINE_KEY_CHARS)
  if (lines.has(key)) return null
  lines.add(key)
  try {
    const before = own.reduce((spoken, name) => spoken.replaceAll(`${name}: `, 'You: '), input.prev ?? '')
    return await examine({ key: input.key, text, speaker }, before)
  } catch (error) {
    // The message of a failed call can quote what the model was asked.
    console.error(`[liveActions] extraction failed: ${modelFailure(errMsg(error))}`)
    lines.delete(key)
    return null
  }
}

/** A name says more than the channel: the microphone may hear everybody. `own` are the names of the user. */
function speakerOf({ channel, speaker = '' }: LiveActionInput, own: string[]): string {
  const name = speaker.trim()
  if (own.includes(name)) return 'You'
  const isNamed = name !== '' && own.length > 0
  return channel === 'mic' && !isNamed ? 'You' : name || 'Them'
}

/** A sentence of the last meeting counts again in this one. */
function linesOf(meeting: string): Set<string> {
  if (seen.meeting !== meeting) seen = { meeting, lines: new Set() }
  return seen.lines
}

async function examine(line: SpokenLine, before: string): Promise<LiveActionSuggestion | null> {
  const { speaker, text } = line
  const draft = await draftFrom(line, before)
  if (!draft) {
    logDecision('live-actions', { kind: 'detected', outcome: 'none', speaker, text })
    return null
  }
  const suggestion = isShaky(draft) ? await lookAgain(draft, before) : draft
  if (!suggestion) return null
  const { type, owner, forMe, confidence, title, whenISO: when, uncertainTerms: uncertain } = suggestion
  if (wasSuggested(suggestion)) {
    logDecision('live-actions', { kind: 'detected', outcome: 'duplicate', speaker, text, title })
    return null
  }
  const outcome = outcomeOf(suggestion)
  const decision = { type, owner, forMe, confidence, title, when, uncertain }
  logDecision('live-actions', { kind: 'detected', outcome, speaker, text, ...decision })
  return outcome.startsWith('shown') ? suggestion : null
}

async function draftFrom(line: SpokenLine, before: string): Promise<LiveActionSuggestion | null> {
  const context = before
    ? `CONTEXT (the preceding transcript lines, oldest first, separated by " / "):\n${before}\n`
    : ''
  const prompt = extractionPrompt(await vocabularyPromptBlock())
  const reply = await askQuickly(prompt, `${context}LINE (${line.speaker}): ${line.text}`)
  return readSuggestion(reply, line)
}

async function lookAgain(draft: LiveActionSuggestion, before: string): Promise<LiveActionSuggestion | null> {
  const kept = await clarify(draft, before).catch((error) => {
    console.warn(`[liveActions] clarify failed: ${modelFailure(errMsg(error))}`)
    return null
  })
  logDecision('live-actions', {
    kind: 'clarified',
    speaker: draft.speaker,
    text: draft.sourceText,
    draft: draft.title,
    kept: kept !== null,
    title: kept?.title,
    when: kept?.whenISO,
  })
  return kept
}

/** Notes what is new, also when it is not shown: it would be no better the second time. */
function wasSuggested({ title, whenISO }: LiveActionSuggestion): boolean {
  const now = Date.now()
  recent = recent.filter(({ at }) => now - at <= RECENT_TITLE_MS)
  const isKnown = recent.some((earlier) => isSameMatter(earlier, { title, whenISO }))
  if (!isKnown) recent.push({ title, whenISO, at: now })
  return isKnown
}

function outcomeOf({ owner, forMe, confidence }: LiveActionSuggestion) {
  const isShown = (owner !== 'other' || forMe) && confidence >= MIN_CONFIDENCE
  if (owner === 'other') return isShown ? 'shown-track' : 'hidden-other'
  return isShown ? 'shown' : 'hidden-low-confidence'
}
