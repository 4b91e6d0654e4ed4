// The form fields in which the user chooses when a task runs: how often, on which day, at what time.

import { CHINESE_WEEKDAYS, ordinal, WEEKDAY_NAMES } from '../../src/shared/dates/calendar-words.ts'
import { TextField } from '../ui/fields/field.tsx'
import { Select } from '../ui/fields/select.tsx'
import { useLanguage } from '../ui/language.ts'
import type { Repeat, ScheduleFields } from './schedule-fields.ts'

/** "keep" is offered for a schedule that these fields can't show, and leaves it as it is. */
export type Choice = Repeat | 'keep'
export type Timing<Repeats extends Choice = Choice> = Omit<ScheduleFields, 'repeat'> & { repeat: Repeats }

const DAYS = [0, 1, 2, 3, 4, 5, 6] as const
export const ROUTINE: Repeat[] = ['daily', 'weekdays', ...DAYS.map((day) => `${day}` as const), 'monthly']
const DAYS_OF_MONTH = [...Array.from({ length: 31 }, (_, at) => at + 1), -1]

const TEXTS = {
  en: {
    repeat: 'Repeat',
    date: 'Date',
    time: 'Time',
    keep: 'Keep as it is',
    once: 'Once',
    daily: 'Every day',
    weekdays: 'Weekdays',
    weekday: (day: number) => `Every ${WEEKDAY_NAMES[day]}`,
    monthly: 'Every month',
    day: 'Day of the month',
    dayOfMonth: (day: number) => `on the ${ordinal(day)}${day === -1 ? ' day' : ''}`,
  },
  zh: {
    repeat: '重复',
    date: '日期',
    time: '时间',
    keep: '保持现在的时间',
    once: '只一次',
    daily: '每天',
    weekdays: '工作日',
    weekday: (day: number) => `每周${CHINESE_WEEKDAYS[day]}`,
    monthly: '每月',
    day: '几号',
    dayOfMonth: (day: number) => (day === -1 ? '最后一天' : `${day} 号`),
  },
}

interface WhenFieldsProps<Repeats extends Choice> {
  timing: Timing<Repeats>
  onChange: (change: { repeat?: Repeats; date?: string; time?: string; day?: number }) => void
  /** What the user can choose in the field "Repeat". Without this, the field is left out. */
  repeats?: Repeats[]
  /** Says when the task runs if the user chooses "keep". */
  kept?: string
}

export function WhenFields<Repeats extends Choice>({
  timing,
  onChange,
  repeats,
  kept,
}: WhenFieldsProps<Repeats>) {
  const texts = TEXTS[useLanguage()]
  const labelOf = (repeat: Choice) => {
    if (repeat === 'keep') return kept ? `${texts.keep} (${kept})` : texts.keep
    return repeat in texts ? texts[repeat as 'once'] : texts.weekday(Number(repeat))
  }
  return (
    <>
      {repeats && (
        <Select
          label={texts.repeat}
          value={timing.repeat}
          options={repeats.map((value) => ({ value, label: labelOf(value) }))}
          onChange={(repeat) => onChange({ repeat })}
        />
      )}
      {timing.repeat === 'once' && (
        <TextField
          hideLabel
          label={texts.date}
          type="date"
          value={timing.date}
          onChange={(event) => onChange({ date: event.target.value })}
        />
      )}
      {timing.repeat === 'monthly' && (
        <Select
          label={texts.day}
          value={`${timing.day}`}
          options={DAYS_OF_MONTH.map((day) => ({ value: `${day}`, label: texts.dayOfMonth(day) }))}
          onChange={(day) => onChange({ day: Number(day) })}
        />
      )}
      {timing.repeat !== 'keep' && (
        <TextField
          hideLabel
          label={texts.time}
          type="time"
          value={timing.time}
          onChange={(event) => onChange({ time: event.target.value })}
        />
      )}
    </>
  )
}
