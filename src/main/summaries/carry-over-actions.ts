// Matches the action items of a new summary with those of the one before. A new summary says the same things in other
// words, and what the user has done with an old item, such as making it a to-do, is carried over to the new one. What was pinned
// during the meeting counts as an old item, too.

import { itemKey } from '../../shared/meetings/action-key.ts'
import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { likenessOf, terms } from '../../shared/words/terms.ts'
import { isSameMatterAs } from '../followups/same-matter.ts'
import { actionsReworded } from '../meetings/rename-speaker.ts'
import { type StoredSummary, sectionsOf } from '../meetings/summary/summary-file.ts'
import { listTodos } from '../tasks/todos.ts'
import type { ParsedSummary } from './model/reply.ts'

export function carryOverActions(
  id: string,
  before: StoredSummary | null,
  after: Pick<ParsedSummary, Lists>,
): void {
  const known = new Map(itemsOf(sectionsOf(before ?? {})).map((item) => [itemKey(item), item]))
  for (const { meetingId, actionKey, text } of listTodos()) {
    if (meetingId === id && actionKey && !known.has(actionKey)) known.set(actionKey, text)
  }
  const keys = newKeys(known, itemsOf(after))
  if (keys.size > 0) actionsReworded.emit(id, keys)
}

function itemsOf({ actionItems, waitingOn, followUps }: Pick<ParsedSummary, Lists>): string[] {
  return [...actionItems, ...waitingOn, ...followUps].map((item) => stripAnchors(item).trim())
}

type Lists = 'actionItems' | 'waitingOn' | 'followUps'

/** For each old item that is gone, its key and that of the new item that is most like it. */
function newKeys(before: Map<string, string>, after: string[]): Map<string, string> {
  const keys = new Map<string, string>()
  const present = new Set(after.map(itemKey))
  const added = new Set(after.filter((item) => !before.has(itemKey(item))))
  for (const [key, item] of before) {
    if (present.has(key)) continue
    const isSame = isSameMatterAs(item)
    const words = new Set(terms(item))
    const likeness = (other: string) => likenessOf(words, new Set(terms(other)))
    const [next] = [...added].filter(isSame).sort((one, other) => likeness(other) - likeness(one))
    if (!next) continue
    added.delete(next)
    keys.set(key, itemKey(next))
  }
  return keys
}
