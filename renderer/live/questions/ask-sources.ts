// Finds what a model may need, beside the transcript, to answer a question about the running meeting: knowledge pages, earlier
// meetings, and documents that the user has added to the meeting. Each kind becomes one block of the request. Every excerpt in it
// has an id, and the answer names the ids that it is based on.

import type { KnowledgeScope, MeetingListItem, MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import type { ActiveSession } from '../../../src/shared/contract/recording.ts'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { withoutDays } from '../../../src/shared/dates/date-window.ts'
import { NEWEST_WINS, pageTime, sourceDay } from '../../../src/shared/dates/source-day.ts'
import { keyPointsFirst, stripMoments } from '../../../src/shared/meetings/summary-anchors.ts'
import { withSidesNamed } from '../../../src/shared/meetings/transcript-markdown.ts'
import { whichMeetings } from '../../../src/shared/meetings/which-meetings.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { passagesFor } from '../../../src/shared/words/passages.ts'
import { isSearchable } from '../../../src/shared/words/searchable.ts'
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
  // The word "yesterday" alone would find all pages of that day.
  const words = withoutDays(question)
    .split(/[\s，。？?！!、,.]+/)
    .filter(isSearchable)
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
    text: `[${id}: ${title} — dated ${sourceDay(relPath, title, pageTime(page))}]\n${passagesFor(question, withSidesNamed(content).split('\n'), EXCERPT_CHARS)}`,
    ref: { kind: 'page', id, title, wiki, relPath },
  }
}

const MOST_MEETINGS = 3
/** How much is taken from the transcript of an earlier meeting that has no summary. */
const SAID_CHARS = 12_000

/** Returns the earlier meetings that the question refers to, and says what is missing. */
export async function fetchMeetings(question: string, session?: ActiveSession): Promise<AskSourceBlock> {
  try {
    const meant = whichMeetings(question, await ombrel.meetings.list(), session)
    if (!meant) return NOTHING
    const records = await Promise.all(
      meant.meetings.slice(0, MOST_MEETINGS).map(({ id }) => ombrel.meetings.get(id)),
    )
    const entries = records
      .flatMap((meeting) => {
        const text = meeting && contentOf(meeting, question)
        return text ? [{ meeting, text }] : []
      })
      .map(meetingEntry)
    const given = new Set(entries.map(({ ref }) => ref.meetingId))
    const missing = meant.meetings.filter(({ id }) => !given.has(id)).map(nameOf)
    const heading = [
      `EARLIER MEETINGS the question refers to (${meant.why}):`,
      meant.kind === 'none' && 'If the question is about one of them, say that there is none.',
      meant.kind === 'oneOf' &&
        'It is not certain which one is meant: name the meeting that you answer from.',
      missing.length > 0 &&
        `Their notes are not given here, so say so if they are needed: ${missing.join(', ')}.`,
    ]
      .filter(Boolean)
      .join('\n')
    // Without any excerpt, the heading still says why there is none.
    return entries.length > 0 ? block(heading, entries) : { text: `\n\n${heading}`, refs: [] }
  } catch {
    return NOTHING
  }
}

const nameOf = ({ title, startedAt }: Pick<MeetingListItem, 'title' | 'startedAt'>) =>
  `"${title}" — ${localDateStamp(new Date(startedAt))}`

function contentOf({ summary, actionItems, transcriptRaw }: MeetingRecord, question: string): string {
  const said = summary
    ? keyPointsFirst(stripMoments(summary))
    : passagesFor(question, transcriptRaw.split(/\n(?=## )/), SAID_CHARS)
  const actions = actionItems.length > 0 && `Action items: ${actionItems.map(stripMoments).join('; ')}`
  return [said.trim(), actions].filter(Boolean).join('\n')
}

function meetingEntry({ meeting, text }: { meeting: MeetingRecord; text: string }, index: number) {
  const { id: meetingId, title, startedAt } = meeting
  const id = `M${index + 1}`
  const day = localDateStamp(new Date(startedAt))
  return {
    text: `[${id}: meeting ${nameOf(meeting)}]\n${text}`,
    ref: { kind: 'meeting' as const, id, title: `${title} · ${day}`, meetingId },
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
