// The journal: a page for each day, with a line for everything that happened on it.

import { existsSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { chineseDate, timeOfDay } from '../../shared/dates/day-labels.ts'
import { atLocal, dayOf, isDay, minutesOf } from '../../shared/dates/days.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { COMMON_WIKI } from '../../shared/knowledge/page-place.ts'
import { escapeRe, localDateStamp } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { readText, readToChange } from '../foundation/read-text.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { pathInWiki, resolveWikiPath } from './wikis.ts'

const FOLDER = 'raw/journal'

export function journalPage(at: number): PagePlace {
  return { wiki: COMMON_WIKI, relPath: pageOf(new Date(at)) }
}

/** Returns the page of a day, given as YYYY-MM-DD, or of today. Creates the page if there is none. */
export function ensureJournalPage(day = ''): PagePlace {
  const date = new Date(`${day}T12:00`)
  // An invalid day, such as 31 February, counts as today.
  const shown = localDateStamp(date) === day ? date : new Date()
  const relPath = pageOf(shown)
  const path = resolveWikiPath(COMMON_WIKI, relPath)
  if (!existsSync(path)) writeFileAtomicSync(path, headerOf(shown))
  return { wiki: COMMON_WIKI, relPath }
}

/** Adds a dictated text to the page of its day. */
export function appendJournalEntry(text: string, at = new Date()): void {
  appendLine('', text, at)
}

/** The first line of the entry for a dictated text. */
export function lineOfDictation(text: string, at: Date): string {
  return lineFor('', text, at).split('\n', 1)[0]!
}

/** Writes a dictated text in the place of the one that was noted at this moment, or adds it if that is gone. */
export function replaceJournalEntry(from: string, to: string, at: Date): void {
  if (!changeEntry(from, at, () => `${lineFor('', to, at)}\n`)) appendJournalEntry(to, at)
}

/** Deletes the text that was dictated at this moment. Returns false if it isn't there, as when the user has changed it. */
export function deleteJournalEntry(text: string, at: Date): boolean {
  // What the user has written below it stays.
  return changeEntry(text, at, (below) =>
    below.startsWith('  ') ? `${lineFor('', '', at).trimEnd()}\n` : '',
  )
}

/** Returns false if the text that was noted at this moment is gone. */
function changeEntry(text: string, at: Date, change: (below: string) => string): boolean {
  const path = resolveWikiPath(COMMON_WIKI, pageOf(at))
  const noted = `${lineFor('', text, at)}\n`
  if (!text.trim() || !readText(path).includes(noted)) return false
  tryOrLog('[journal] a line is not changed', () => {
    const page = readToChange(path)
    const start = page.lastIndexOf(noted)
    const below = page.slice(start + noted.length)
    writeFileAtomicSync(path, page.slice(0, start) + change(below) + below)
  })
  return true
}

/** Adds an event to the page of its day. */
export function appendTimelineEvent(icon: string, text: string, at = new Date()): void {
  appendLine(`${icon} `, text, at)
}

/** Returns what was dictated and what the user has written, of a page or an entry. */
export function withoutEvents(text: string): string {
  return text.replace(/^- \*\*[^*\n]*\*\* — \p{Extended_Pictographic}.*(?:\n {2}.*)*\n?/gmu, '')
}

/** Changes the name with which an event of this moment begins. */
export function renameTimelineEvent(icon: string, from: string, to: string, at: Date): void {
  const nameAt = openingOf(icon, at).length
  changeEvent(icon, from, at, (lines, place) => {
    const line = lines[place]!
    return lines.with(place, line.slice(0, nameAt) + to + line.slice(nameAt + from.length))
  })
}

/** Deletes the event of this moment with this name, unless the user has written something below it. */
export function deleteTimelineEvent(icon: string, name: string, at: Date): void {
  changeEvent(icon, name, at, (lines, place) =>
    lines[place + 1]?.startsWith('  ') ? lines : lines.toSpliced(place, 1),
  )
}

/** Deletes the events with this name since a moment, except those below which the user has written something. */
export function deleteEventsSince(since: number, icons: string, name: string): void {
  const event = new RegExp(`^- \\*\\*[\\d:]+\\*\\* — [${icons}] ${escapeRe(name)}\\r?\\n(?! {2})`, 'gmu')
  for (const day of daysSince(since)) {
    const path = resolveWikiPath(COMMON_WIKI, `${FOLDER}/${day}.md`)
    if (readText(path).search(event) >= 0) writeFileAtomicSync(path, readToChange(path).replace(event, ''))
  }
}

const openingOf = (icon: string, at: Date) => `- **${timeOfDay(at)}** — ${icon} `

/** Changes the lines of the page on which an event is. `place` is that of its line. */
function changeEvent(
  icon: string,
  name: string,
  at: Date,
  change: (lines: string[], place: number) => string[],
): void {
  const path = resolveWikiPath(COMMON_WIKI, pageOf(at))
  if (!existsSync(path)) return
  const beginning = openingOf(icon, at) + name
  const lines = readToChange(path).split('\n')
  const place = lines.findIndex((line) => line === beginning || line.startsWith(`${beginning} — `))
  if (place >= 0) writeFileAtomicSync(path, change(lines, place).join('\n'))
}

/** Returns the first line of each entry since this moment, and before `until`, the oldest first. */
export function journalLinesSince(since: number, until?: number): string[] {
  return journalEntriesSince(since, until).map((entry) => entry.split('\n', 1)[0]!)
}

/** Returns the whole entries since this moment, and before `until`, the oldest first. */
export function journalEntriesSince(since: number, until = Number.POSITIVE_INFINITY): string[] {
  const isWanted = (moment: number) => moment >= since && moment < until
  return daysSince(since).flatMap((day) => {
    const page = readText(resolveWikiPath(COMMON_WIKI, `${FOLDER}/${day}.md`)).replaceAll('\r\n', '\n')
    const entries = page.match(/^- \*\*.*(?:\n {2}.*)*/gm) ?? []
    return entries.filter((entry) => isWanted(momentOfEntry(day, entry)))
  })
}

/** Returns the days that have a page, the oldest first. */
function daysSince(since: number): string[] {
  return entriesOf(pathInWiki(COMMON_WIKI, FOLDER))
    .map(({ name }) => name.replace(/\.md$/, ''))
    .filter((name) => isDay(name) && name >= dayOf(since))
    .sort()
}

/** An entry that the user has written may have no time. It then counts for the last minute of the day. */
function momentOfEntry(day: string, entry: string): number {
  const [, time = ''] = /^- \*\*(\d\d:\d\d)\*\*/.exec(entry) ?? []
  return atLocal(day, minutesOf(time) ?? 24 * 60 - 1)
}

/** Adds a line to the page of a day. Errors are only logged, since the event itself has already succeeded. */
function appendLine(prefix: string, text: string, at: Date): void {
  if (!text.trim()) return
  const line = lineFor(prefix, text, at)
  const path = resolveWikiPath(COMMON_WIKI, pageOf(at))
  try {
    // Reading and writing happen without a wait in between, so that two events at the same time are both kept.
    const page = existsSync(path) ? readToChange(path) : headerOf(at)
    writeFileAtomicSync(path, `${page}${page.endsWith('\n') ? '' : '\n'}${line}\n`)
  } catch (error) {
    console.warn('[journal] append failed:', error)
  }
}

/** Further lines of a text are indented, so that they stay in the same list item. */
function lineFor(prefix: string, text: string, at: Date): string {
  return `- **${timeOfDay(at)}** — ${prefix}${text.trim().replace(/\r\n|[\n\r\u2028\u2029]/g, '\n  ')}`
}

function pageOf(date: Date): string {
  return `${FOLDER}/${localDateStamp(date)}.md`
}

const HEADERS: Texts<(date: Date) => [title: string, about: string]> = {
  en: (date) => [
    `Journal · ${date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })}`,
    'What was recorded, dictated and saved on this day.',
  ],
  zh: (date) => [`日志 · ${date.getFullYear()}年${chineseDate(date)}`, '这一天的会议、听写和存下的内容。'],
}

function headerOf(date: Date): string {
  const [title, about] = HEADERS[resolveUiLanguage()](date)
  return `---
source: dictation
tags: [journal]
---

# ${title}

${about}

`
}
