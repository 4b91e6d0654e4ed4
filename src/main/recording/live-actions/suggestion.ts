import { clamp } from '../../../shared/clamp.ts'
import type { LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import { momentOf } from '../../../shared/dates/days.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { filledTexts, flag, text } from '../../../shared/untrusted.ts'

const TYPES = ['meeting', 'remind', 'todo'] as const
const OWNERS = ['me', 'other', 'unclear'] as const
const TITLE_CHARS = 120
const MOST_TERMS = 4
const USUAL_CONFIDENCE = 0.5

/** A line of the transcript in which a model looks for a commitment. */
export interface SpokenLine {
  /** The id by which the live window knows the line. */
  key: string
  text: string
  /** "You", a name, or "Them". */
  speaker: string
}

/** Makes a suggestion from the reply of a model about a line. Returns null when there is nothing to do. */
export function readSuggestion(
  found: Record<string, unknown>,
  { key, text: sourceText, speaker }: SpokenLine,
): LiveActionSuggestion | null {
  const type = TYPES.find((known) => known === found.type)
  const title = readTitle(found.title)
  if (!type || !title) return null
  const owner = OWNERS.find((known) => known === found.owner) ?? 'unclear'
  return {
    key,
    type,
    title,
    ...timing(type, found.when),
    sourceText,
    owner,
    forMe: owner === 'me' || flag(found.forMe),
    confidence: readConfidence(found.confidence, USUAL_CONFIDENCE),
    uncertainTerms: readTerms(found.uncertain),
    speaker,
  }
}

export function readTitle(value: unknown): string {
  return excerpt(inOneLine(text(value)), 0, TITLE_CHARS)
}

/** The time of the suggestion, as "2026-11-18T09:00", and whether the user still has to give one. */
export function timing(
  type: LiveActionSuggestion['type'],
  when: unknown,
): Pick<LiveActionSuggestion, 'whenISO' | 'missing'> {
  // Some models add seconds and a time zone, but still mean the time on the user's clock.
  const [time = ''] = /^\d{4}-\d\d-\d\dT\d\d:\d\d/.exec(text(when)) ?? []
  const whenISO = momentOf(time) === null ? null : time
  return { whenISO, missing: type !== 'todo' && !whenISO ? ['when'] : [] }
}

export function readConfidence(value: unknown, usual: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? clamp(value, 0, 1) : usual
}

/** Returns names that the speech recognition may have got wrong. */
export function readTerms(value: unknown): string[] {
  return filledTexts(value)
    .map((term) => term.trim())
    .slice(0, MOST_TERMS)
}
