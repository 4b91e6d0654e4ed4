/*
 * Tests how sharing and the list of pages affect each other, against a fake core whose answers
 * each test can replace. Deleting, copying and fetching run through the real modules, and the
 * tests check the calls that reach the core and the state left in the stores.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ShareRecord } from '../../src/shared/contract/share.ts'
import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const PLAN: WikiPageMeta = { wiki: 'work', section: 'wiki', relPath: 'wiki/plan.md', title: 'Plan', mtime: 1 }
const OTHER: WikiPageMeta = { ...PLAN, relPath: 'wiki/other.md', title: 'Other' }
const THEIRS: WikiPageMeta = { ...PLAN, wiki: 'shared', relPath: 'offer.md', title: 'Offer' }

/**
 * Fills in only the fields needed here; the cast hides that the others are absent.
 */
const shared = (...recipients: string[]) => ({ id: 's1', recipients }) as ShareRecord

let core: ReturnType<typeof installFakeCore>
let known: typeof import('./known-pages.ts')

beforeEach(async () => {
  // Modules keep state, such as the time of the last pull. They are therefore loaded afresh for
  // each test and imported dynamically, so that `known` and the imports inside a test share one
  // instance.
  vi.resetModules()
  core = installFakeCore({
    'share:goneWith': ({ target }) =>
      target.kind === 'page' && target.relPath === PLAN.relPath ? [shared('bo@x.example')] : [],
    'wiki:list': () => [PLAN, OTHER, THEIRS],
    'wiki:wikis': () => ['shared', 'work'],
    'wiki:getCaptureWiki': () => 'work',
  })
  known = await import('./known-pages.ts')
})

test('ends the share of a page that is deleted, unless the user lets others keep it', async () => {
  const { lookUpShares, useStopSharing } = await import('../sharing/stop-sharing.ts')
  const { deletePage } = await import('./page-actions.ts')
  const target = { kind: 'page', wiki: PLAN.wiki, relPath: PLAN.relPath } as const
  const done: string[] = []
  core.answers['wiki:delete'] = () => void done.push('deleted')
  const ask = async () => {
    lookUpShares(target)
    await vi.waitFor(() => expect(useStopSharing.getState().shares).toHaveLength(1))
  }

  // The user may confirm before the answer of `lookUpShares` has come.
  lookUpShares(target)
  // Nothing answers `share:revoke` yet, so ending the share fails.
  await deletePage(PLAN)
  // The share could not be ended. The page stays, since without it nobody could end the share any more.
  expect(done).toEqual([])
  core.answers['share:revoke'] = ({ id }) => void done.push(`ended ${id}`)
  // This page has no shares, so its deletion adds only "deleted", without an "ended" before it.
  await deletePage(OTHER)
  await deletePage(PLAN)
  // Waits until the share is known, so that the choice to keep it is made about an actual share.
  await ask()
  useStopSharing.setState({ isWanted: false })
  await deletePage(PLAN)
  // The second and third entries show the required order: the share ends before its page is
  // deleted.
  expect(done).toEqual(['deleted', 'ended s1', 'deleted', 'deleted'])
})

test('copies a page that somebody shares into a wiki of the user, and opens the copy', async () => {
  const { copyPage } = await import('./page-actions.ts')
  const copy = { ...PLAN, relPath: 'raw/doc/offer.md', section: 'raw/doc', via: 'shared' as const }
  // The list changes together with the copy. The title returned here differs from the one in the
  // list, so the check below shows that the selected page is the one from the list.
  core.answers['share:copy'] = ({ relPath, toWiki }) => {
    core.answers['wiki:list'] = () => [PLAN, THEIRS, copy]
    return { ...copy, title: `${relPath} in ${toWiki}` }
  }
  await copyPage(THEIRS, 'work')
  expect(known.useKnowledge.getState()).toMatchObject({ selected: copy, space: 'work' })
  expect(core.said).toEqual(['Copied to work'])
})

test('fetches shared pages when the screen opens, at most once a minute, and again after a failure', async () => {
  vi.useFakeTimers({ now: Date.now() })
  const { followSharedPages } = await import('./shared-pages.ts')
  const visit = async () => {
    // Each visit looks only at its own calls.
    core.asked.length = 0
    followSharedPages()()
    // Lets the answer of the pull arrive, since only a success records the time that the next
    // visit compares with.
    await vi.advanceTimersByTimeAsync(0)
    return core.asked.includes('share:pull')
  }
  expect(await visit()).toBe(true)
  // The first pull failed for want of an answer, so the second visit asks again at once; its
  // success then blocks the third.
  core.answers['share:pull'] = () => ({ added: 0, updated: 0, removed: 0, offline: false })
  expect(await visit()).toBe(true)
  expect(await visit()).toBe(false)
  // Exactly 60 seconds is already enough for a new pull.
  vi.setSystemTime(Date.now() + 60_000)
  expect(await visit()).toBe(true)

  // Unlike in `visit`, this subscription stays, so the pushed change reloads the list.
  followSharedPages()
  core.push('share:changed')
  await vi.waitFor(() => expect(known.useKnowledge.getState().pages).toHaveLength(3))
  // A page closes when its owner stops sharing it.
  known.useKnowledge.setState({ selected: THEIRS })
  core.answers['wiki:list'] = () => [PLAN, OTHER]
  core.push('share:changed')
  await vi.waitFor(() => expect(known.useKnowledge.getState().selected).toBeNull())
  vi.useRealTimers()
})
