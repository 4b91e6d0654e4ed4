/*
 * Puts the user's reaction to a card into the evaluation log beside the suggestion it answers,
 * including the spoken words and the confidence, with a final title set apart when it differs from
 * the suggested one.
 */
import type { LiveActionFeedback, LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'

/** Logs what the user did with a card. */
export function logFeedback(
  feedback: LiveActionFeedback,
  suggestion: LiveActionSuggestion,
  finalTitle?: string,
): void {
  const { key, type, owner, confidence, title, uncertainTerms: uncertain, sourceText: text } = suggestion
  logDecision('live-actions', {
    kind: 'feedback',
    feedback,
    key,
    type,
    owner,
    confidence,
    title,
    ...(finalTitle !== title && { finalTitle }),
    uncertain,
    text,
  })
}
