import type { ChatSource } from '../../shared/contract/chat.ts'
import { pageKey } from '../../shared/knowledge/page-place.ts'
import { mentionsName } from '../../shared/words/mentions.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'
import type { Turn } from './turn.ts'

/** A page counts as a source if it contains this part of the words that are new in a reply. */
const PART = 1 / 6

/**
 * Returns the knowledge pages that a reply is based on. The model has read them, and the reply names them or shares
 * enough words with them that the user had not used. After an action, only named pages count: "Reminder set" has words in
 * common with many.
 */
export function sourcesOf(reply: string, { pages, userText, attempts, held }: Turn): ChatSource[] {
  const asked = new Set(terms(userText))
  const news = new Set(terms(reply).filter((term) => !asked.has(term)))
  const hasActed = attempts.size + held.size > 0
  const drawnOn = pages.filter(
    ({ title, text }) =>
      (mentionsName(reply, title) && !mentionsName(userText, title)) ||
      (!hasActed && shareTerms(news, new Set(terms(text)), PART)),
  )
  const sources = drawnOn.map(({ title, wiki, relPath }) => ({ title, wiki, relPath }))
  // The model may have read a page twice.
  return [...new Map(sources.map((source) => [pageKey(source), source])).values()]
}
