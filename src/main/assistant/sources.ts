import type { ChatSource } from '../../shared/contract/chat.ts'
import { pageKey } from '../../shared/knowledge/page-place.ts'
import { mentionsName } from '../../shared/text.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'
import type { Turn } from './turn.ts'

/** Of what is new in a reply, so much comes from each of its sources. */
const PART = 1 / 6

/**
 * The pages that a reply draws on, of those that the model has read: it names them, or says what stands there and the user had
 * not said. "Reminder set" has words in common with many pages, so what is done has only the sources that it names.
 */
export function sourcesOf(reply: string, { pages, userText, deeds, held }: Turn): ChatSource[] {
  const asked = new Set(terms(userText))
  const news = new Set(terms(reply).filter((term) => !asked.has(term)))
  const hasActed = deeds.size + held.size > 0
  const drawnOn = pages.filter(
    ({ title, text }) =>
      (mentionsName(reply, title) && !mentionsName(userText, title)) ||
      (!hasActed && shareTerms(news, new Set(terms(text)), PART)),
  )
  const sources = drawnOn.map(({ title, wiki, relPath }) => ({ title, wiki, relPath }))
  // A page may have been read twice.
  return [...new Map(sources.map((source) => [pageKey(source), source])).values()]
}
