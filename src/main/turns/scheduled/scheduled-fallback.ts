// What the user gets when the assistant could not carry out a scheduled task.

import type { Schedule } from '../../../shared/contract/bot-schedules.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { knownReason } from '../turn-failure.ts'

/**
 * How the user can make up for a missed run. A routine has a "Run now" button, but a one-time task is no longer listed.
 */
const CATCH_UP: Record<'routine' | 'once', Texts> = {
  routine: {
    en: 'tap "Run now" in To-dos → Routines',
    zh: '在「待办」的例行任务里点「现在跑一次」',
  },
  once: { en: 'ask me for it here', zh: '在这里跟我说一声' },
}

const INSTRUCTION_CHARS = 120

/**
 * For when a task is due and the assistant can't be reached. The text includes a short instruction, since that may be all
 * that the user needs, as in "Call Ann on 555".
 */
export function dueText({ instruction }: Schedule): Texts {
  const words = instruction.length <= INSTRUCTION_CHARS ? instruction : ''
  return {
    en: `It's time${words && `: ${words}`}\nI'm not connected just now, and will keep trying for a quarter of an hour.`,
    zh: `到时间了${words && `：${words}`}\n我现在连不上，接下来一刻钟会接着试。`,
  }
}

/** For a task that is given up after several tries without a network. */
export function offlineText({ title, spec }: Schedule): Texts {
  const { en, zh } = CATCH_UP[spec.kind === 'once' ? 'once' : 'routine']
  return {
    en: `The network stayed away, so I skipped "${title}" this time. Once you're back online, ${en} and I'll catch up.`,
    zh: `刚才一直没连上网络，「${title}」这次先跳过了。网络恢复后，${zh}就能补上。`,
  }
}

/** For a task that failed for a reason other than the network. */
export function failureText({ title, spec }: Schedule, error?: unknown): Texts {
  const { en, zh } = CATCH_UP[spec.kind === 'once' ? 'once' : 'routine']
  const reason = knownReason(error)
  return {
    en: `"${title}" didn't go through this time — noted. ${reason ? `${reason.en} ` : ''}To catch up now, ${en}.`,
    zh: `「${title}」这次没跑成，我记下了。${reason?.zh ?? ''}想现在补上的话，${zh}。`,
  }
}
