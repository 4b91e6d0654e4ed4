// Carries out the actions that the user has approved. When it is unknown whether an action went through, it is not
// repeated, and the user is asked to check: a mail that goes out twice is worse than one that has to be approved again.

import { inTime } from '../../../shared/in-time.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { errMsg } from '../../../shared/text.ts'
import {
  closeProposals,
  markStarted,
  type Proposal,
  proposalsById,
} from '../../assistant/approvals/proposals.ts'
import { stillGoesTo } from '../../assistant/skills/destination.ts'
import { createTurn, type Turn } from '../../assistant/turn.ts'
import { callTool } from '../../assistant/write-gate.ts'
import { marksOfAll } from '../../chat/marks.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { loginState } from '../../google/sign-in.ts'
import { noticeLanguage } from '../notice-language.ts'
import { takeTurn } from '../turn-slot.ts'
import { type Outcome, outcomeText } from './approved-outcome.ts'

const LONGEST_ACTION_MS = 120_000

const TURN_LABEL: Texts = { en: 'Doing what you approved', zh: '正在办你点头的事' }

/**
 * Returns "busy" without beginning anything when the assistant is doing something else. `typedAt` is the time stamp of the message that has
 * approved the actions, if the user has typed one.
 */
export async function runApprovedActions(
  ids: string[],
  typedAt: number | null = null,
): Promise<'done' | 'busy'> {
  const language = await noticeLanguage()
  const approved = proposalsById(ids)
  if (approved.length === 0) return 'done'
  return takeTurn(TURN_LABEL[language], async ({ signal }) => {
    const tell = (outcomes: Outcome[]) =>
      postAssistantNotice(outcomeText(outcomes, language), {
        ...marksOfAll(outcomes.map(({ proposal }) => proposal)),
        answers: typedAt,
      })
    // Ombrel was closed in the middle of these actions. They stay open until the user has been told.
    const cutOff = approved.filter(({ startedAt }) => startedAt)
    await tell(cutOff.map((proposal) => ({ proposal, state: 'cutOff' })))
    closeProposals(
      cutOff.map(({ id }) => id),
      'interrupted',
    )

    const turn = createTurn({ signal, approved, occasion: 'ownTask' })
    const outcomes: Outcome[] = []
    for (const proposal of approved) {
      // The user may have declined this action while another one was carried out.
      if (proposalsById([proposal.id]).length === 0) continue
      // What is made of it has the marks of the turn that has prepared it.
      const { quotesOthers, quotesMail } = proposal
      const state = await carryOut(proposal, { ...turn, othersWords: quotesOthers, readsMail: quotesMail })
      const isKnown = state === 'done' || state === 'failed' || state === 'moved'
      closeProposals([proposal.id], isKnown ? state : 'interrupted')
      if (state !== 'done') console.warn(`[approvals] ${proposal.name}: ${state}`)
      outcomes.push({ proposal, state })
    }
    await tell(outcomes)
    return 'done' as const
  })
}

async function carryOut(proposal: Proposal, turn: Turn): Promise<Outcome['state']> {
  if (turn.signal.aborted) return 'failed'
  if (proposal.destination && !stillGoesTo(proposal.destination, proposal)) {
    // Just after a sign-in, it isn't known yet whose account it is.
    return loginState().state === 'waiting' ? 'failed' : 'moved'
  }
  try {
    markStarted(proposal.id)
  } catch (error) {
    console.error(`[approvals] not begun, as a crash would have it done twice: ${errMsg(error)}`)
    return 'failed'
  }
  try {
    const result = await inTime(LONGEST_ACTION_MS, callTool(proposal, turn))
    if (!result) return 'unanswered'
    if (result.isUnsure) return 'brokenOff'
    return result.done ? 'done' : 'failed'
  } catch {
    // `callTool` throws only when the turn was cancelled.
    return 'brokenOff'
  }
}
