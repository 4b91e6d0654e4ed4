// Carries out what the user has approved, each action once: when nobody can tell what came of one, the user is asked to
// look. A mail that goes out twice is worse than one that has to be asked for again.

import type { Texts } from '../../../shared/interface-language.ts'
import { errMsg } from '../../../shared/text.ts'
import {
  closeProposals,
  markStarted,
  type Proposal,
  proposalsById,
} from '../../assistant/approvals/proposals.ts'
import { callTool } from '../../assistant/trust/write-gate.ts'
import { createTurn, type Turn } from '../../assistant/turn.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { delay } from '../../foundation/delay.ts'
import { noticeLanguage } from '../notice-language.ts'
import { takeTurn } from '../turn-slot.ts'
import { type Outcome, outcomeText } from './approved-outcome.ts'

const PATIENCE_MS = 120_000

/** The name of the turn. */
const DOING: Texts = { en: 'Doing what you approved', zh: '正在办你点头的事' }

/** Answers "busy", and has begun nothing, while the assistant does something else. */
export async function runApprovedActions(ids: string[]): Promise<'done' | 'busy'> {
  const language = await noticeLanguage()
  const approved = proposalsById(ids)
  if (approved.length === 0) return 'done'
  return takeTurn(DOING[language], async ({ signal }) => {
    const tell = (outcomes: Outcome[]) =>
      postAssistantNotice(outcomeText(outcomes, language), { quotesOthers: true })
    // Ombrel ended in the middle of these. They stay open until the user has been told.
    const cutOff = approved.filter(({ startedAt }) => startedAt)
    await tell(cutOff.map((proposal) => ({ proposal, became: 'cutOff' })))
    closeProposals(
      cutOff.map(({ id }) => id),
      'interrupted',
    )

    const turn = createTurn({ signal, approved, othersWords: 'read' })
    const outcomes: Outcome[] = []
    for (const proposal of approved) {
      // The user may have thought better of it while another one was carried out.
      if (proposalsById([proposal.id]).length === 0) continue
      const became = await carryOut(proposal, turn)
      closeProposals([proposal.id], became === 'done' || became === 'failed' ? became : 'interrupted')
      if (became !== 'done') console.warn(`[approvals] ${proposal.name}: ${became}`)
      outcomes.push({ proposal, became })
    }
    await tell(outcomes)
    return 'done' as const
  })
}

async function carryOut(proposal: Proposal, turn: Turn): Promise<Outcome['became']> {
  if (turn.signal.aborted) return 'failed'
  try {
    markStarted(proposal.id)
  } catch (error) {
    console.error(`[approvals] not begun, as a crash would have it done twice: ${errMsg(error)}`)
    return 'failed'
  }
  try {
    const result = await Promise.race([callTool(proposal, turn), delay(PATIENCE_MS)])
    if (!result) return 'unanswered'
    if (result.isUnsure) return 'brokenOff'
    return result.done ? 'done' : 'failed'
  } catch {
    // Only a cancelled turn ends so.
    return 'brokenOff'
  }
}
