// Looks for a commitment in a line of the running meeting. A model is asked only where the words make one likely, and
// the same thing is suggested only once: too many cards would disturb the user in the middle of a conversation.

import type { LiveActionInput, LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import { isSameMatter, mayHoldAction } from '../../../shared/meetings/live-action-rules.ts'
import { inOneLine } from '../../../shared/text.ts'
import { namesDayInOtherLanguage } from '../../../shared/words/days-in-other-languages.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { modelFailure } from '../../gateway/model-failure.ts'
import { vocabularyPromptBlock } from '../../knowledge/personal-vocabulary.ts'
import { ownNames } from '../../summaries/prompt/user-name.ts'
import { perRecording, recorder } from '../recorder.ts'
import { extractionPrompt } from './action-prompts.ts'
import { askQuickly } from './ask-model.ts'
import { clarify, isDoubtful, MIN_CONFIDENCE } from './clarify-action.ts'
import { readSuggestion, type SpokenLine } from './suggestion.ts'

const RECENT_TITLE_MS = 20 * 60_000
const LINE_KEY_CHARS = 120

/**
 * Words such as "you" or "we", by which others address or include the user. What they say without such a word is
 * between them.
 */
const ADDRESSES_USER = /你|您|咱们|我们|帮我|帮忙|麻烦|\b(?:you|your|we|us|let['’]?s|please)\b/i

/** The lines of a meeting that a model has already read. A sentence from an earlier meeting is read again. */
const linesOf = perRecording(() => new Set<string>())
/** What was suggested in the last minutes. */
let recent: (Pick<LiveActionSuggestion, 'title' | 'whenISO'> & { at: number })[] = []

/** Returns a suggestion for a line, or null when there is none. Never throws. */
export async function detectLiveAction(input: LiveActionInput): Promise<LiveActionSuggestion | null> {
  const text = input.text.trim()
  if (!mayHoldAction(text)) return null
  const recording = recorder.current()
  if (!recording) return null
  const own = await ownNames(recording.id).catch(() => [])
  const speaker = speakerOf(input, own)
  if (speaker !== 'You' && !ADDRESSES_USER.test(text) && !namesDayInOtherLanguage(text)) {
    logDecision('live-actions', { kind: 'skipped', reason: 'other-not-addressing', speaker, text })
    return null
  }
  const lines = linesOf(recording)
  const key = inOneLine(text).toLowerCase().slice(0, LINE_KEY_CHARS)
  if (lines.has(key)) return null
  lines.add(key)
  try {
    const before = own.reduce((spoken, name) => spoken.replaceAll(`${name}: `, 'You: '), input.prev ?? '')
    return await examine({ key: input.key, text, speaker }, before)
  } catch (error) {
    // The message of a failed call may quote the meeting, so only the kind of failure is logged.
    console.error(`[liveActions] extraction failed: ${modelFailure(error)}`)
    lines.delete(key)
    return null
  }
}

/**
 * Returns who said a line: "You", a name, or "Them". A name counts more than the channel, since the microphone may hear
 * everybody in the room. `own` are the names of the user.
 */
function speakerOf({ channel, speaker = '' }: LiveActionInput, own: string[]): string {
  const name = speaker.trim()
  if (own.includes(name)) return 'You'
  const isNamed = name !== '' && own.length > 0
  return channel === 'mic' && !isNamed ? 'You' : name || 'Them'
}

async function examine(line: SpokenLine, before: string): Promise<LiveActionSuggestion | null> {
  const { speaker, text } = line
  const draft = await draftFrom(line, before)
  if (!draft) {
    logDecision('live-actions', { kind: 'detected', outcome: 'none', speaker, text })
    return null
  }
  const suggestion = isDoubtful(draft) ? await checkAgain(draft, before) : draft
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

async function checkAgain(draft: LiveActionSuggestion, before: string): Promise<LiveActionSuggestion | null> {
  const kept = await clarify(draft, before).catch((error) => {
    console.warn(`[liveActions] clarify failed: ${modelFailure(error)}`)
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

/**
 * Whether the same thing was suggested a short while ago. A new suggestion is remembered even if it will not be shown,
 * since it would be no better the second time.
 */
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
