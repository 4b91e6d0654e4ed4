// New minutes say the same things in other words. What the user did with an item of the old ones, as making a to-do of it,
// belongs to the item that takes its place.

import { itemKey } from '../../shared/meetings/action-key.ts'
import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { likenessOf, terms } from '../../shared/words/terms.ts'
import { sameMatter } from '../followups/same-matter.ts'
import { actionsReworded } from '../meetings/speakers/rename-speaker.ts'
import { type StoredMinutes, sectionsOf } from '../meetings/summary/minutes-file.ts'
import type { ParsedMinutes } from './model/reply.ts'

export function keepItems(id: string, before: StoredMinutes | null, after: ParsedMinutes): void {
  const keys = newKeys(itemsOf(sectionsOf(before ?? {})), itemsOf(after))
  if (keys.size > 0) actionsReworded.emit(id, keys)
}

function itemsOf({ actionItems, waitingOn, followUps }: Pick<ParsedMinutes, Lists>): string[] {
  return [...actionItems, ...waitingOn, ...followUps].map((item) => stripAnchors(item).trim())
}

type Lists = 'actionItems' | 'waitingOn' | 'followUps'

/** The key of each old item that is gone, with that of the new item that is the most like it. */
function newKeys(before: string[], after: string[]): Map<string, string> {
  const keys = new Map<string, string>()
  const added = new Set(after.filter((item) => !before.includes(item)))
  for (const item of before.filter((old) => !after.includes(old))) {
    const isSame = sameMatter(item)
    const words = new Set(terms(item))
    const likeness = (other: string) => likenessOf(words, new Set(terms(other)))
    const [next] = [...added].filter(isSame).sort((one, other) => likeness(other) - likeness(one))
    if (!next) continue
    added.delete(next)
    keys.set(itemKey(item), itemKey(next))
  }
  return keys
}
