import { sharedTerms, topicAsked } from '../../../shared/meetings/meeting-fit.ts'
import { givingWay } from '../../foundation/give-way.ts'

/** Puts those first that share the most words with a question. The others stay in their order. */
export async function fittingFirst<Item>(
  question: string,
  items: Item[],
  textOf: (item: Item) => string,
): Promise<Item[]> {
  const asked = topicAsked(question)
  const shared = new Map<Item, number>()
  const giveWay = givingWay()
  for (const item of items) {
    shared.set(item, sharedTerms(asked, textOf(item)))
    await giveWay()
  }
  return items.toSorted((one, other) => shared.get(other)! - shared.get(one)!)
}

/** For the heading of a list that isn't complete, since a model would take it for that. Otherwise empty. */
export function partOf(total: number, shown: number, first = 'those that fit the question'): string {
  return shown < total ? `${shown} of ${total}, ${first} first; ` : ''
}
