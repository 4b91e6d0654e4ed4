import { dueDate } from '../../../src/shared/due-dates.ts'
import { localDateStamp, pad2 } from '../../../src/shared/text.ts'

// When something is to happen, as a person says it.

const IN_A_WHILE = /\bin (\d+|an?|half an) (min|hour)|(\d+|半|一)个?(分钟|小时)[后之]/i
const EVERY_DAY = /\bevery (?:day|morning|evening)\b|\bdaily\b|每天/i
const WORKDAYS = /\bevery (?:weekday|workday)\b|每个?工作日/i
/** "At 9" */
const HOUR = /(\bat \d{1,2})(?![:\d]|\s*[ap]\.?m)/i
const MORNING = '09:00'

type Spec = Record<string, unknown>

/** Null when the words name no time at all. */
export function specOf(said: string): Spec | null {
  const words = said.replace(HOUR, '$1:00')
  const [, count, unit, chineseCount, chineseUnit] = IN_A_WHILE.exec(words) ?? []
  if (unit || chineseUnit) {
    const amount =
      { half: 0.5, 'half an': 0.5, 半: 0.5 }[count ?? chineseCount!] ?? (Number(count ?? chineseCount) || 1)
    const minutes = /^(?:hour|小时)/i.test(unit ?? chineseUnit!) ? 60 : 1
    return { kind: 'once', at: Date.now() + amount * minutes * 60_000 }
  }
  const due = dueDate(words)
  const [hh, mm] = (due?.time ?? MORNING).split(':').map(Number)
  if (WORKDAYS.test(words)) return { kind: 'daily', hh, mm, days: [1, 2, 3, 4, 5] }
  if (EVERY_DAY.test(words)) return { kind: 'daily', hh, mm }
  if (!due) return null
  return { kind: 'once', atLocal: `${due.date} ${due.time ?? MORNING}` }
}

/** Times that a person would choose for something without one. */
export function slots(chinese: boolean): string[] {
  const hour = new Date().getHours()
  const tonight = hour < 17 ? `${pad2(17)}:30` : null
  const tomorrow = localDateStamp(new Date(Date.now() + 86_400_000))
  return chinese
    ? [...(tonight ? [`今天 ${tonight} 下班前`] : []), '明早 9:00 上班前', '另选时间']
    : [...(tonight ? [`Today at ${tonight}`] : []), `Tomorrow at 9:00 (${tomorrow})`, 'Another time']
}
