// Tells what Ombrel has written into a section of a page, and what the user has. A model writes some sections again and
// again, and what the user has written there has to stay.

import { createHash } from 'node:crypto'
import type { PagePlace } from '../../../shared/contract/wiki.ts'
import { rowsOf, texts } from '../../../shared/untrusted.ts'
import { rewords } from '../../../shared/words/terms.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { sectionText, verifiedAt } from './entity-layout.ts'

/** A part is a line with the blank and the indented lines below it. */
export interface PartedSection {
  title: string
  users: string[]
  written: string[]
}

interface Written {
  /** The hashes of the parts that Ombrel has written, by page. */
  pages: Record<string, string[]>
  /** The parts themselves that stood on each page after it was last written. */
  shown: Record<string, string[]>
  /** What the user has deleted of them. */
  deleted: Record<string, string[]>
}

const file = stateFile<Written>(
  () => dataPath('bot', 'entity-pages.json'),
  ({ pages, shown, deleted }) => ({
    pages: rowsOf(pages, (hashes) => texts(hashes)),
    shown: rowsOf(shown, (parts) => texts(parts)),
    deleted: rowsOf(deleted, (parts) => texts(parts)),
  }),
)

const MOST_DELETED = 100

export function partedSection(place: PagePlace, page: string, title: string): PartedSection {
  const hashes = file.read().pages[keyOf(place)]
  const isWritten = (part: string) =>
    // Earlier versions didn't record what they wrote, but ended each part with its source.
    hashes?.includes(hashOf(part)) ?? (verifiedAt(page) > 0 && /\]\]\p{P}?$/u.test(part.trimEnd()))
  const parts = partsOf(sectionText(page, title))
  return { title, users: parts.filter((part) => !isWritten(part)), written: parts.filter(isWritten) }
}

function partsOf(text: string): string[] {
  return text.split(/^(?=\S)/m).filter((part) => part.trim())
}

/** Tells whether Ombrel has a part of this page only from pages that the user has deleted since. */
export function isFromDeleted(place: PagePlace, titles: Set<string>): (part: string) => boolean {
  const shown = new Set((file.read().shown[keyOf(place)] ?? []).map(hashOf))
  return (part) => {
    const sources = sourcesOf(part)
    return shown.has(hashOf(part)) && sources.length > 0 && !sources.some((title) => titles.has(title))
  }
}

/** Returns the titles of the pages to which a part links. */
export function sourcesOf(part: string): string[] {
  return [...part.matchAll(/\[\[([^[\]|#]+)[^[\]]*\]\]/g)].map(([, title = '']) => title.trim())
}

/** Returns what Ombrel had written into these sections of a page and the user has deleted or replaced there since, the latest last. */
export function deletedParts(place: PagePlace, sections: PartedSection[]): string[] {
  const { shown, deleted } = file.read()
  const present = new Set(sections.flatMap(({ users, written }) => [...users, ...written]).map(hashOf))
  const known = [...(deleted[keyOf(place)] ?? []), ...(shown[keyOf(place)] ?? [])]
  return known.filter((part) => !present.has(hashOf(part))).slice(-MOST_DELETED)
}

/**
 * Returns the parts of a text, without those that the user has already written into one of the sections, and those that say what
 * they have deleted.
 */
export function partsToWrite(text: string, sections: PartedSection[], deleted: string[]): string[] {
  const users = new Set(sections.flatMap((section) => section.users).map(hashOf))
  return partsOf(text).filter((part) => !users.has(hashOf(part)) && !deleted.some(saysTheSameAs(part)))
}

/** With at least this share of common words, a model has only reworded a part. */
const SAME_MATTER = 0.6

function saysTheSameAs(part: string): (other: string) => boolean {
  const isReworded = rewords(withoutLinks(part), SAME_MATTER)
  return (other) => hashOf(other) === hashOf(part) || isReworded(withoutLinks(other))
}

/** Records that Ombrel has written all of a page. */
export function recordWrittenPage(place: PagePlace, body: string): void {
  recordWritten(place, partsOf(body))
}

/** To be called when such a page was deleted. */
export function forgetWrittenPage(place: PagePlace): void {
  file.change(({ pages, shown, deleted }) => {
    for (const rows of [pages, shown, deleted]) delete rows[keyOf(place)]
  })
}

/** Returns what the user has written on a page that was all Ombrel's, or null for a page of an earlier version, which doesn't tell. */
export function addedByUser(place: PagePlace, body: string): string[] | null {
  const hashes = file.read().pages[keyOf(place)]
  return hashes ? partsOf(body).filter((part) => !hashes.includes(hashOf(part))) : null
}

/** Records all parts of a page that Ombrel has written, or is about to write. */
export function recordWritten(place: PagePlace, parts: string[]): void {
  file.change(({ pages }) => {
    pages[keyOf(place)] = parts.map(hashOf)
  })
}

/** Records which of Ombrel's parts a page now has, so that it shows later which of them the user has deleted. */
export function recordShown(place: PagePlace, parts: string[], gone: string[]): void {
  file.change(({ shown, deleted }) => {
    shown[keyOf(place)] = parts
    deleted[keyOf(place)] = gone
  })
}

/** Returns what Ombrel has written on each page, with what the user has deleted of it. */
export function writtenParts(): { place: PagePlace; parts: string[] }[] {
  const { shown, deleted } = file.read()
  return Object.entries(shown).map(([key, parts]) => {
    const end = key.indexOf('/')
    const place = { wiki: key.slice(0, end), relPath: key.slice(end + 1) }
    return { place, parts: [...parts, ...(deleted[key] ?? [])] }
  })
}

/** Forgets parts that are on the page no more. Otherwise they would count as deleted by the user. */
export function forgetParts(place: PagePlace, gone: string[]): void {
  file.change(({ shown, deleted }) => {
    for (const rows of [shown, deleted]) {
      rows[keyOf(place)] = (rows[keyOf(place)] ?? []).filter((part) => !gone.includes(part))
    }
  })
}

const WRITTEN_SECTION = /^## (?:Current|History)[ \t]*$[\s\S]*?(?=^## |(?![\s\S]))/gim

/** Removes parts from the sections that Ombrel writes, and a section of which nothing is left. */
export function withoutParts(page: string, gone: string[]): string {
  const hashes = new Set(gone.map(hashOf))
  return page.replace(WRITTEN_SECTION, (section) => {
    const [heading = '', ...parts] = section.split(/^(?=\S)/m)
    const kept = parts.filter((part) => !hashes.has(hashOf(part.replaceAll('\r\n', '\n'))))
    if (kept.length === parts.length) return section
    const end = section.slice(section.trimEnd().length)
    return kept.length > 0 ? (heading + kept.join('')).trimEnd() + end : ''
  })
}

/** To be called when a page has moved. */
export function followMovedParts(from: PagePlace, to: PagePlace, hasOtherText = false): void {
  // Parts with another name in them have other hashes.
  if (!file.read().pages[keyOf(from)] || hasOtherText) return
  file.change((written) => {
    for (const rows of [written.pages, written.shown, written.deleted]) {
      const parts = rows[keyOf(from)]
      if (parts) rows[keyOf(to)] = parts
      delete rows[keyOf(from)]
    }
  })
}

/** To be called when the links on these pages have changed. By them, it is known from which text a part comes. */
export function followNewLinks(places: PagePlace[], change: (text: string) => string): void {
  const { pages } = file.read()
  const keys = places.map(keyOf).filter((key) => pages[key])
  if (keys.length === 0) return
  file.change(({ shown, deleted }) => {
    for (const rows of [shown, deleted]) {
      for (const key of keys) if (rows[key]) rows[key] = rows[key].map(change)
    }
  })
}

const keyOf = ({ wiki, relPath }: PagePlace) => `${wiki}/${relPath}`

/** Leaves out the links, since these change by themselves when their pages get other names. */
function hashOf(part: string): string {
  return createHash('sha1').update(withoutLinks(part)).digest('hex').slice(0, 12)
}

export function withoutLinks(part: string): string {
  return part.replace(/\[\[[^[\]]*\]\]/g, '').trim()
}
