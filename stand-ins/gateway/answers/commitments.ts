import { MORNING, timeOfMinutes } from '../../../src/shared/dates/days.ts'
import { dueDate } from '../../../src/shared/dates/due-dates.ts'
import { partOfDay } from './dates.ts'
import { isPromise } from './kinds.ts'
import { isChinese, readSpeech, type Sentence } from './speech.ts'
import { task } from './wording.ts'

const NOW = /Current local time: (\S+)/
const MEETING = /\b(?:schedule|set up a call|let's meet)\b|约[个一]|开[个一]?会/i
const TO_USER = /\byou\b|[你您]/i
const HOUR_MS = 3_600_000

/** Finds the commitment in a line of a running meeting, which is given as "LINE (You): I'll send it tomorrow". */
export function findCommitment(instructions: string, given: string) {
  const [, who = '', words = ''] = /^LINE \((.+?)\): (.+)$/m.exec(given) ?? []
  const said = readSpeech(`[0:00] ${who}: ${words}`)
  const found = said.find((one) => isPromise(one) || MEETING.test(one.text))
  if (!found) return { type: 'none' }
  const isMeeting = MEETING.test(found.text)
  const when = timeOf(found, isMeeting, new Date(NOW.exec(instructions)?.[1] ?? Date.now()))
  const isOwn = who === 'You'
  return {
    type: isMeeting ? 'meeting' : when ? 'remind' : 'todo',
    owner: isOwn ? 'me' : 'other',
    forMe: isOwn || TO_USER.test(found.text),
    confidence: 0.9,
    title: task({ ...found, before: addressee(given, who) }).slice(0, isChinese(words) ? 24 : 90),
    when,
    missing: isMeeting && !when ? ['when'] : [],
    uncertain: [],
  }
}

function timeOf({ text }: Sentence, isMeeting: boolean, now: Date): string | null {
  const due = dueDate(text, now)
  if (!due) return null
  const time = `${due.date}T${due.time ?? partOfDay(text) ?? (isMeeting ? '10:00' : timeOfMinutes(MORNING))}`
  if (new Date(time) > now) return time
  const hour = new Date(now.getTime() + HOUR_MS).toLocaleString('sv-SE').replace(' ', 'T')
  return `${hour.slice(0, 13)}:00`
}

/** The person to whom somebody speaks: usually the one who spoke before. */
function addressee(given: string, who: string): string {
  const [, context = ''] = /^CONTEXT .*:\n(.+)$/m.exec(given) ?? []
  const speakers = context.split(' / ').map((line) => line.split(': ', 1)[0]!)
  return speakers.findLast((speaker) => speaker !== who) ?? ''
}

/** Confirms the draft of a commitment without changes. */
export function confirmCommitment(given: string) {
  const draft = JSON.parse(/DRAFT: (\{.*\})/.exec(given)?.[1] ?? '{}')
  return { keep: Boolean(draft.title), title: draft.title, when: draft.when, confidence: 0.85, uncertain: [] }
}
