// Matches the action items of a new summary with those of the one before. A new summary says the same things in other
// words, and what the user has done with an old item, such as making it a to-do, is carried over to the new one.

import { itemKey } from '../../shared/meetings/action-key.ts'
import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { likenessOf, terms } from '../../shared/words/terms.ts'
import { isSameMatterAs } from '../followups/same-matter.ts'
import { actionsReworded } from '../meetings/rename-speaker.ts'
import { type StoredSummary, sectionsOf } from '../meetings/summary/summary-file.ts'
import type { ParsedSummary } from './model/reply.ts'

export function carryOverActions(
  id: string,
  before: StoredSummary | null,
  after: Pick<ParsedSummary, Lists>,
): void {
  const keys = newKeys(itemsOf(sectionsOf(before ?? {})), itemsOf(after))
  if (keys.size > 0) actionsReworded.emit(id, keys)
}

function itemsOf({ actionItems, waitingOn, followUps }: Pick<ParsedSummary, Lists>): string[] {
  return [...actionItems, ...waitingOn, ...followUps].map((item) => stripAnchors(item).trim())
}

type Lists = 'actionItems' | 'waitingOn' | 'followUps'

/** For each old item that is gone, its key and that of the new item that is most like it. */
function newKeys(before: string[], after: string[]): Map<string, string> {
  const keys = new Map<string, string>()
  const added = new Set(after.filter((item) => !before.includes(item)))
  for (const item of before.filter((old) => !after.includes(old))) {
    const isSame = isSameMatterAs(item)
    const words = new Set(terms(item))
    const likeness = (other: string) => likenessOf(words, new Set(terms(other)))
    const [next] = [...added].filter(isSame).sort((one, other) => likeness(other) - likeness(one))
    if (!next) continue
    added.delete(next)
    keys.set(itemKey(item), itemKey(next))
  }
  return keys
}
