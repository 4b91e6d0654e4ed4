// Keeps a list that the core owns, such as the to-dos. The list stays in memory when its screen closes, so the screen can be
// drawn at once the next time. A change shows before the core has answered; when the core refuses it, the item is put back and a
// toast says so.

import { create } from 'zustand'
import { newestOnly } from './late-answers.ts'
import { showFailure, showUndoToast } from './toast.tsx'

interface Known<Item> {
  /** Null until the core has answered for the first time. */
  items: Item[] | null
  /** The last request for the list failed. */
  hasFailed: boolean
}

interface Source<Item, Removed> {
  list: () => Promise<Item[]>
  onChanged: (listener: () => void) => () => void
  /** Puts a removed item back as it was. Without it, `remove` offers no undo. */
  restore?: (removed: Removed) => Promise<unknown>
}

interface RemovalTexts {
  done: string
  refused: string
  notRestored: string
}

export function createKnownList<Item extends { id: string }, Removed = Item>({
  list,
  onChanged,
  restore,
}: Source<Item, Removed>) {
  const use = create<Known<Item>>(() => ({ items: null, hasFailed: false }))

  const begin = newestOnly()
  async function load(): Promise<void> {
    const isNewest = begin()
    const items = await list().catch(() => null)
    if (isNewest()) use.setState(items ? { items, hasFailed: false } : { hasFailed: true })
  }

  /** Loads the list now and after each change. Returns a function that stops this. */
  function follow(): () => void {
    void load()
    return onChanged(load)
  }

  /** Returns whether the core accepted the change. `changed` is null when the item is removed. */
  async function change(
    item: Item,
    changed: Item | null,
    request: Promise<unknown>,
    refused: string,
  ): Promise<boolean> {
    // Drops the answer to an earlier request for the list, which may still have the old item.
    begin()
    use.setState(({ items }) => ({
      items: items?.flatMap((other) => (other.id !== item.id ? other : (changed ?? []))) ?? null,
    }))
    try {
      await request
      return true
    } catch (error) {
      putBack(item)
      showFailure(error, refused)
      return false
    } finally {
      void load()
    }
  }

  /** A removed item comes back at the end of the list, until the core's next answer has it in its place. */
  function putBack(item: Item) {
    const items = use.getState().items ?? []
    const isThere = items.some(({ id }) => id === item.id)
    use.setState({
      items: isThere ? items.map((other) => (other.id === item.id ? item : other)) : [...items, item],
    })
  }

  /** `removal` resolves to what was removed; a toast then offers to restore it, if the list can. */
  async function remove(
    item: Item,
    removal: Promise<Removed | null>,
    { done, refused, notRestored }: RemovalTexts,
  ): Promise<void> {
    void change(item, null, removal, refused)
    const removed = await removal.catch(() => null)
    if (!removed || !restore) return
    showUndoToast(done, { undo: () => restore(removed), refused: notRestored })
  }

  return { use, load, follow, change, remove }
}
