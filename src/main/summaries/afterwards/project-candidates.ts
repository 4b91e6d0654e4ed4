// Projects and companies that came up in meetings and have no page yet. One gets its page when it has come up for some weeks.

import { record, texts } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { createEntityPage } from '../../knowledge/people-and-projects/entity-page.ts'
import { slugify } from '../../knowledge/wikis.ts'
import type { MeetingEntity } from '../model/reply.ts'

/** A line about a meeting. */
export interface DatedLine {
  /** The day of the meeting. */
  day: string
  text: string
  /** Returns which of these lines an earlier summary of the same meeting has left, or -1. */
  findEarlier: (lines: string[]) => number
}

/** A project or company that has no page yet, with the days on which it came up. */
interface Candidate {
  kind: MeetingEntity['kind']
  /** Days as YYYY-MM-DD, each once, the oldest first. */
  dates: string[]
  lines: string[]
}

const MAX_LINES = 10
const MIN_DATES = 3
const MIN_SPAN_MS = 14 * 24 * 60 * 60 * 1000

const candidates = stateFile(
  () => dataPath('wiki', '.project-candidates.json'),
  (stored) => {
    const known = Object.entries(stored).map(([slug, candidate]) => [slug, asCandidate(record(candidate))])
    // An object without a prototype, since a project may be called "Constructor".
    return Object.assign(Object.create(null), Object.fromEntries(known)) as Record<string, Candidate>
  },
)

function asCandidate({ kind, dates, lines }: Record<string, unknown>): Candidate {
  return { kind: kind === 'company' ? 'company' : 'project', dates: texts(dates), lines: texts(lines) }
}

/** Returns whether the project has a page now. */
export function addToCandidate(
  { name, kind }: MeetingEntity,
  { day, text, findEarlier }: DatedLine,
): boolean {
  let hasPage = false
  candidates.change((known) => {
    const slug = slugify(name)
    const { dates, lines, ...candidate } = known[slug] ?? { kind, dates: [], lines: [] }
    const earlier = findEarlier(lines)
    const seen = {
      ...candidate,
      dates: [...new Set([...dates, day])].sort(),
      lines: earlier >= 0 ? lines.with(earlier, text) : [...lines, text].slice(-MAX_LINES),
    }
    known[slug] = seen
    if (!isRecurring(seen)) return
    createEntityPage(seen.kind, name, seen.lines)
    delete known[slug]
    hasPage = true
  })
  return hasPage
}

function isRecurring({ dates }: Candidate): boolean {
  return dates.length >= MIN_DATES && Date.parse(dates.at(-1)!) - Date.parse(dates[0]!) >= MIN_SPAN_MS
}

/** Changes the lines that wait for the pages. A project without any is forgotten. */
export function changeCandidates(change: (lines: string[]) => string[]): void {
  candidates.change((known) => {
    for (const [slug, candidate] of Object.entries(known)) {
      candidate.lines = change(candidate.lines)
      if (candidate.lines.length === 0) delete known[slug]
    }
  })
}
