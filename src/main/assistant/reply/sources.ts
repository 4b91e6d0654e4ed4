import type { ChatSource } from '../../../shared/contract/bot-chat.ts'
import { pageKey } from '../../../shared/knowledge/page-place.ts'
import { mentionsName } from '../../../shared/words/mentions.ts'
import { particularsLeftOut } from '../../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../../shared/words/terms.ts'
import { isEntityPage } from '../../knowledge/people-and-projects/entities.ts'
import type { PageRead, Turn } from '../turn.ts'

/** A page counts as a source if it contains this part of the words that are new in a reply, and one of its names or numbers. */
const PART = 1 / 6
/** The part for a reply without names and numbers. A long page has some of the words of every reply. */
const PART_OF_COMMON_WORDS = 2 / 3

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

/** The pages that have names or numbers of the reply which those with more of them lack. */
function pagesBehind(reply: string, userText: string, pages: Turn['pages']): PageRead[] {
  const asked = new Set(terms(userText))
  const news = new Set(terms(reply).filter((term) => !asked.has(term)))
  const particulars = particularsLeftOut(reply, userText)
  const part = particulars.length > 0 ? PART : PART_OF_COMMON_WORDS
  const similar = pages.filter(({ text }) => shareTerms(news, new Set(terms(text)), part))
  if (particulars.length === 0) return similar

  const known = similar.map((page) => {
    const lacking = new Set(particularsLeftOut(reply, page.text))
    return { page, items: particulars.filter((item) => !lacking.has(item)) }
  })
  const explained = new Set<string>()
  return known
    .toSorted((one, other) => other.items.length - one.items.length)
    .filter(({ items }) => {
      const isNew = items.some((item) => !explained.has(item))
      for (const item of items) explained.add(item)
      return isNew
    })
    .map(({ page }) => page)
}
