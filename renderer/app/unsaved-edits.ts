// What was typed on a page and is not stored yet. The editors open with it when the user comes back to the page, in this
// window or, after a reload or a crash, in the next one.

import { recall, remember } from './remembered.ts'

/** A text in its editor, and how it stood when the editor opened. */
export interface Edit {
  original: string
  text: string
}

const QUICK_MS = 4
const WAIT_FACTOR = 20

/** `key` names what is remembered on this machine: the edits by the ids of their pages. */
export function rememberEdits<Edits extends object>(key: string) {
  const unsaved = new Map(recall<[id: string, Partial<Edits>][]>(key))

  let tookMs = 0
  let waiting: ReturnType<typeof setTimeout> | null = null

  function write(): void {
    if (waiting) clearTimeout(waiting)
    waiting = null
    const start = performance.now()
    remember(key, unsaved.size > 0 ? [...unsaved] : null)
    tookMs = performance.now() - start
  }

  // Only what waits: a tab that is closed long after another one took over would bring old texts back.
  window.addEventListener('pagehide', () => waiting && write())

  function store(): void {
    if (tookMs < QUICK_MS) {
      write()
      return
    }
    // A megabyte is not written at each letter, or one could not type any more.
    waiting ??= setTimeout(write, tookMs * WAIT_FACTOR)
  }

  return {
    keepEdits(id: string, edits: Partial<Edits>): void {
      unsaved.set(id, { ...unsaved.get(id), ...edits })
      store()
    },

    /** Without names, all that was typed on the page. */
    forgetEdits(id: string, names?: (keyof Edits)[]): void {
      const edits = unsaved.get(id)
      // Most letters forget nothing, and a megabyte may be kept beside them.
      if (!edits || names?.every((name) => !(name in edits))) return
      for (const name of names ?? []) delete edits[name]
      if (!names || Object.keys(edits).length === 0) unsaved.delete(id)
      store()
    },

    unsavedEdits(id: string): Partial<Edits> {
      return unsaved.get(id) ?? {}
    },

    editedIds: (): string[] => [...unsaved.keys()],
  }
}
