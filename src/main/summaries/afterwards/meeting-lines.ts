// Adds a line about each meeting to the Knowledge pages of its people and projects. People get a page at their first
// meeting. A project gets one only when it has come up several times over two weeks: otherwise every name that is
// mentioned once would have a page.

import type { KnowledgeEntity } from '../../../shared/contract/wiki.ts'
import { eventLocalDate } from '../../../shared/dates/event-times.ts'
import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { isPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { clip, inOneLine, localDateStamp } from '../../../shared/text.ts'
import { onlyText, rowsOf, texts } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { changePage } from '../../knowledge/change-pages.ts'
import { deleteTimelineEvent, renameTimelineEvent } from '../../knowledge/journal.ts'
import { listEntities } from '../../knowledge/people-and-projects/entities.ts'
import type { FindEarlier } from '../../knowledge/people-and-projects/entity-layout.ts'
import {
  addToLog,
  createEntityPage,
  deleteEmptyPage,
} from '../../knowledge/people-and-projects/entity-page.ts'
import { slugify } from '../../knowledge/wikis.ts'
import { folderForId, readSession, type SessionMeta } from '../../meetings/meeting-folders.ts'
import { attempt } from '../model/attempt.ts'
import type { MeetingEntity } from '../model/reply.ts'
import { addToCandidate, changeCandidates, type DatedLine } from './project-candidates.ts'

/** Marks a meeting in the journal. */
export const MEETING_ICON = '🎙'

const MAX_PEOPLE = 8
const NAME_CHARS = 40
const GIST_CHARS = 100

/** The line about a meeting. It replaces the line that an earlier summary of the same meeting has left. */
export interface MeetingLine extends DatedLine {
  /** The id of the meeting. */
  id: string
  /** Whether an earlier summary of this meeting has already left a line. */
  isRepeated: boolean
}

const MEETINGS_KEPT = 2000

/** For each meeting, the key of the line that it left last. */
const lastLines = stateFile<Record<string, string>>(
  () => dataPath('wiki', '.meeting-lines.json'),
  (stored) => rowsOf(stored, (key) => onlyText(key)),
)

/** Makes the line for a meeting, and remembers it for the next time that the summary is written. */
export function meetingLine(
  { id, title, startedAt }: { id: string; title: string; startedAt?: string },
  summary: string,
): MeetingLine {
  const day = localDateStamp(eventLocalDate(startedAt ?? '') ?? undefined)
  const opening = openingOf(day, title)
  const gist = clip(summary, GIST_CHARS)
  const text = `${opening}${gist && `: ${gist}`}`
  const known = lastLines.read()
  const earlier = known[id]
  attempt(() => lastLines.write(withLatest(known, id, itemKey(text))))
  return {
    id,
    day,
    text,
    isRepeated: earlier !== undefined,
    findEarlier: (lines) => (earlier ? findLine(lines, earlier, opening) : -1),
  }
}

/** For each meeting, the pages on which it has left its line. */
const linedPages = stateFile<Record<string, string[]>>(
  () => dataPath('wiki', '.meeting-line-pages.json'),
  (stored) => rowsOf(stored, (pages) => texts(pages)),
)

/**
 * Leaves the line of a meeting on the page of a person or project. What the user has deleted doesn't come back: neither the line, when
 * the meeting gets another summary, nor the page. `create` is called when there has never been a page; it returns whether there is one
 * now.
 */
function leaveLine(
  line: MeetingLine,
  kind: 'person' | 'project',
  name: string,
  known: KnowledgeEntity[],
  create: () => boolean,
): void {
  // The user has deleted the meeting while its lines were being left.
  if (!lastLines.read()[line.id]) return
  const page = `${kind}/${slugify(name)}`
  const lined = linedPages.read()
  const own = lined[line.id] ?? []
  const findEarlier: FindEarlier = (lines) => {
    const at = line.findEarlier(lines)
    return at < 0 && own.includes(page) ? null : at
  }
  const hadPage = () => Object.values(lined).some((pages) => pages.includes(page))
  if (!addToLog(kind, name, line.text, known, findEarlier) && (hadPage() || !create())) return
  if (own.includes(page)) return
  linedPages.write(withLatest(lined, line.id, [...own, page]))
}

/** Puts what is known about a meeting at the end, and drops the oldest meetings when there are too many. */
function withLatest<Known>(known: Record<string, Known>, id: string, latest: Known): Record<string, Known> {
  const others = Object.entries(known).filter(([other]) => other !== id)
  return Object.fromEntries([...others.slice(1 - MEETINGS_KEPT), [id, latest]])
}

const openingOf = (day: string, title: string) => `- ${day} — ${title}`

/** Returns which line has this key, or -1. */
function findLine(lines: string[], key: string, opening: string): number {
  const same = lines.findIndex((line) => itemKey(line) === key)
  if (same >= 0) return same
  // A name in the line may have changed since, so a line with the same day and title counts, too. Two meetings on one
  // day can have the same title, though.
  const alike = lines.flatMap((line, at) => (line.startsWith(opening) ? [at] : []))
  return alike.length === 1 ? alike[0]! : -1
}

/** Gives the lines that a meeting has left on pages and in the journal its new title. */
export async function retitleMeetingLines(id: string, from: string, to: string): Promise<void> {
  const key = lastLines.read()[id]
  const start = eventLocalDate(readSession(folderForId(id))?.started_at ?? '')
  if (!key || !start) return
  const [before, now] = [inOneLine(from), inOneLine(to)]
  attempt(() => renameTimelineEvent(MEETING_ICON, before, now, start))

  const opening = openingOf(localDateStamp(start), before)
  const retitled = (lines: string[]) => {
    const at = findLine(lines, key, opening)
    if (!lines[at]?.startsWith(opening)) return lines
    const line = openingOf(localDateStamp(start), now) + lines[at].slice(opening.length)
    if (itemKey(lines[at]) === key) {
      lastLines.change((known) => {
        known[id] = itemKey(line)
      })
    }
    return lines.with(at, line)
  }
  await changeEverywhere(retitled)
}

/**
 * Removes what a deleted meeting has left on pages and in the journal, and what a project's page would get later. A line that the user
 * has changed stays.
 */
export async function dropLinesOfDeleted(
  id: string,
  { title = '', started_at = '' }: Pick<SessionMeta, 'title' | 'started_at'>,
): Promise<void> {
  const key = lastLines.read()[id]
  if (!key) return
  const start = eventLocalDate(started_at)
  if (start) attempt(() => deleteTimelineEvent(MEETING_ICON, inOneLine(title), start))
  attempt(() => forgetId(id))
  await changeEverywhere((lines) => lines.filter((line) => itemKey(line) !== key))
}

/** Deletes the pages on which only deleted meetings have left something. Others may still have been told there on the day of the deletion. */
export async function dropEmptyPages(): Promise<void> {
  const ofDeleted = Object.entries(linedPages.read()).flatMap(([id, pages]) => (isHash(id) ? pages : []))
  if (ofDeleted.length === 0) return
  for (const { wiki, relPath, kind, name } of await listEntities()) {
    const page = `${kind}/${slugify(name)}`
    if (wiki === SHARED_WIKI || !ofDeleted.includes(page) || !(await deleteEmptyPage({ wiki, relPath })))
      continue
    // The user hasn't deleted it, so the next meeting may bring it back.
    linedPages.change((lined) => {
      for (const id of Object.keys(lined)) lined[id] = lined[id]!.filter((other) => other !== page)
    })
  }
}

/** Whether this stands in the place of a deleted meeting's id. */
const isHash = (id: string) => !id.includes('-')

/** The id has words of the title. It stays known which pages there have been, since the user may have deleted some. */
function forgetId(id: string): void {
  lastLines.change((known) => {
    delete known[id]
  })
  linedPages.change((lined) => {
    if (lined[id]) lined[itemKey(id)] = lined[id]
    delete lined[id]
  })
}

/** Changes the lines of all pages of people and projects, and those that wait for the page of a project. */
async function changeEverywhere(change: (lines: string[]) => string[]): Promise<void> {
  attempt(() => changeCandidates(change))
  const changeText = (page: string) => change(page.split('\n')).join('\n')
  const giveWay = givingWay()
  for (const { wiki, relPath } of await listEntities()) {
    if (wiki !== SHARED_WIKI) attempt(() => changePage({ wiki, relPath, change: changeText, isMinor: true }))
    await giveWay()
  }
}

/** Adds the line to the pages of the participants. `known` are all pages of people and projects. */
export function appendPersonPages(line: MeetingLine, participants: string[], known: KnowledgeEntity[]): void {
  const names = participants.slice(0, MAX_PEOPLE).map(inOneLine)
  const isNobody = (name: string) => /^(?:you|me|我|你|您)$/i.test(name) || isPlaceholderSpeaker(name)
  const people = names.filter((name) => isPageName(name) && !isNobody(name))
  for (const name of onePerPage(people, (person) => person)) {
    const create = () => {
      createEntityPage('person', name, [line.text])
      return true
    }
    attempt(() => leaveLine(line, 'person', name, known, create))
  }
}

export function appendProjectPages(
  line: MeetingLine,
  entities: MeetingEntity[],
  known: KnowledgeEntity[],
): void {
  const projects = entities.filter(({ name }) => isPageName(name))
  for (const project of onePerPage(projects, ({ name }) => name)) {
    attempt(() => leaveLine(line, 'project', project.name, known, () => addToCandidate(project, line)))
  }
}

/**
 * Returns only one of several names that belong to the same page: an invitation and a transcript may write a name in
 * two ways, and a meeting leaves one line on a page.
 */
function onePerPage<Item>(items: Item[], nameOf: (item: Item) => string): Item[] {
  return [...Map.groupBy(items, (item) => slugify(nameOf(item))).values()].map(([first]) => first!)
}

function isPageName(name: string): boolean {
  return name.length <= NAME_CHARS && /[\p{L}\p{N}]/u.test(name)
}
