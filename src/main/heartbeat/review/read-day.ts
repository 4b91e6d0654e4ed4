// Gathers what the user has done on a day: meetings, chats, dictations and the journal, with what they may need next.

import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { eventStart, isOnDay, lastsForDays } from '../../../shared/dates/event-times.ts'
import { type InterfaceLanguage, languageOfCode } from '../../../shared/interface-language.ts'
import { DOC_SECTION, SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { mayQuoteMail } from '../../../shared/memory-source.ts'
import { todoNow } from '../../../shared/tasks/todo-now.ts'
import { getOwnEvents } from '../../calendar/upcoming.ts'
import { listUnansweredActions } from '../../followups/closed-lines.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { journalLinesSince } from '../../knowledge/journal.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { mayMeetingQuoteMail } from '../../meetings/meeting-marks.ts'
import { lineFromMeeting } from '../../meetings/summary/keep-marks.ts'
import { listMemories } from '../../memory/memories.ts'
import { isSensitive } from '../../memory/private-topics.ts'
import { titleAndDay } from '../../tasks/action-items.ts'
import { readSchedules } from '../../tasks/schedules/schedule-store.ts'
import { dueSuffix, listOpenTodos } from '../../tasks/todos.ts'
import { unaskedLanguage } from '../unasked-turn.ts'
import {
  chatIn,
  type DaySource,
  dayUnless,
  dictationsIn,
  isIn,
  line,
  meetingsIn,
  NOTHING,
  type Span,
} from './conversations-of-day.ts'
import { dayText } from './day-text.ts'
import { REVIEW_ICON } from './pending-review.ts'

/**
 * What `readDay` returns. On an empty day `text` is '', and then `sources` is empty too, because
 * it keeps only keys that the text shows.
 */
export interface Day {
  text: string
  /** By the keys that stand in brackets in the text. */
  sources: Map<string, DaySource>
  /** The user has done nothing that Ombrel knows of. */
  isEmpty: boolean
  /** The summary of a meeting is still being written. */
  isSettling: boolean
  language: InterfaceLanguage
}

/** What may repeat the user's mail is left out everywhere, since pages and open loops are made from the day. */
export async function readDay(day: string, span: Span): Promise<Day> {
  const next = shiftDay(day, 1)
  // The three are read at the same time, each with its own fallback. Without `orElse`, one failed
  // read would reject `Promise.all` and lose the whole day. If the meetings can't be read, the day
  // counts as settled.
  const [meetings, chat, dictations] = await Promise.all([
    orElse({ ...NOTHING, isSettling: false }, () => meetingsIn(span, day)),
    orElse(NOTHING, () => chatIn(span, day)),
    orElse(NOTHING, () => dictationsIn(span, day)),
  ])
  const journal = await orElse([], () => journalIn(span, day))
  // Lines about pages that a review saved are no activity of the user. If they counted, a day on
  // which nothing else happened would not be empty.
  const hasOwn = journal.some((line) => !SAVED_BY_REVIEW.test(line))
  // To-dos, calendar and memories have no say here, since they are there even if the user did
  // nothing on that day. They are read only once the day is known not to be empty.
  const isEmpty = !hasOwn && [meetings, chat, dictations].every(({ lines }) => lines.length === 0)
  const text = isEmpty
    ? ''
    : dayText({
        MEETINGS: meetings.lines,
        'OPEN ACTIONS (all recent meetings)': await orElse([], openActions),
        'JOURNAL (day page timeline)': journal,
        CHAT: chat.lines,
        DICTATIONS: dictations.lines,
        'OPEN TO-DOS': await orElse([], openTodos),
        'ALREADY SCHEDULED FOR THE NEXT DAY': await orElse([], () => scheduledOn(next)),
        'ALREADY IN KNOWLEDGE': await orElse([], () => pagesIn(span)),
        'NEXT-DAY CALENDAR': await orElse([], () => eventsOn(next)),
        'MEMORY INDEX': await orElse([], memoryIndex),
      })
  // The order decides the language: the first source with any text is the sample, so chat goes
  // before dictations and dictations before meetings.
  const sources = [...chat.sources, ...dictations.sources, ...meetings.sources]
  const sample = sources.map((source) => source[1].text).find(Boolean)
  return {
    text,
    sources: new Map(sources.filter(([key]) => text.includes(`[${key}]`))),
    isEmpty,
    isSettling: meetings.isSettling,
    language: languageOfCode(await unaskedLanguage(sample)),
  }
}

/** A part of the day that can't be read is left out. */
async function orElse<Result>(otherwise: Result, read: () => Result | Promise<Result>): Promise<Result> {
  // After a failure `tryOrLog` yields no result, and `??` puts the fallback in its place. An empty
  // list that was read without trouble stays as it is.
  return (await tryOrLog('[heartbeat] the review leaves out a part of the day', read)) ?? otherwise
}

const MOST_JOURNAL_LINES = 40
/**
 * Fits a line such as `- **18:30** — 📚 Title`. It relies on how the journal writes its lines: if
 * that form changes and this doesn't, pages saved by a review count as the user's own activity.
 */
const SAVED_BY_REVIEW = new RegExp(`^- \\*\\*[\\d:]+\\*\\* — ${REVIEW_ICON}`)

/**
 * Reads in two parts, split at midnight, so that `dayUnless` is added only to lines from the
 * evening before. `Math.max` matters when the span begins during the day: from 09:00 on, nothing
 * earlier is read again.
 */
function journalIn({ from, to }: Span, day: string): string[] {
  const midnight = atLocal(day)
  const evening = journalLinesSince(from, midnight).map((entry) => journalLine(entry) + dayUnless(day, from))
  const rest = journalLinesSince(Math.max(from, midnight), to).map(journalLine)
  // Cuts from the front, so the latest lines survive. With 10 from the evening and 35 from the
  // day, the first 5 of the evening are dropped.
  return [...evening, ...rest].slice(-MOST_JOURNAL_LINES)
}

function journalLine(entry: string): string {
  // The remark is added after shortening, so the limit of 200 can't cut it off, and the test looks
  // at the entry as it was written.
  return line(entry, 200) + (SAVED_BY_REVIEW.test(entry) ? '  (already saved by an earlier review)' : '')
}

async function openActions(): Promise<string[]> {
  // The mark of the meeting decides for all its actions: if it may quote mail, none of them is
  // listed.
  const actions = (await listUnansweredActions()).filter(({ meetingId }) => !mayMeetingQuoteMail(meetingId))
  return actions.map(
    ({ meetingId, meetingTitle, text, startedAt }) =>
      `- [${titleAndDay(line(meetingTitle, 40), startedAt)}] ${lineFromMeeting(meetingId, text, line(text, 140))}`,
  )
}

/** Whether a to-do, a task or the title of a page can be told. */
const quotesNoMail = ({ quotesMail }: { quotesMail?: boolean }) => !quotesMail

function openTodos(): string[] {
  // Filtered before the cut, so that to-dos which quote mail take up no places. Of 20 open ones
  // with 8 from mail, 12 are listed; cutting first could leave as few as 7.
  const open = listOpenTodos().filter(quotesNoMail).slice(0, 15)
  return open.map(
    (todo) => `- ${lineFromMeeting(todo.meetingId, todo.text, line(todoNow(todo), 140))}${dueSuffix(todo)}`,
  )
}

function scheduledOn(day: string): string[] {
  // Only the next run is compared, so a daily task that has yet to run today isn't listed for
  // tomorrow.
  return readSchedules()
    .filter((task) => task.enabled && dayOf(task.nextRunAt) === day && quotesNoMail(task))
    .map(({ title }) => `- ${line(title, 100)}`)
}

async function pagesIn(span: Span): Promise<string[]> {
  const pages = (await listWikiPages()).filter(quotesNoMail)
  // Goes by the time of the last change, so an older page that was edited within the span is
  // listed too.
  return pages
    .filter(
      ({ wiki, section, mtime }) => wiki !== SHARED_WIKI && section === DOC_SECTION && isIn(span, mtime),
    )
    .slice(0, 20)
    .map(({ title }) => `- ${line(title, 100)}`)
}

async function eventsOn(day: string): Promise<string[]> {
  const events = await getOwnEvents()
  return events
    .filter((event) => isOnDay(event, day))
    .slice(0, 12)
    .map((event) => {
      // An event that lasts for days has no start time worth telling on this day.
      const time = lastsForDays(event) ? 'all day' : timeOfDay(new Date(eventStart(event)))
      const place = event.location ? ` @ ${line(event.location, 60)}` : ''
      return `- ${time} ${line(event.title, 100)}${place}`
    })
}

async function memoryIndex(): Promise<string[]> {
  // Both checks come before the limit of 30, so private topics and memories that may repeat mail
  // neither reach the text nor use up places.
  const memories = (await listMemories()).filter((memory) => !isSensitive(memory) && !mayQuoteMail(memory))
  return memories.slice(0, 30).map(({ name, description }) => `- ${name}: ${line(description, 120)}`)
}
