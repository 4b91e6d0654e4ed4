// Handles a tap on the chips below a reminder of open loops.

import type { ChipAnswer } from '../../../shared/contract/bot-chat.ts'
import type { InterfaceLanguage, Texts } from '../../../shared/interface-language.ts'
import { errMsg } from '../../../shared/text.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { rateOutbox } from '../../chat/outbox.ts'
import { cancelReminders } from '../../followups/cancel-reminders.ts'
import { answerFollowUps, type LoopAnswer } from '../../followups/loop-answers.ts'
import { noticeLanguage } from '../../turns/notice-language.ts'
import { quietly } from '../../turns/quietly.ts'

/**
 * The keys are the part of a chip before the colon: "[loop_done:abcdefgh] Done" arrives as action
 * `loop_done` with argument `abcdefgh`. Renaming one here leaves chips that were already sent
 * without an answer.
 */
const ANSWERS: Record<string, LoopAnswer> = { loop_done: 'done', loop_later: 'later', loop_drop: 'drop' }

/**
 * The reply when a tap changes no loop, such as a second tap on the same chip.
 */
const NOTHING_CHANGED: Texts = { en: 'That one is already taken care of.', zh: '这件已经处理过了。' }
const NOT_SAVED: Texts = {
  en: "That didn't save — please tap it once more.",
  zh: '这一下没记上，请再点一次。',
}
const CHANGED: Record<LoopAnswer, Texts<{ one: string; several: string }>> = {
  done: {
    en: {
      one: "Got it — marked it done. I won't bring it up again.",
      several: "Got it — marked them done. I won't bring them up again.",
    },
    zh: { one: '好，这件记为完成，不再提了。', several: '好，这几件都记为完成，不再提了。' },
  },
  later: {
    en: {
      one: "OK — I'll bring it up again tomorrow morning.",
      several: "OK — I'll bring them up again tomorrow morning.",
    },
    zh: { one: '好，明天早上再提。', several: '好，明天早上再提。' },
  },
  drop: {
    en: { one: "OK — I won't raise this again.", several: "OK — I won't raise these again." },
    zh: { one: '好，这件不再提了。', several: '好，这几件不再提了。' },
  },
}

/** Returns null for any other chip. `argument` has the ids of the loops. */
export async function answerLoopChip(action: string, argument: string): Promise<ChipAnswer | null> {
  // `hasOwn` keeps names that every object inherits, such as "constructor", from passing as an
  // answer.
  const answer = Object.hasOwn(ANSWERS, action) ? ANSWERS[action] : undefined
  if (!answer) return null
  const language = await noticeLanguage()
  try {
    // "aaaaaaaa.bbbbbbbb" becomes two ids. What follows works with `changed` rather than with the
    // ids of the chip, since a loop may be settled already or unknown.
    const changed = answerFollowUps(answer, argument.split('.'))
    if (answer === 'done') quietly(() => cancelReminders(changed))
    // A tap that changed nothing is no rating. "Later" counts as positive like "done"; only "drop"
    // speaks against such reminders.
    if (changed.length > 0) quietly(() => rateOutbox(answer === 'drop' ? 'neg' : 'pos', 'follow-ups'))
    await tell(textFor(answer, changed.length, language))
    return { ok: true, note: '' }
  } catch (error) {
    console.error(`[follow-ups] an answer was not saved: ${errMsg(error)}`)
    await tell(NOT_SAVED[language])
    return { ok: false, note: '' }
  }
}

function textFor(answer: LoopAnswer, count: number, language: InterfaceLanguage): string {
  // This has to come first, since a count of 0 would otherwise pick the words for several.
  if (count === 0) return NOTHING_CHANGED[language]
  return CHANGED[answer][language][count === 1 ? 'one' : 'several']
}

/**
 * The notices are fixed sentences without any title of a loop, so they quote nobody.
 */
const tell = (words: string) => postAssistantNotice(words, { quotesOthers: false })
