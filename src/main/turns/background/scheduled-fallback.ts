// What the user gets when the assistant could not carry out a scheduled task.

import type { Schedule } from '../../../shared/contract/schedules.ts'
import { hasCjk } from '../../../shared/text.ts'
import type { Line } from '../../assistant/tools/tool.ts'
import { refusal } from '../turn-failure.ts'

/** A routine can be run between its times; what came once is no longer in any list. */
const CATCH_UP = {
  routine: {
    en: 'tap "Run now" in To-dos → Routines',
    zh: '在 To-dos → Routines 里点「立即运行」',
  },
  once: { en: 'ask me for it here', zh: '在这里跟我说一声' },
}

export function isInChinese({ title, instruction }: Schedule): boolean {
  return hasCjk(title + instruction)
}

export function offlineText(schedule: Schedule): string {
  const { title, spec } = schedule
  const catchUp = spec.kind === 'once' ? CATCH_UP.once : CATCH_UP.routine
  return isInChinese(schedule)
    ? `刚才一直没连上网络，「${title}」这次先跳过了。网络恢复后，${catchUp.zh}就能补上。`
    : `The network stayed away, so I skipped "${title}" this time. Once you're back online, ${catchUp.en} and I'll catch up.`
}

export function failureText(schedule: Schedule, error: unknown): string {
  const { title, spec } = schedule
  const catchUp: Line = spec.kind === 'once' ? CATCH_UP.once : CATCH_UP.routine
  const reason = refusal(error)
  return isInChinese(schedule)
    ? `「${title}」这次没跑成，我记下了。${reason?.zh ?? ''}想现在补上的话，${catchUp.zh}。`
    : `"${title}" didn't go through this time — noted. ${reason ? `${reason.en} ` : ''}To catch up now, ${catchUp.en}.`
}
