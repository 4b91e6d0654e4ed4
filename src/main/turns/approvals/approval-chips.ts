// The assistant prepares actions and asks about them on a card in the chat. This module handles the user's answer: a tap
// on one of the card's chips, or a typed "yes".

import type { BotMessage, ChipAnswer } from '../../../shared/contract/bot-chat.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { isCardTapped, preparedIn, tapCard } from '../../assistant/approvals/held-calls.ts'
import {
  closeProposals,
  extendApproved,
  type Proposal,
  proposalsById,
} from '../../assistant/approvals/proposals.ts'
import { rowToApprove } from '../../assistant/conversation/go-ahead.ts'
import { isYes } from '../../assistant/trust/users-wish.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { rateOutbox } from '../../chat/outbox.ts'
import { queueWork } from '../../tasks/work-queue.ts'
import { noticeLanguage } from '../notice-language.ts'
import { quietly } from '../quietly.ts'

/** For notices that contain only Ombrel's own words. */
const OURS = { quotesOthers: false }

const GONE: Texts = {
  en: 'That one is already taken care of, or it lapsed.',
  zh: '这件已经处理过了，或者放得太久作废了。',
}
const YES: Texts = { en: 'Yes, go ahead', zh: '好的，做吧' }
const DROPPED: Texts = { en: "OK — I won't.", zh: '好，不做了。' }

/**
 * Handles a tap on a chip of a card: `act_ok` approves, `act_no` declines, and `act_yes` has the page send the "yes" for which an answer
 * has asked. Returns null for any other chip. `typedAt` is the time stamp of the message with which the user has said the same.
 */
export async function answerApprovalChip(
  action: string,
  argument: string,
  typedAt: number | null = null,
): Promise<ChipAnswer | null> {
  if (!['act_yes', 'act_ok', 'act_no'].includes(action)) return null
  const language = await noticeLanguage()
  if (action === 'act_yes') {
    tapCard(argument)
    return { ok: true, note: YES[language] }
  }
  const proposals = waitingIn(argument)
  if (proposals.length === 0) {
    await postAssistantNotice(GONE[language], { ...OURS, answers: typedAt })
  } else if (action === 'act_ok') {
    approve(proposals, typedAt)
    quietly(() => rateOutbox('pos', 'approval'))
  } else {
    closeProposals(idsOf(proposals), 'declined')
    quietly(() => rateOutbox('neg', 'approval'))
    await postAssistantNotice(DROPPED[language], OURS)
  }
  return { ok: true, note: '' }
}

/**
 * Returns what a typed "yes" approves, as the argument of the `act_ok` chip that means the same. Only the card that asked
 * last counts. Null when the words approve nothing.
 */
export async function approvedByWords(
  { content, ts }: Pick<BotMessage, 'content' | 'ts'>,
  rows: readonly BotMessage[],
): Promise<string | null> {
  const above = isCardTapped() ? null : rowToApprove(rows, ts)
  const prepared = above?.role === 'assistant' ? preparedIn(above) : []
  const ids = prepared.join('.')
  return waitingIn(ids).length > 0 && (await isYes(content, prepared.length)) ? ids : null
}

const idsOf = (proposals: Proposal[]) => proposals.map(({ id }) => id)

/** The actions of a chip that are still open. An action that has begun can be neither approved again nor declined. */
function waitingIn(argument: string): Proposal[] {
  const ids = argument.split('.').filter((id) => /^[a-z]{8}$/.test(id))
  return proposalsById(ids).filter(({ startedAt }) => !startedAt)
}

/** Approved actions go through the queue, since the assistant may be busy and Ombrel may be closed before it is free. */
function approve(proposals: Proposal[], typedAt: number | null): void {
  const ids = idsOf(proposals)
  extendApproved(ids)
  // The queue takes each key only once. The number of tries lets an action that has failed be approved again.
  const tries = proposals.reduce((sum, proposal) => sum + (proposal.tries ?? 0), 0)
  queueWork('approval-answer', `approval:${ids.join('.')}:${tries}`, { payload: { ids, typedAt } })
}
