// Every meeting leaves a line on the Knowledge pages of its people and projects. People get their page at the first
// meeting. A project must come up again over some time first, or every name that is dropped once would have a page.

import { localDateStamp } from '../../shared/text.ts'
import { record, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { addToLog, createEntityPage } from '../knowledge/entity-page.ts'
import { slugify } from '../knowledge/wikis.ts'
import type { MeetingEntity } from './reply.ts'

const MAX_PEOPLE = 8
const NAME_CHARS = 40
const GIST_CHARS = 100

export function appendPersonPages(title: string, participants: string[], summary: string): void {
  const line = meetingLine(title, summary)
  for (const name of participants.slice(0, MAX_PEOPLE).map((participant) => participant.trim())) {
    if (!isPageName(name) || /^(?:me|我)$/i.test(name)) continue
    if (!addToLog('person', name, line)) createEntityPage('person', name, [line])
  }
}

/** A project or company that has no page yet, by the days on which it came up. */
interface Candidate {
  kind: MeetingEntity['kind']
  /** YYYY-MM-DD, each once, the oldest first. */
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
    // Without a prototype: a project may well be called "Constructor".
    return Object.assign(Object.create(null), Object.fromEntries(known)) as Record<string, Candidate>
  },
)

function asCandidate({ kind, dates, lines }: Record<string, unknown>): Candidate {
  return { kind: kind === 'company' ? 'company' : 'project', dates: texts(dates), lines: texts(lines) }
}

export function appendProjectPages(title: string, entities: MeetingEntity[], summary: string): void {
  const line = meetingLine(title, summary)
  const waiting = entities.filter(({ name }) => isPageName(name) && !addToLog('project', name, line))
  if (waiting.length === 0) return
  candidates.change((known) => {
    for (const { name, kind } of waiting) {
      const slug = slugify(name)
      const { dates, lines, ...candidate } = known[slug] ?? { kind, dates: [], lines: [] }
      const seen = {
        ...candidate,
        dates: [...new Set([...dates, localDateStamp()])],
        lines: [...lines, line].slice(-MAX_LINES),
      }
      known[slug] = seen
      if (!isRecurring(seen)) continue
      createEntityPage(seen.kind, name, seen.lines)
      delete known[slug]
    }
  })
}

function isRecurring({ dates }: Candidate): boolean {
  return dates.length >= MIN_DATES && Date.parse(dates.at(-1)!) - Date.parse(dates[0]!) >= MIN_SPAN_MS
}

function isPageName(name: string): boolean {
  return name.length <= NAME_CHARS && /[\p{L}\p{N}]/u.test(name)
}

function meetingLine(title: string, summary: string): string {
  const gist = summary.slice(0, GIST_CHARS)
  return `- ${localDateStamp()} — ${title}${gist && `: ${gist}`}`
}
