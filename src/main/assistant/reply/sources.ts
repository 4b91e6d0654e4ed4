import type { ChatSource } from '../../../shared/contract/bot-chat.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { mentionsName } from '../../../shared/words/mentions.ts'
import { particularsLeftOut } from '../../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../../shared/words/terms.ts'
import { isEntityPage } from '../../knowledge/people-and-projects/entities.ts'
import type { PageRead, Turn } from '../turn.ts'

/**
 * A page counts as the source of a reply without names and numbers if it contains this part of its new words. A long page has some of the
 * words of every reply.
 */
const PART_OF_COMMON_WORDS = 2 / 3
/** With less of the names and numbers in a reply, a page only happens to have the same "9". */
const PART_OF_PARTICULARS = 1 / 3

/**
 * Returns the knowledge pages that a reply is based on. The model has read them, and the reply names them or has from them what the
 * user had not said. After an action, only named pages count: "Reminder set" has words in common with many.
 */
export function sourcesOf(reply: string, { pages, userText, attempts, held }: Turn): ChatSource[] {
  // A reply that names a person or project is not about their page.
  const isNamed = (page: ChatSource) =>
    !isEntityPage(page) && mentionsName(reply, page.title) && !mentionsName(userText, page.title)
  const hasActed = attempts.size + held.size > 0
  const drawnOn = hasActed ? [] : pagesBehind(reply, userText, pages)
  const sources = pages
    .filter((page) => isNamed(page) || drawnOn.includes(page))
    .map(({ title, wiki, relPath }) => ({ title, wiki, relPath }))
  // The model may have read a page twice.
  return [...new Map(sources.map((source) => [pageKey(source), source])).values()]
}

/**
 * The pages that have names or numbers of the reply which those with more of them lack. These stay the same when the reply is in other
 * words than the page, or in another language.
 */
function pagesBehind(reply: string, userText: string, pages: Turn['pages']): PageRead[] {
  // People write "mei" for Mei.
  const particulars = particularsLeftOut(reply, userText).filter((item) => !mentionsName(userText, item))
  if (particulars.length === 0) {
    const asked = new Set(terms(userText))
    const news = new Set(terms(reply).filter((term) => !asked.has(term)))
    return pages.filter(({ words }) => shareTerms(news, new Set(terms(words)), PART_OF_COMMON_WORDS))
  }

  const known = pages.map((page) => {
    const lacking = new Set(particularsLeftOut(reply, page.words))
    // A reply that names a person or project isn't about their page.
    const told = new Set(particularsLeftOut(reply, page.title))
    return { page, items: particulars.filter((item) => told.has(item) && !lacking.has(item)) }
  })
  const explained = new Set<string>()
  return known
    .filter(({ items }) => items.length >= particulars.length * PART_OF_PARTICULARS)
    .toSorted((one, other) => other.items.length - one.items.length)
    .filter(({ items }) => {
      const isNew = items.some((item) => !explained.has(item))
      for (const item of items) explained.add(item)
      return isNew
    })
    .map(({ page }) => page)
}
