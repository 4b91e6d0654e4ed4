/*
 * Runs the store of the open memory against a fake core and fake storage, following corrections
 * through saving, merging, failure, discarding and restart. `stored` plays the memory on the
 * core's side, and tests change it directly to imitate edits or a deletion elsewhere. `load`
 * imports the module afresh, while the storage is replaced only before each test, so a second
 * `load` within a test acts as a restart. Saving goes on after `leaveMemory` has returned, which
 * is why results are awaited with `vi.waitFor`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MemoryEntry } from '../../../src/shared/contract/bot-memory.ts'
import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

const tea: MemoryEntry = {
  name: 'tea',
  description: 'Tea',
  type: 'preference',
  updatedAt: 1,
  body: 'Oolong\nNo sugar',
}

/**
 * Assigned anew by each `load`, so tests have to read them through these variables and not keep
 * old references.
 */
let core: ReturnType<typeof installFakeCore>
let stored: MemoryEntry | null
let open: typeof import('./open-memory.ts')

const shown = () => open.useOpenMemory.getState()

async function load() {
  // Without this, the import below would return the module already loaded, with its state from
  // before the "restart".
  vi.resetModules()
  core = installFakeCore({
    'bot:memoryRead': () => stored,
    'bot:memoryUpdateBody': (name, body, corrected) => {
      // Null tells the store that the memory is gone, which makes it remember the text as a new
      // one.
      if (!stored) return null
      // Taken before the merge, so undoing returns to the text just before saving, including
      // changes made elsewhere.
      const before = { name, page: stored.body, updatedAt: 1 }
      // The text from which the user started is the common base of both changes.
      stored = { ...stored, body: mergeTexts(corrected, body, stored.body) }
      return { ...stored, before }
    },
    'bot:memoryRestore': ({ page }) => {
      stored = { ...tea, body: page }
    },
  })
  open = await import('./open-memory.ts')
}

beforeEach(async () => {
  installFakeStorage()
  stored = tea
  await load()
})

/**
 * Leaves the editor open with unsaved text; each test decides how it ends.
 */
async function correct(text: string) {
  await open.openMemory('tea')
  open.correctMemory()
  open.typeCorrection(text)
}

test('a correction is stored when the user leaves the memory, and merged with changes that were made elsewhere', async () => {
  await correct('Green tea\nNo sugar')
  // Another change arrives after the editor has opened. The user replaced the first line and this
  // adds a third, so the merge has both and differs from the typed text, which selects the "both
  // changes" toast.
  stored = { ...tea, body: 'Oolong\nNo sugar\nNot after five' }
  open.leaveMemory()
  expect(shown().memory).toBeNull()
  await vi.waitFor(() => expect(core.said[0]).toContain('both changes'))
  expect(stored.body).toBe('Green tea\nNo sugar\nNot after five')
  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(stored?.body).toBe('Oolong\nNo sugar\nNot after five'))

  await open.openMemory('tea')
  open.correctMemory()
  // Drops the calls so far, so that the check below sees only what leaving an unchanged editor
  // asks of the core: nothing.
  core.asked.length = 0
  open.leaveMemory()
  expect(core.asked).toEqual([])
})

test('of two memories that load at the same time the last chosen one opens, and none if the user has gone back', async () => {
  // Holds back the answer for tea until coffee has opened.
  const late = Promise.withResolvers<MemoryEntry>()
  core.answers['bot:memoryRead'] = (name) => (name === 'tea' ? late.promise : { ...tea, name })
  const first = open.openMemory('tea')
  await open.openMemory('coffee')
  late.resolve(tea)
  await first
  expect(shown().memory?.name).toBe('coffee')

  // The answer is ready by now, but `openMemory` continues only after an await, so `leaveMemory`
  // still comes first and makes it outdated.
  const second = open.openMemory('tea')
  open.leaveMemory()
  await second
  expect(shown().memory).toBeNull()
})

test('a correction that could not be stored comes back in the editor, also after a restart', async () => {
  await correct('Green tea')
  core.answers['bot:memoryUpdateBody'] = () => Promise.reject(new Error('The disk is full.'))
  open.leaveMemory()
  await vi.waitFor(() => expect(core.said).toEqual(['The disk is full.']))
  expect(shown()).toMatchObject({ memory: tea, edit: { text: 'Green tea' } })

  // Also brings a new fake core, whose update works again.
  await load()
  await open.openUnsaved()
  expect(shown().edit?.text).toBe('Green tea')
  await open.storeCorrection()
  expect(stored?.body).toBe('Green tea')
  open.leaveMemory()
  // Nothing opens, because successful storing has removed the kept correction.
  await open.openUnsaved()
  expect(shown().memory).toBeNull()
})

test('a discarded correction can be restored, and one of a deleted memory becomes a new memory', async () => {
  await correct('Green tea')
  open.discardCorrection()
  expect(shown()).toEqual({ memory: tea, edit: null })
  // Undoing must also keep the text in storage again, or the restart below would find nothing.
  core.toasts[0]!.action!.run()
  expect(shown().edit?.text).toBe('Green tea')

  // Ombrel has quit while the user was typing, and the memory was deleted before the next start.
  stored = null
  // Reading now gives null, so the copy of the memory kept with the correction is shown instead.
  await load()
  await open.openUnsaved()
  expect(shown()).toMatchObject({ memory: tea, edit: { text: 'Green tea' } })
  const remembered: string[] = []
  core.answers['bot:memoryRemember'] = (text) => {
    remembered.push(text)
    return { ...tea, action: 'add' }
  }
  await open.storeCorrection()
  expect(remembered).toEqual(['Green tea'])
})
