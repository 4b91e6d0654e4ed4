// A list of the core's that a page shows. It outlives the screens, so that a return to one paints at once. A change
// shows before the core has answered; when the core refuses it, all is as it was, and a sentence says so.

import { create } from 'zustand'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { newestOnly } from './late-answers.ts'
import { showFailure, showUndoToast } from './toast.tsx'

interface Known<Item> {
  /** null until the list first came. */
  items: Item[] | null
  /** The core could not tell the list when it was last asked. */
  hasFailed: boolean
}

interface Source<Item, Removed> {
  list: () => Promise<Item[]>
  onChanged: (listener: () => void) => () => void
  /** Puts a removed item back as it was. */
  restore: (removed: Removed) => Promise<unknown>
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

  /** Keeps the list up to date; answers the function that ends it. */
  function follow(): () => void {
    void load()
    return onChanged(load)
  }

  /** Whether the core took the change; `changed` is null for an item that goes. */
  async function change(
    item: Item,
    changed: Item | null,
    request: Promise<unknown>,
    refused: string,
  ): Promise<boolean> {
    // A list that was asked for before would show the item as it was.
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

  /** In its place, or at the end when it was taken out: the core's next list brings the order back. */
  function putBack(item: Item) {
    const items = use.getState().items ?? []
    const isThere = items.some(({ id }) => id === item.id)
    use.setState({
      items: isThere ? items.map((other) => (other.id === item.id ? item : other)) : [...items, item],
    })
  }

  /** `removal` answers what was removed, which can then be brought back. */
  async function remove(
    item: Item,
    removal: Promise<Removed | null>,
    { done, refused, notRestored }: RemovalTexts,
    language?: InterfaceLanguage,
  ): Promise<void> {
    void change(item, null, removal, refused)
    const removed = await removal.catch(() => null)
    if (removed) showUndoToast(done, { undo: () => restore(removed), refused: notRestored, language })
  }

  return { use, load, follow, change, remove }
}
