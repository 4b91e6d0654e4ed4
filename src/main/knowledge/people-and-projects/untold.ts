// When a text is deleted, what Ombrel has written from it on the pages of people and projects goes, too.

import { existsSync } from 'node:fs'
import type { PagePlace } from '../../../shared/contract/wiki.ts'
import { fieldIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { shownTitle } from '../../../shared/knowledge/page-title.ts'
import { lowerCase } from '../../../shared/text.ts'
import { terms } from '../../../shared/words/terms.ts'
import { readText } from '../../foundation/read-text.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { changePage } from '../change-pages.ts'
import { listWikiPages } from '../page-list.ts'
import { pageText } from '../page-text.ts'
import { resolveWikiPath } from '../wikis.ts'
import { withoutVerification } from './entity-layout.ts'
import { forgetParts, sourcesOf, withoutLinks, withoutParts, writtenParts } from './written-parts.ts'

/** To be called when a text was deleted from a page, or the whole page. */
export async function dropToldIn({ wiki, relPath }: PagePlace, text: string): Promise<void> {
  const { front, body } = splitFrontmatter(readText(resolveWikiPath(wiki, relPath)) || text)
  const title = shownTitle(relPath, fieldIn(front, 'title'), body)
  const written = writtenParts().filter(({ parts }) => parts.some((part) => sourcesOf(part).includes(title)))
  if (written.length === 0) return
  const pages = await listWikiPages()
  const titles = new Set(pages.map((page) => page.title))
  const others = pages.filter((page) => page.title === title).map((page) => pageText(page) ?? '')
  const isFromText = isToldBy(text, others)
  const isUntold = (part: string) => {
    const sources = sourcesOf(part)
    return (
      sources.includes(title) &&
      sources.every((source) => (source === title ? isFromText(part) : !titles.has(source)))
    )
  }
  for (const { place, parts } of written) {
    const gone = parts.filter(isUntold)
    if (gone.length === 0) continue
    tryOrLog('[entities] a page keeps what was deleted elsewhere', () => {
      // Another page may say the same. The next night looks for it, since the page then counts as never compared with its sources.
      const change = (page: string) => withoutVerification(withoutParts(page, gone))
      if (existsSync(resolveWikiPath(place.wiki, place.relPath)))
        changePage({ ...place, change, isMinor: true })
      forgetParts(place, gone)
    })
  }
}

/**
 * Tells what a text has said at least as well as the others. The pages of a weekly meeting have one title, so only the words tell from
 * which of them something comes.
 */
function isToldBy(text: string, others: string[]): (part: string) => boolean {
  const [said, ...saidElsewhere] = [text, ...others].map((one) => lowerCase(one.normalize('NFC')))
  return (part) => {
    const words = terms(withoutLinks(part))
    const wordsIn = (one: string) => words.filter((word) => one.includes(word)).length
    return saidElsewhere.every((other) => wordsIn(said!) >= wordsIn(other))
  }
}
