// Has a model check a doubtful draft of a suggestion again, so that the user isn't bothered with cards that say little
// or don't concern them.

import type { LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import { looksVague } from '../../../shared/meetings/live-action-rules.ts'
import { CLARIFY_PROMPT } from './action-prompts.ts'
import { askQuickly } from './ask-model.ts'
import { readConfidence, readTerms, readTitle, timing } from './suggestion.ts'

export const MIN_CONFIDENCE = 0.6
const SURE = 0.8
const RATHER_SURE = 0.7
/** A new title that is shorter than this share of a good old one has lost something. */
const LEAST_SHARE_OF_LENGTH = 0.6

export function isDoubtful(draft: LiveActionSuggestion): boolean {
  return (
    draft.confidence < SURE ||
    draft.uncertainTerms.length > 0 ||
    draft.missing.length > 0 ||
    draft.owner === 'unclear' ||
    looksVague(draft.title)
  )
}

/**
 * Returns the improved draft, or null when it should not be shown. `before` are the lines that were said before, joined
 * by " / ".
 */
export async function clarify(
  draft: LiveActionSuggestion,
  before: string,
): Promise<LiveActionSuggestion | null> {
  const reply = await askQuickly(CLARIFY_PROMPT, questionAbout(draft, before))
  // The reply could not be read.
  if (!('keep' in reply)) return null
  const spoken = `${before} / ${draft.sourceText}`
  const ungrounded = (terms: string[]) => terms.filter((term) => !spoken.includes(term))
  const isWeak = looksVague(draft.title) || draft.confidence < RATHER_SURE || draft.owner === 'unclear'
  if (reply.keep !== true) {
    return isWeak ? null : { ...draft, uncertainTerms: ungrounded(draft.uncertainTerms) }
  }

  const title = betterTitle(draft.title, readTitle(reply.title))
  const found = readConfidence(reply.confidence, draft.confidence)
  const confidence = isWeak ? found : Math.max(found, draft.confidence)
  if (looksVague(title) || confidence < MIN_CONFIDENCE) return null
  const proposed = timing(draft.type, reply.when)
  return {
    ...draft,
    title,
    confidence,
    ...(proposed.whenISO && proposed),
    uncertainTerms: ungrounded(readTerms(reply.uncertain)),
  }
}

function questionAbout(draft: LiveActionSuggestion, before: string): string {
  const { type, title, whenISO: when, uncertainTerms: uncertain, speaker, sourceText } = draft
  const recent = before ? ['RECENT LINES:', ...before.split(' / ')] : []
  return [
    ...recent,
    `LINE (${speaker}): ${sourceText}`,
    `DRAFT: ${JSON.stringify({ type, title, when, uncertain })}`,
  ].join('\n')
}

function betterTitle(title: string, proposal: string): string {
  if (!proposal || looksVague(proposal)) return title
  const hasLost = !looksVague(title) && proposal.length < LEAST_SHARE_OF_LENGTH * title.length
  return hasLost ? title : proposal
}
