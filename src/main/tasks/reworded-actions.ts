// An item's key is made of its words. When only a name changes in them, what the user did with the item goes along.

import { itemKey } from '../../shared/action-key.ts'
import { type StoredMinutes, sectionsOf } from '../meetings/minutes-file.ts'
import { moveTicks } from './action-ticks.ts'
import { relinkTodos } from './todos.ts'

/** Both hold the same items in the same order. */
export function followActions(id: string, before: StoredMinutes, after: StoredMinutes): void {
  const reworded = itemsOf(after)
  const keys = new Map(itemsOf(before).map((item, position) => [itemKey(item), itemKey(reworded[position]!)]))
  moveTicks(id, keys)
  relinkTodos(id, keys)
}

function itemsOf(minutes: StoredMinutes): string[] {
  const { actionItems, waitingOn, followUps } = sectionsOf(minutes)
  return [...actionItems, ...waitingOn, ...followUps]
}
