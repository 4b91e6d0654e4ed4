// Tells what Ombrel has written into a section of a page, and what the user has. A model writes some sections again and
// again, and what the user has written there has to stay.

import { createHash } from 'node:crypto'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { rowsOf, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { sectionText, verifiedAt } from './entity-layout.ts'

/** A part is a line with the blank and the indented lines below it. */
export interface PartedSection {
  title: string
  users: string[]
  written: string[]
}

/** The hashes of the parts that Ombrel has written, by page. */
const file = stateFile<{ pages: Record<string, string[]> }>(
  () => dataPath('bot', 'entity-pages.json'),
  ({ pages }) => ({ pages: rowsOf(pages, (hashes) => texts(hashes)) }),
)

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

/** Returns the parts of a text, without those that the user has already written into one of the sections. */
export function partsToWrite(text: string, sections: PartedSection[]): string[] {
  const users = new Set(sections.flatMap((section) => section.users).map(hashOf))
  return partsOf(text).filter((part) => !users.has(hashOf(part)))
}

/** Records all parts of a page that Ombrel has written. */
export function recordWritten(place: PagePlace, parts: string[]): void {
  file.change(({ pages }) => {
    pages[keyOf(place)] = parts.map(hashOf)
  })
}

/** To be called when a page has moved. */
export function followMovedParts(from: PagePlace, to: PagePlace): void {
  const hashes = file.read().pages[keyOf(from)]
  // A person who got another name also has that name in the parts, which then have other hashes.
  if (!hashes || from.relPath !== to.relPath) return
  file.change(({ pages }) => {
    delete pages[keyOf(from)]
    pages[keyOf(to)] = hashes
  })
}

const keyOf = ({ wiki, relPath }: PagePlace) => `${wiki}/${relPath}`

/** Leaves out the links, since these change by themselves when their pages get other names. */
function hashOf(part: string): string {
  const words = part.replace(/\[\[[^[\]]*\]\]/g, '').trim()
  return createHash('sha1').update(words).digest('hex').slice(0, 12)
}
