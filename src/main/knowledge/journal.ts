// A page for each day, with a line for what happened on it.

import { existsSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { timeOfDay } from '../../shared/dates/day-labels.ts'
import { COMMON_WIKI } from '../../shared/knowledge/page-place.ts'
import { localDateStamp } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readToChange } from '../foundation/read-text.ts'
import { resolveWikiPath } from './wikis.ts'

/** The page of a day given as YYYY-MM-DD, or of today. It is made when there is none. */
export function ensureJournalPage(day = ''): PagePlace {
  const date = new Date(`${day}T12:00`)
  // What is no day at all, or one like the 31st of February, counts as today.
  const shown = localDateStamp(date) === day ? date : new Date()
  const relPath = pageOf(shown)
  const path = resolveWikiPath(COMMON_WIKI, relPath)
  if (!existsSync(path)) writeFileAtomicSync(path, headerOf(shown))
  return { wiki: COMMON_WIKI, relPath }
}

/** Notes what was dictated on the page of today. */
export function appendJournalEntry(text: string): void {
  appendLine('', text, new Date())
}

/** Notes what happened on the page of its day. */
export function appendTimelineEvent(icon: string, text: string, at = new Date()): void {
  appendLine(`${icon} `, text, at)
}

/** What is noted has succeeded already, so a failure only reaches the log. */
function appendLine(prefix: string, text: string, at: Date): void {
  const event = text.trim()
  if (!event) return
  // Indented, the further lines of a text stay within its item of the list.
  const line = `- **${timeOfDay(at)}** — ${prefix}${event.replaceAll('\n', '\n  ')}`
  const path = resolveWikiPath(COMMON_WIKI, pageOf(at))
  try {
    // In one go, so that of two events at the same moment neither is lost.
    const page = existsSync(path) ? readToChange(path) : headerOf(at)
    writeFileAtomicSync(path, `${page}${page.endsWith('\n') ? '' : '\n'}${line}\n`)
  } catch (error) {
    console.warn('[journal] append failed:', error)
  }
}

function pageOf(date: Date): string {
  return `raw/journal/${localDateStamp(date)}.md`
}

function headerOf(date: Date): string {
  const day = date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
  return `---
source: dictation
tags: [journal]
---

# Journal · ${day}

What was dictated on this day, verbatim after cleanup.

`
}
