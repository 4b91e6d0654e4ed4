import type { ScheduleSpec } from '../../src/shared/contract/bot-schedules.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { showActionToast } from '../app/toast.tsx'
import { languageNow } from '../ui/language.ts'
import { type FieldsProblem, type ScheduleFields, specFromFields } from './schedule-fields.ts'

const PROBLEMS: Texts<Record<FieldsProblem, string>> = {
  en: { incomplete: 'Pick a time.', past: 'Pick a time that is still ahead.' },
  zh: { incomplete: '选一个时间。', past: '选一个还没到的时间。' },
}

/** Turns the fields of the form into a schedule. When something is wrong with them, tells the user and returns null. */
export function readTiming(fields: ScheduleFields): ScheduleSpec | null {
  const spec = specFromFields(fields)
  if (typeof spec !== 'string') return spec
  showActionToast(PROBLEMS[languageNow()][spec], 'error')
  return null
}
