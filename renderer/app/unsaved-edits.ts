// Remembers what was typed into the editors of a page until the core has stored it. When the user comes back to the page, even
// after a reload or a crash, the editors open with that text.

import { recall, remember } from './remembered.ts'

/** A text in its editor, and how it stood when the editor opened. */
export interface Edit {
  original: string
  text: string
}

/** Writing all edits takes long when they hold pictures. Then they are written less often, so that typing stays fluent. */
const QUICK_MS = 4
const WAIT_FACTOR = 20

/** Keeps edits by the id of their page. `key` is their name in the browser's storage. */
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

  // Without edits that wait, nothing is written: another window may have stored newer ones since.
  window.addEventListener('pagehide', () => waiting && write())

  function store(): void {
    if (tookMs < QUICK_MS) {
      write()
      return
    }
    waiting ??= setTimeout(write, tookMs * WAIT_FACTOR)
  }

  return {
    keepEdits(id: string, edits: Partial<Edits>): void {
      unsaved.set(id, { ...unsaved.get(id), ...edits })
      store()
    },

    /** Forgets the edits with these names, or without names all edits of the page. */
    forgetEdits(id: string, names?: (keyof Edits)[]): void {
      const edits = unsaved.get(id)
      // This is called for most typed letters, and usually has nothing to forget, so it must not write everything again.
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
