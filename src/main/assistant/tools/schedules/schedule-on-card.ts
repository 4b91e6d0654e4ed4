// What a card shows of a scheduled task before the user approves a change of it.

import type { InterfaceLanguage, Texts } from '../../../../shared/interface-language.ts'
import { specText } from '../../../../shared/tasks/timing-words.ts'
import { text } from '../../../../shared/untrusted.ts'
import { validateSpec } from '../../../tasks/schedules/schedule-spec.ts'
import { findSchedule } from '../../../tasks/schedules/schedules.ts'
import type { CallOnCard, Labelled } from '../../tool.ts'
import type { HeldCall } from '../../turn.ts'
import { withLocalTime } from './schedule-timing.ts'
import { workerOnCard } from './schedule-worker.ts'

/** For a call that names an existing task by its id. The card shows the task's title in its place. */
export const taskOnCard =
  (label: Texts) =>
  ({ args }: HeldCall, language: InterfaceLanguage): CallOnCard => {
    const task = findSchedule(text(args.task))
    if (!task) return { title: [label, ''], fields: args }
    const { task: _, spec, agent, workspace, instruction, ...fields } = args
    return {
      title: [label, task.title],
      details: [
        [{ en: 'What', zh: '内容' }, text(instruction) || task.instruction],
        ...workerOnCard(args, language),
        [{ en: 'In place of', zh: '替换' }, instruction ? task.instruction : ''],
      ],
      fields,
    }
  }

export const whenIs = (spec: unknown, language: InterfaceLanguage): Labelled => [
  { en: 'When', zh: '时间' },
  timing(spec, language),
]

/** An invalid timing is shown as it stands in the call. */
function timing(spec: unknown, language: InterfaceLanguage): string {
  try {
    return specText(validateSpec(withLocalTime(spec)), language)
  } catch {
    return JSON.stringify(spec) ?? ''
  }
}
