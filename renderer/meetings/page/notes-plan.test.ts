/*
 * Checks against a fake core that the offer lasts until it is dismissed, and that following
 * another meeting clears the plan at once.
 */
import { expect, test, vi } from 'vitest'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

const plan = (offer: boolean) => ({ offer }) as NotesPlan

/**
 * Read by one handler and changed by the other, so the plan loaded after a dismissal differs.
 */
let isOffered = true
installFakeCore({
  'notes:plan': () => plan(isOffered),
  'notes:dismiss': () => {
    isOffered = false
  },
})
/**
 * Imported here because a static import would be hoisted and load the module before the fake core
 * is installed.
 */
const { dismissOffer, followPlan, useNotesPlan } = await import('./notes-plan.ts')

test('offers to send the notes until the user dismisses that, and shows nothing of another meeting', async () => {
  const leave = followPlan('a')
  await vi.waitFor(() => expect(useNotesPlan.getState().plan).toEqual(plan(true)))
  await dismissOffer('a')
  expect(useNotesPlan.getState().plan).toEqual(plan(false))
  leave()
  followPlan('b')
  expect(useNotesPlan.getState().plan).toBeNull()
})
