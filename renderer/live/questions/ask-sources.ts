// Finds what a model may need, beside the transcript, to answer a question about the running meeting: knowledge pages, earlier
// meetings, and documents that the user has added to the meeting. Each kind becomes one block of the request. Every excerpt in it
// has an id, and the answer names the ids that it is based on.

import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import type { KnowledgeScope, MeetingListItem, MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import type { ActiveSession } from '../../../src/shared/contract/recording.ts'
import { dateWindow } from '../../../src/shared/dates/date-window.ts'
import { NEWEST_WINS, pageTime, sourceDay } from '../../../src/shared/dates/source-day.ts'
import { plainSummary, stripAnchors } from '../../../src/shared/meetings/summary-anchors.ts'
import { localDateStamp, seriesKey } from '../../../src/shared/text.ts'
import { passagesFor } from '../../../src/shared/words/passages.ts'
import { ombrel } from '../../ombrel.ts'

/** A source of an answer. The kind "time" is a moment of the transcript, and "doc" a document that was added to the meeting. */
export type AskRef = { id: string; title: string } & (
  | { kind: 'time'; at: string }
  | { kind: 'meeting'; meetingId: string }
  | { kind: 'page'; wiki: string; relPath: string }
  | { kind: 'doc' }
)

export interface AskSourceBlock {
  /** Empty when nothing was found. */
  text: string
  refs: AskRef[]
}

const NOTHING: AskSourceBlock = { text: '', refs: [] }

const EXCERPT_CHARS = 4000
const PAGES = 2
const SEARCH_WORDS = 3

/** Returns excerpts of the pages that fit the question best. If they can't be read, the question is answered without them. */
export async function fetchKnowledge(
  question: string,
  scope: KnowledgeScope | null,
): Promise<AskSourceBlock> {
  try {
    return block(
      `KNOWLEDGE BASE (user's wiki; what was said in THIS meeting is the newest source of all). ${NEWEST_WINS}`,
      await Promise.all(
        (await findPages(question, scope)).map((page, index) => readPage(page, index, question)),
      ),
    )
  } catch {
    return NOTHING
  }
}

async function findPages(question: string, scope: KnowledgeScope | null) {
  const words = question.split(/[\s，。？?！!、,.]+/).filter((word) => word.length > 1)
  const found = new Map<string, WikiPageMeta>()
  for (const query of [question, ...words.slice(0, SEARCH_WORDS)]) {
    for (const hit of await ombrel.wiki.search({ query, ...(scope && { scope }) })) {
      if (found.size < PAGES) found.set(`${hit.wiki}/${hit.relPath}`, hit)
    }
    if (found.size === PAGES) break
  }
  return [...found.values()]
}

async function readPage(page: WikiPageMeta, index: number, question: string): Promise<Entry> {
  const { wiki, relPath, title } = page
  const { content } = await ombrel.wiki.read({ wiki, relPath })
  const id = `K${index + 1}`
  return {
    text: `[${id}: ${title} — dated ${sourceDay(relPath, title, pageTime(page))}]\n${passagesFor(question, content.split('\n'), EXCERPT_CHARS)}`,
    ref: { kind: 'page', id, title, wiki, relPath },
  }
}

const SERIES_MEETINGS = 3
const WINDOW_MEETINGS = 2
/** How much is taken from the transcript of an earlier meeting that has no summary. */
const SAID_CHARS = 12_000

const LAST_TIME = /\b(?:last|previous)\s+(?:time|meeting|call|sync)\b|上次|上一次|之前的会|之前那次会/i
const SERIES =
  /\b(?:last|past|previous)\s+(?:few|\d+|couple\s+of)\s+(?:times|meetings|weeks|sessions)\b|\b(?:earlier|previous|past)\s+(?:meetings|sessions|standups|syncs)\b|(?:前|之前|过去)(?:几|两|三|\d+)次|历次|之前几次会|之前的会|往次/i

/** Returns the earlier meetings that the question mentions: those of a day, the last one, or several of the same series. */
export async function fetchMeetings(question: string, session?: ActiveSession): Promise<AskSourceBlock> {
  const window = dateWindow(question)
  const isAboutSeries = SERIES.test(question)
  if (!window && !isAboutSeries && !LAST_TIME.test(question)) return NOTHING
  try {
    const earlier = (await ombrel.meetings.list())
      .filter(({ id, startedAt }) => id !== session?.id && startedAt)
      .sort((one, other) => Date.parse(other.startedAt) - Date.parse(one.startedAt))
    const series = ofSeries(earlier, session)

    let picked = series.slice(0, 1)
    if (isAboutSeries) picked = series.slice(0, SERIES_MEETINGS)
    else if (window) picked = earlier.filter(isWithin(window)).slice(0, WINDOW_MEETINGS)
    const records = await Promise.all(picked.map(({ id }) => ombrel.meetings.get(id)))
    const entries = records
      .flatMap((meeting) => {
        const text = meeting && contentOf(meeting, question)
        return text ? [{ meeting, text }] : []
      })
      .map(meetingEntry)

    let which = 'the last one'
    if (isAboutSeries) which = `the last ${entries.length} of this series, newest first`
    else if (window) which = window.hint
    return block(`EARLIER MEETINGS the question refers to (${which}):`, entries)
  } catch {
    return NOTHING
  }
}

/** Returns the earlier meetings of the same series as the running one, or all meetings if it belongs to no series. */
function ofSeries(earlier: MeetingListItem[], session?: ActiveSession): MeetingListItem[] {
  const key = seriesKey(session?.title ?? '')
  const series = key.length > 1 ? earlier.filter(({ title }) => seriesKey(title) === key) : []
  return series.length > 0 ? series : earlier
}

const isWithin =
  ({ from, to }: { from: number; to: number }) =>
  ({ startedAt }: MeetingListItem) =>
    Date.parse(startedAt) >= from && Date.parse(startedAt) <= to

function contentOf({ summary, actionItems, transcriptRaw }: MeetingRecord, question: string): string {
  const said = summary
    ? plainSummary(summary)
    : passagesFor(question, transcriptRaw.split(/\n(?=## )/), SAID_CHARS)
  const actions = actionItems.length > 0 && `Action items: ${actionItems.map(stripAnchors).join('; ')}`
  return [said.trim(), actions].filter(Boolean).join('\n')
}

function meetingEntry({ meeting, text }: { meeting: MeetingRecord; text: string }, index: number): Entry {
  const { id: meetingId, title, startedAt } = meeting
  const id = `M${index + 1}`
  const day = localDateStamp(new Date(startedAt))
  return {
    text: `[${id}: meeting "${title}" — ${day}]\n${text}`,
    ref: { kind: 'meeting', id, title: `${title} · ${day}`, meetingId },
  }
}

export async function fetchDocs(question: string, session?: ActiveSession): Promise<AskSourceBlock> {
  if (!session) return NOTHING
  const hits = await ombrel.recording.searchDocs(session.id, question).catch(() => [])
  return block(
    'ATTACHED DOCUMENTS (provided by the user for this meeting):',
    hits.map(({ doc, text }, index) => {
      const id = `D${index + 1}`
      return {
        text: `[${id}: ${doc}]\n${text}`,
        ref: { kind: 'doc', id, title: doc },
      }
    }),
  )
}

interface Entry {
  text: string
  ref: AskRef
}

function block(heading: string, entries: Entry[]): AskSourceBlock {
  if (entries.length === 0) return NOTHING
  return {
    text: `\n\n${heading}\n${entries.map(({ text }) => text).join('\n---\n')}`,
    refs: entries.map(({ ref }) => ref),
  }
}
