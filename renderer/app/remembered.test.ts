/*
 * Checks that what a user writes in one window is found again by a later window of the same
 * account, and not by a window of another account. The fake storage lasts for a whole test while
 * the modules are loaded anew, so whatever a new window finds has passed through storage and not
 * through module state. A table of keep and find pairs runs through one shared scenario; the tests
 * after it cover a flag that accounts share and drafts stored in an older form.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatRow } from '../chat/messages.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const PAGE = { wiki: 'default', relPath: 'wiki/offer.md' }
const EDIT = { original: 'Flat fee', text: 'Flat fee of 4,000' }

/**
 * Rows are compared by these three fields, so a difference in another field of a row doesn't fail
 * the test.
 */
const mainParts = ({ content, images, problem }: ChatRow) => ({ content, images, problem })

let stored: Map<string, string>
beforeEach(() => {
  stored = installFakeStorage()
  installFakeCore({})
})

/** Loads the page's modules anew, as a window does that opens for this account. */
function openFor(account: string): void {
  // The account is read from the address once, while `remembered.ts` loads. Without the reset, the
  // next import would return the module that still has the previous account. For 'lee' the search
  // is `?account=lee` and a key is stored as `lee/ombrel.identity`; for '' the key has no prefix.
  vi.resetModules()
  vi.stubGlobal('location', { search: account && `?account=${account}` })
}

// The imports stand inside the functions because they must run after `openFor`. Until the next
// reset, `keep` and `find` get the same instance of a module.
test.each<[what: string, keep: () => Promise<unknown>, find: () => Promise<unknown>]>([
  [
    'text on a knowledge page',
    async () => (await import('../knowledge/drafts.ts')).keepDraft(PAGE, EDIT),
    async () => (await import('../knowledge/drafts.ts')).draftOf(PAGE),
  ],
  [
    'notes of a meeting that starts',
    async () => (await import('../live/notes/unsaved-notes.ts')).keepNotes(null, 'Ask for the fee'),
    async () => (await import('../live/notes/unsaved-notes.ts')).earlyNotes(),
  ],
  [
    'a half-written form',
    async () => (await import('../chat/memory/remember.ts')).useSentence.setState({ text: 'I like tea' }),
    async () => (await import('../chat/memory/remember.ts')).useSentence.getState().text,
  ],
  [
    'a message with its picture',
    async () =>
      (await import('../chat/chat-state.ts')).changeDraft({ text: 'Who is this?', images: ['data:x'] }),
    async () => (await import('../chat/chat-state.ts')).useChat.getState().draft,
  ],
  [
    'a message that could not be sent',
    async () =>
      (await import('../chat/composer/send-draft.ts')).send({ text: 'And now?', images: ['data:x'] }),
    async () => (await import('../chat/chat-state.ts')).useChat.getState().rows.map(mainParts),
  ],
  [
    'a text for Knowledge',
    async () =>
      (await import('../knowledge/add/add-form.ts')).useAddForm.setState({ mode: 'text', text: 'Fee' }),
    async () => (await import('../knowledge/add/add-form.ts')).useAddForm.getState(),
  ],
  [
    'a reminder',
    async () =>
      (await import('../todos/add-form.ts')).useAddForm.setState({ kind: 'reminder', title: 'Rent' }),
    async () => (await import('../todos/add-form.ts')).useAddForm.getState(),
  ],
  [
    'names of the pages that were read last',
    async () => (await import('../knowledge/known-pages.ts')).useKnowledge.setState({ recents: ['offer'] }),
    async () => (await import('../knowledge/known-pages.ts')).useKnowledge.getState().recents.join(),
  ],
  [
    'the name in the corner',
    async () => (await import('./remembered.ts')).remember('ombrel.identity', { email: 'kim@b.co' }),
    async () => (await import('./remembered.ts')).recall('ombrel.identity'),
  ],
])(
  'a new window of the same account still has what was written, and another account does not see it: %s',
  async (_, keep, find) => {
    openFor('')
    // The empty state is measured, as it differs between the rows: `recall` gives null, a form
    // gives its initial fields.
    const nothing = await find()
    await keep()
    const kept = await find()
    // Without this check, a `find` that returns the same value every time would pass the rest.
    expect(kept).not.toEqual(nothing)
    openFor('lee')
    expect(await find()).toEqual(nothing)
    // The second account now has an entry too, so the last check runs with both entries in
    // storage.
    await keep()
    openFor('')
    expect(await find()).toEqual(kept)
  },
)

test('the onboarding is done once for the machine, not for each account', async () => {
  openFor('')
  ;(await import('./store.ts')).useApp.getState().completeOnboarding()
  openFor('lee')
  // 'ombrel.onboarded' is one of the machine's keys, which get no account prefix, so the window
  // for 'lee' reads the same entry.
  expect((await import('./store.ts')).useApp.getState().onboarded).toBe(true)
})

test('a draft that an earlier version stored under the id of its account comes back, and can be forgotten', async () => {
  // The old form is a list of pairs, each an account id and its draft. The id 'kim' matches the
  // `userId` of the remembered identity.
  const earlier = { 'ombrel.identity': { userId: 'kim' }, forms: [['kim', { text: 'Water the plants' }]] }
  for (const [key, value] of Object.entries(earlier)) stored.set(key, JSON.stringify(value))
  openFor('')
  const { forget, unsaved } = (await import('./account-drafts.ts')).rememberDrafts<{ text: string }>('forms')
  expect(unsaved()).toEqual({ text: 'Water the plants' })
  forget(['text'])
  expect(unsaved()).toEqual({})
})
