// Every meeting has a page in its wiki, so that a search in Knowledge finds it. The local service writes the page of a
// meeting that it recorded; the core writes those of the phone's meetings and keeps two marked blocks up to date.

import { existsSync } from 'node:fs'
import { splitFrontmatter } from '../../shared/front-matter.ts'
import { COMMON_WIKI } from '../../shared/page-place.ts'
import { stripAnchors } from '../../shared/summary-anchors.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { resolveWikiPath } from '../knowledge/wikis.ts'
import { assertSafeId, folderForId, leafOf, readSession, type SessionMeta } from './meeting-folders.ts'
import type { SummarySections } from './summary-sections.ts'
import { transcriptPath } from './transcript.ts'

type Markers = [start: string, end: string]
const SUMMARY: Markers = ['<!-- ombrel:meeting-summary:start -->', '<!-- ombrel:meeting-summary:end -->']
/** Around the summary that the local service's own note taker wrote. */
const SKILL_SUMMARY: Markers = ['<!-- ombrel:meeting-summary -->', '<!-- /ombrel:meeting-summary -->']
const SCREEN_TEXT: Markers = ['<!-- ombrel:screen-text:start -->', '<!-- ombrel:screen-text:end -->']

const FOLDER = 'raw/meetings/'

/** The page's path in its wiki. */
export function snapshotPath(leaf: string): string {
  return `${FOLDER}${leaf}.md`
}

export function isSnapshot(relPath: string): boolean {
  return relPath.startsWith(FOLDER)
}

/** Where a page goes over to what was said in the meeting or shown on its screen; infinite when it never does. */
export function startOfRecord(relPath: string, body: string): number {
  const start = isSnapshot(relPath) ? body.search(/^## (?:Transcript|On screen)/m) : -1
  return start < 0 ? Number.POSITIVE_INFINITY : start
}

/** Null when the record names no proper wiki: a model may have chosen the name. */
function snapshotFile(wiki: string, leaf: string): string | null {
  try {
    return resolveWikiPath(wiki, snapshotPath(leaf))
  } catch {
    return null
  }
}

/** Empty when there is no page. */
export function readSnapshot(wiki: string, leaf: string): string {
  const file = snapshotFile(wiki, leaf)
  return file ? readText(file) : ''
}

/** Whether any wiki has a page of this name, which may be that of a meeting on another day. */
export function hasSnapshot(leaf: string): boolean {
  return foldersIn(dataPath('wiki')).some((wiki) => existsSync(snapshotFile(wiki, leaf) ?? ''))
}

/** Writes the page of a meeting that has none yet; true when it did. */
export async function ensureSnapshotFromFolder(id: string): Promise<boolean> {
  const folder = folderForId(id)
  const session = readSession(folder)
  const file = session && snapshotFile(session.wiki || COMMON_WIKI, leafOf(id))
  if (!file || existsSync(file)) return false
  writeFileAtomicSync(file, newPage(session, leafOf(id), readText(transcriptPath(folder))))
  return true
}

function newPage(session: SessionMeta, leaf: string, transcript: string): string {
  const now = new Date().toISOString()
  const title = oneLine(session.title || 'Untitled meeting')
  const time = (value = '') => (/^[\dT:.+Z-]{10,40}$/.test(value) ? value : now)
  const language = /^[a-z][a-z-]{1,15}$/i.test(session.language ?? '') ? session.language : 'en'
  return `---
title: ${JSON.stringify(title)}
type: meeting
source: ${session.mode === 'ios' ? 'iphone' : 'note-taker'}
session_id: ${leaf}
language: ${language}
started_at: "${time(session.started_at)}"
ended_at: "${time(session.ended_at)}"
snapshotted_at: ${now}
tags: [meeting]
---

# ${title}

## Transcript

${transcript.trim()}
`
}

function oneLine(title: string): string {
  return title.replace(/[\x00-\x1f\x7f\u2028\u2029]+/g, ' ').trim()
}

export async function retitleSnapshot(wiki: string, leaf: string, title: string): Promise<void> {
  const line = oneLine(title)
  changePage(wiki, leaf, (page) => {
    const { head, body } = splitFrontmatter(page)
    return (
      head.replace(/^title:.*$/m, () => `title: ${JSON.stringify(line)}`) +
      body.replace(/^#[ \t].*$/m, () => `# ${line}`)
    )
  })
}

/** Puts the summary under the page's heading, or in the place of the one that stands there; true when it changed. */
export async function writeSnapshotSummary(
  id: string,
  wiki: string | undefined,
  sections: SummarySections,
): Promise<boolean> {
  assertSafeId(id)
  if (!sections.summary?.trim()) return false
  const block = summaryBlock(sections)
  return changePage(wiki, leafOf(id), (page) => {
    const old = findSummaryBlock(page)
    if (old) return page.slice(0, old.start) + block + page.slice(old.end)
    const { head, body } = splitFrontmatter(page)
    const heading = /^# .+$/m.exec(body)
    const at = head.length + (heading ? heading.index + heading[0].length : 0)
    return `${page.slice(0, at)}\n\n${block}\n${page.slice(at)}`
  })
}

function summaryBlock(sections: SummarySections): string {
  const bullets = (items: string[]) => items.map((item) => `- ${stripAnchors(item)}`).join('\n')
  const blocks = [
    ['Summary', stripAnchors(sections.summary!).trim()],
    ['Action Items', bullets(sections.actionItems)],
    ['Waiting On', bullets(sections.waitingOn)],
    ['Follow-ups', bullets(sections.followUps)],
  ].filter(([, content]) => content)
  const [start, end] = SUMMARY
  return `${start}\n\n${blocks.map(([name, content]) => `## ${name}\n\n${content}\n\n`).join('')}${end}`
}

/** Puts what was read from the meeting's screen at the end of the page, or in its old place; true when it changed. */
export async function writeSnapshotScreenText(
  id: string,
  wiki: string | undefined,
  text: string,
): Promise<boolean> {
  assertSafeId(id)
  const body = text.replace(/^# On screen[^\S\n]*(?:\n|$)/, '').trim()
  if (!body) return false
  const [start, end] = SCREEN_TEXT
  const block = `${start}\n## On screen\n\n${body}\n${end}`
  return changePage(wiki, leafOf(id), (page) => {
    const old = findBlock(page, SCREEN_TEXT)
    return old ? page.slice(0, old.start) + block + page.slice(old.end) : `${page.trimEnd()}\n\n${block}\n`
  })
}

/** In one go: a summary, a screen text and a new title may reach the page at the same moment. */
function changePage(wiki: string | undefined, leaf: string, edit: (page: string) => string): boolean {
  const file = snapshotFile(wiki || COMMON_WIKI, leaf)
  const page = file && readText(file)
  if (!page) return false
  const changed = edit(page)
  if (changed === page) return false
  writeFileAtomicSync(file, changed)
  return true
}

interface Block {
  start: number
  end: number
  inner: string
}

export function findSummaryBlock(page: string): Block | null {
  return findBlock(page, SUMMARY) ?? findBlock(page, SKILL_SUMMARY)
}

function findBlock(page: string, [startMarker, endMarker]: Markers): Block | null {
  const start = page.indexOf(startMarker)
  const close = page.indexOf(endMarker, start)
  if (start < 0 || close < 0) return null
  return { start, end: close + endMarker.length, inner: page.slice(start + startMarker.length, close) }
}
