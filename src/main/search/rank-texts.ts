// Ranks short texts, such as memories and chat messages, by the words of a question.

import { terms } from '../../shared/terms.ts'
import { createKeywordRanking } from './keyword-rank.ts'

/** The items that have words of a question, the best first. All items come along each time. */
type RankTexts<Item> = (question: string, items: Item[]) => Item[]

/** Reads the text of an item once, as long as the item is the same object. */
export function createTextRanking<Item extends object>(textOf: (item: Item) => string): RankTexts<Item> {
  let ranking = createKeywordRanking()
  let known = new Map<Item, number>()

  function takeIn(items: Item[]): void {
    for (const item of items) if (!known.has(item)) known.set(item, ranking.add(terms(textOf(item))))
    if (known.size === items.length) return
    const current = new Set(items)
    for (const [item, text] of known) {
      if (current.has(item)) continue
      ranking.remove(text)
      known.delete(item)
    }
    const { present, removed } = ranking.size()
    if (removed <= present) return
    ranking = createKeywordRanking()
    known = new Map()
    takeIn(items)
  }

  return (question, items) => {
    takeIn(items)
    const { scores } = ranking.score(terms(question))
    const scoreOf = (item: Item) => scores[known.get(item)!]!
    return items.filter((item) => scoreOf(item) > 0).sort((one, other) => scoreOf(other) - scoreOf(one))
  }
}
