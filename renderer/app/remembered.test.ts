import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const PAGE = { wiki: 'default', relPath: 'wiki/offer.md' }
const EDIT = { original: 'Flat fee', text: 'Flat fee of 4,000' }

let stored: Map<string, string>
beforeEach(() => {
  stored = installFakeStorage()
  installFakeCore({})
})

/** Loads the page's modules anew, as a window does that opens for this account. */
function openFor(account: string): void {
  vi.resetModules()
  vi.stubGlobal('location', { search: account && `?account=${account}` })
}

test.each<[string, () => Promise<unknown>, () => Promise<unknown>]>([
  [
    'text on a knowledge page',
    async () => (await import('../knowledge/page/drafts.ts')).keepDraft(PAGE, EDIT),
    async () => (await import('../knowledge/page/drafts.ts')).draftOf(PAGE),
  ],
  [
    'notes of a meeting that starts',
    async () => (await import('../live/unsaved-notes.ts')).keepNotes(null, 'Ask for the fee'),
    async () => (await import('../live/unsaved-notes.ts')).earlyNotes(),
  ],
  [
    'a half-written form',
    async () => (await import('../chat/memory/remember.ts')).useSentence.setState({ text: 'I like tea' }),
    async () => (await import('../chat/memory/remember.ts')).useSentence.getState().text,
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
])('two accounts each find their own: %s', async (_, keep, find) => {
  openFor('')
  const nothing = await find()
  await keep()
  const kept = await find()
  expect(kept).not.toEqual(nothing)
  openFor('lee')
  expect(await find()).toEqual(nothing)
  await keep()
  openFor('')
  expect(await find()).toEqual(kept)
})

test('what is true for the machine holds for every account', async () => {
  openFor('')
  ;(await import('./store.ts')).useApp.getState().completeOnboarding()
  openFor('lee')
  expect((await import('./store.ts')).useApp.getState().onboarded).toBe(true)
})

test('a form that an earlier version left under the id of its account is still there, once', async () => {
  const earlier = { 'ombrel.identity': { userId: 'kim' }, forms: [['kim', { text: 'Water the plants' }]] }
  for (const [key, value] of Object.entries(earlier)) stored.set(key, JSON.stringify(value))
  openFor('')
  const { forget, unsaved } = (await import('./account-drafts.ts')).rememberDrafts<{ text: string }>('forms')
  expect(unsaved()).toEqual({ text: 'Water the plants' })
  forget(['text'])
  expect(unsaved()).toEqual({})
})
