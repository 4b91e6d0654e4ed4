const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
)
const ENGLISH_DATE = new RegExp(`\\b(${MONTHS.join('|')}) (\\d+)`)
const WEEKDAYS = /\b(sun|mon|tue|wed|thu|fri|sat)[a-z]*day\b|周([日一二三四五六])/i

/** The day that a text names, as in "January 6", "tomorrow" or "周五", seen from `now`; null if it names none. */
export function dayIn(text: string, now = new Date()): Date | null {
  const ahead = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
  const english = ENGLISH_DATE.exec(text)
  const chinese = /(\d+)月(\d+)日/.exec(text)
  const day = Number((english ?? chinese)?.[2])
  if (day) {
    const month = english ? MONTHS.indexOf(english[1]!) : Number(chinese![1]) - 1
    return new Date(now.getFullYear() + (month < now.getMonth() ? 1 : 0), month, day)
  }
  if (/\b(?:today|tonight|this afternoon)\b|今[天晚]/i.test(text)) return ahead(0)
  if (/\btomorrow\b|明天/i.test(text)) return ahead(1)
  const weekday = WEEKDAYS.exec(text)
  if (!weekday) return null
  const named = weekday[1]
    ? ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'].indexOf(weekday[1].toLowerCase())
    : '日一二三四五六'.indexOf(weekday[2]!)
  return ahead((named - now.getDay() + 7) % 7 || 7)
}

const PARTS_OF_DAY: [words: RegExp, time: string][] = [
  [/\bnoon\b|中午/i, '12:00'],
  [/afternoon|下午/i, '15:00'],
  [/evening|tonight|晚/i, '20:00'],
]

/** A time for words such as "noon" or "evening". */
export function partOfDay(text: string): string | undefined {
  return PARTS_OF_DAY.find(([words]) => words.test(text))?.[1]
}

/** YYYY-MM-DD in local time. */
export function dateText(day: Date): string {
  return day.toLocaleDateString('sv-SE')
}
