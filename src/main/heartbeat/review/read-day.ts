// Gathers what the user has done on a day: meetings, chats, dictations and the journal, with what they may need next.

import type { BotMessage } from '../../../shared/contract/chat.ts'
import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import { dayWords, shortDate, timeOfDay } from '../../../shared/dates/day-labels.ts'
import { atLocal, dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { eventStart, isOnDay, lastsForDays } from '../../../shared/dates/event-times.ts'
import { type InterfaceLanguage, languageOfCode } from '../../../shared/interface-language.ts'
import { DOC_SECTION, SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { isLive } from '../../../shared/meetings/meeting-status.ts'
import { textForOthers } from '../../../shared/meetings/own-notes.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { mayQuoteMail } from '../../../shared/memory-source.ts'
import { clip, inOneLine } from '../../../shared/text.ts'
import { mayQuoteOthers } from '../../assistant/trust/others-words.ts'
import { getOwnEvents } from '../../calendar/upcoming.ts'
import { conversation } from '../../chat/conversation.ts'
import { listHistory } from '../../dictation/history.ts'
import { closedLinesOf, listUnansweredActions } from '../../followups/closed-lines.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { journalLinesSince } from '../../knowledge/journal.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { resolveSummary } from '../../meetings/summary/summary-source.ts'
import { listMemories } from '../../memory/memories.ts'
import { isSensitive } from '../../memory/private-topics.ts'
import { lacksSummary } from '../../summaries/catch-up.ts'
import { readSchedules } from '../../tasks/schedules/schedule-store.ts'
import { dueSuffix, listOpenTodos } from '../../tasks/todos.ts'
import { unaskedLanguage } from '../../turns/background/unasked-turn.ts'
import { dayText } from './day-text.ts'

/** The summary of a meeting is usually there a few minutes after its end. */
const SUMMARY_MS = 10 * 60 * 1000
/** How much of one meeting, chat or dictation a page is made from. */
const SOURCE_CHARS = 6000

/** Something from which a knowledge page can be made. */
export interface DaySource {
  /** What people read as its name. */
  label: string
  /** A review also reads the evening before its day. */
  day: string
  /** Much longer than its lines in the text of the day, but without what only the user's notes say: pages may be shared. */
  text: string
  /** The wiki of the meeting. */
  wiki?: string
}

export interface Day {
  text: string
  /** The lines that the user alone has written or spoken. */
  own: string
  /** By the keys that stand in brackets in the text. */
  sources: Map<string, DaySource>
  /** The user has done nothing of which Ombrel knows. */
  isEmpty: boolean
  /** The summary of a meeting is still being written. */
  isSettling: boolean
  language: InterfaceLanguage
}

interface Span {
  from: number
  to: number
}

/** What one part of the day adds: its lines, and what pages can be made from. */
interface Found {
  lines: string[]
  /** Those that the user alone has written or spoken. */
  own?: string[]
  sources: [key: string, source: DaySource][]
}

const NOTHING: Found = { lines: [], sources: [] }

/** What may repeat the user's mail is left out everywhere, since pages and open loops are made from the day. */
export async function readDay(day: string, span: Span): Promise<Day> {
  const next = shiftDay(day, 1)
  const [meetings, chat, dictations] = await Promise.all([
    orElse({ ...NOTHING, isSettling: false }, () => meetingsIn(span, day)),
    orElse(NOTHING, () => chatIn(span, day)),
    orElse(NOTHING, () => dictationsIn(span, day)),
  ])
  const journal = await orElse([], () => journalIn(span, day))
  const hasOwn = journal.some((line) => !SAVED_BY_REVIEW.test(line))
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
  const sources = [...chat.sources, ...dictations.sources, ...meetings.sources]
  const sample = sources.map((source) => source[1].text).find(Boolean)
  return {
    text,
    own: [...(chat.own ?? []), ...(dictations.own ?? [])].join('\n'),
    sources: new Map(sources.filter(([key]) => text.includes(`[${key}]`))),
    isEmpty,
    isSettling: meetings.isSettling,
    language: languageOfCode(await unaskedLanguage(sample)),
  }
}

/** A part of the day that can't be read is left out. */
async function orElse<Result>(otherwise: Result, read: () => Result | Promise<Result>): Promise<Result> {
  return (await tryOrLog('[heartbeat] the review leaves out a part of the day', read)) ?? otherwise
}

const isIn = ({ from, to }: Span, moment: number) => moment >= from && moment < to
/** A review begins before its day. "Tomorrow" was another day then, so these lines name theirs. */
const dayUnless = (day: string, moment: number) =>
  dayOf(moment) === day ? '' : ` — said on ${dayWords(dayOf(moment))}`
const line = (text: string, length: number) => clip(inOneLine(text), length)

const SEARCHED_MEETINGS = 80
const MOST_MEETINGS = 5

async function meetingsIn(span: Span, day: string): Promise<Found & { isSettling: boolean }> {
  const all = await listMeetings(SEARCHED_MEETINGS)
  const meetings = all
    .filter((meeting) => !isLive(meeting) && isIn(span, Date.parse(meeting.startedAt)))
    .slice(0, MOST_MEETINGS)
  return {
    lines: meetings.map((meeting) => {
      const when = dayUnless(day, Date.parse(meeting.startedAt))
      return meetingLines(meeting, { summary: 600, items: 8, item: 120, when })
    }),
    sources: meetings.map((meeting) => [
      `meeting:${meeting.id}`,
      {
        label: `the meeting "${inOneLine(meeting.title)}"`,
        day: dayOf(Date.parse(meeting.startedAt)),
        text: clip(
          meetingLines(meeting, { summary: SOURCE_CHARS, items: 30, item: 300 }, textForOthers),
          SOURCE_CHARS,
        ),
        ...(meeting.wiki && { wiki: meeting.wiki }),
      },
    ]),
    isSettling: meetings.some(getsSummary),
  }
}

/** After days without network, the summary of an older meeting may also be on its way. */
function getsSummary(meeting: MeetingListItem): boolean {
  if (meeting.summaryState === 'writing') return true
  return lacksSummary(meeting) && Date.now() - Date.parse(meeting.endedAt ?? '') < SUMMARY_MS
}

function meetingLines(
  { id, title, wiki, participants, hasTranscript }: MeetingListItem,
  most: { summary: number; items: number; item: number; when?: string },
  shown = stripAnchors,
): string {
  const found = resolveSummary(id, wiki)
  const { summary = '', actionItems, waitingOn, followUps, remember, finalizeSource = 'none' } = found
  const isClosed = closedLinesOf(id)
  const state = (item: string) => (isClosed(item) ? ' (no longer open)' : '')
  const people = participants.length > 0 ? ` — with ${participants.slice(0, 8).join(', ')}` : ''
  const missing = hasTranscript ? '(no summary yet; transcript exists)' : '(no summary yet)'
  const lists = {
    'my commitments': actionItems,
    'waiting on others': waitingOn,
    'follow-ups': followUps,
    remember,
  }
  return [
    `[meeting:${id}] ${inOneLine(title + people)}${most.when ?? ''}`,
    `  ${summary ? `summary: ${line(shown(summary), most.summary)}` : missing}`,
    ...Object.entries(lists)
      .map(([name, items]): [string, string[]] => [name, items.filter((item) => shown(item).trim())])
      .filter(([, items]) => items.length > 0)
      .map(([name, items]) => {
        const lines = items.slice(0, most.items).map((item) => line(shown(item), most.item) + state(item))
        return `  ${name}: ${lines.join(' | ')}`
      }),
    `  summary source: ${finalizeSource}`,
  ].join('\n')
}

const MOST_CHAT_LINES = 30

/** Results of tasks and what the assistant has said by itself don't show what the user was busy with. */
async function chatIn(span: Span, day: string): Promise<Found> {
  const { rows } = await conversation()
  const said = rows.filter(
    ({ role, ts, content, answers, run, interim, quotesMail }) =>
      isIn(span, ts) &&
      (role === 'user' || (role === 'assistant' && typeof answers === 'number')) &&
      !(run || interim || quotesMail) &&
      content.trim() !== '' &&
      !content.startsWith('⏳'),
  )
  const sources = said.flatMap((row, at): Found['sources'] => {
    if (row.role !== 'user') return []
    const next = said.findIndex(({ role }, other) => other > at && role === 'user')
    const exchange = said.slice(at, next < 0 ? undefined : next)
    const forOthers = exchange.map((one) => ({ ...one, content: textForOthers(one.content) }))
    const text = forOthers.map((one) => chatLine(one, SOURCE_CHARS)).join('\n')
    const label = `a chat with Ombrel on ${shortDate(row.ts)}`
    return [[`chat:${row.ts}`, { label, day: dayOf(row.ts), text: clip(text, SOURCE_CHARS) }]]
  })
  const typed = said.filter((row) => row.role === 'user' && !mayQuoteOthers(row))
  const linesOf = (rows: BotMessage[]) =>
    rows.map((row) => chatLine(row, 400) + dayUnless(day, row.ts)).slice(-MOST_CHAT_LINES)
  return { lines: linesOf(said), own: linesOf(typed), sources }
}

function chatLine({ role, ts, content }: BotMessage, length: number): string {
  const words = line(content, length)
  return role === 'user' ? `[chat:${ts}] User: ${words}` : `  Ombrel: ${words}`
}

const MOST_DICTATIONS = 25

function dictationsIn(span: Span, day: string): Found {
  const dictated = listHistory()
    .filter(({ ts, status, result }) => isIn(span, ts) && status === 'ok' && result.trim())
    .slice(0, MOST_DICTATIONS)
    .map(({ id, ts, mode, raw, result }) => {
      const when = dayUnless(day, ts)
      const spoken = `[dictation:${id}] said: ${line(raw, 300)}${when}`
      const text = (length: number) =>
        mode === 'ask'
          ? `[dictation:${id}] asked: ${line(raw, 160)} → ${line(result, length)}`
          : `[dictation:${id}] ${mode}: ${line(result, length)}`
      return {
        key: `dictation:${id}`,
        label: `a dictation on ${shortDate(ts)}`,
        day: dayOf(ts),
        text,
        spoken,
        when,
      }
    })
  return {
    lines: dictated.map(({ text, when }) => text(300) + when),
    own: dictated.map(({ spoken }) => spoken),
    sources: dictated.map(({ key, text, spoken, when, ...source }) => [
      key,
      { ...source, text: text(SOURCE_CHARS) },
    ]),
  }
}

const MOST_JOURNAL_LINES = 40
const SAVED_BY_REVIEW = /^- \*\*[\d:]+\*\* — 📚/

function journalIn({ from, to }: Span, day: string): string[] {
  const midnight = atLocal(day)
  const evening = journalLinesSince(from, midnight).map((entry) => journalLine(entry) + dayUnless(day, from))
  const rest = journalLinesSince(Math.max(from, midnight), to).map(journalLine)
  return [...evening, ...rest].slice(-MOST_JOURNAL_LINES)
}

function journalLine(entry: string): string {
  return line(entry, 200) + (SAVED_BY_REVIEW.test(entry) ? '  (already saved by an earlier review)' : '')
}

async function openActions(): Promise<string[]> {
  const actions = await listUnansweredActions()
  return actions.map(({ meetingTitle, text }) => `- [${line(meetingTitle, 40)}] ${line(text, 140)}`)
}

/** Whether a to-do, a task or the title of a page can be told. */
const repeatsNoMail = ({ quotesMail }: { quotesMail?: boolean }) => !quotesMail

function openTodos(): string[] {
  const open = listOpenTodos().filter(repeatsNoMail).slice(0, 15)
  return open.map((todo) => `- ${line(todo.text, 140)}${dueSuffix(todo)}`)
}

function scheduledOn(day: string): string[] {
  return readSchedules()
    .filter((task) => task.enabled && dayOf(task.nextRunAt) === day && repeatsNoMail(task))
    .map(({ title }) => `- ${line(title, 100)}`)
}

async function pagesIn(span: Span): Promise<string[]> {
  const pages = (await listWikiPages()).filter(repeatsNoMail)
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
      const time = lastsForDays(event) ? 'all day' : timeOfDay(new Date(eventStart(event)))
      const place = event.location ? ` @ ${line(event.location, 60)}` : ''
      return `- ${time} ${line(event.title, 100)}${place}`
    })
}

async function memoryIndex(): Promise<string[]> {
  const memories = (await listMemories()).filter((memory) => !isSensitive(memory) && !mayQuoteMail(memory))
  return memories.slice(0, 30).map(({ name, description }) => `- ${name}: ${line(description, 120)}`)
}
