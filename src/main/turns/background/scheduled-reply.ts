// Makes the message for the user from the assistant's answer to a scheduled task.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import type { Answer } from '../../assistant/answer.ts'
import { proposalCard } from '../../assistant/approvals/card.ts'
import { fileProposals } from '../../assistant/approvals/proposals.ts'
import { splitReply } from '../../assistant/reply-blocks.ts'
import type { AssistantWords } from '../../chat/post-row.ts'
import { splitProgressNotes, writeTaskProgress } from '../../tasks/schedules/progress-notes.ts'
import { quietly } from '../quietly.ts'

const SAYS_SKIP = /^[ \t]*SKIP[ \t\r]*$/m

/** Returns null when there is nothing to tell the user this time. */
export function messageFrom(
  schedule: Schedule,
  answer: Answer,
  language: InterfaceLanguage,
): AssistantWords | null {
  const { clean, notes } = splitProgressNotes(answer.content)
  if (notes !== null) keepNotes(schedule, notes, answer)
  const { text, chips } = splitReply(clean)
  const isSkipped = SAYS_SKIP.test(text) || (!text && notes !== null)

  const proposals = quietly(() => fileProposals(answer.prepared, 'schedule')) ?? []
  if (proposals.length > 0) {
    const card = proposalCard(proposals, language)
    const said = isSkipped || !text ? [] : [text]
    return {
      content: [...said, card.text].join('\n\n'),
      suggestions: card.chips.map(withoutMark),
      // The prepared actions may come from what the assistant has read.
      quotesOthers: true,
    }
  }
  if (isSkipped) return null
  return {
    content: text || '(the scheduled task produced no output)',
    suggestions: chips,
    asksGoAhead: answer.held.length > 0,
    quotesOthers: answer.quotesOthers,
  }
}

const withoutMark = (chip: string) => chip.replace(/^>>> /, '')

/**
 * Keeps what a routine notes for its next run. A task of the user may act without asking, so its notes are dropped when
 * the assistant has read other people's words: these could otherwise steer the next run.
 */
function keepNotes({ id, spec, origin }: Schedule, notes: string, { teaches }: Answer): void {
  if (spec.kind === 'once' || (teaches === 'nothing' && origin === 'user')) return
  quietly(() => writeTaskProgress(id, notes))
}
