/*
 * Checks the state behind the wrap-up view against a fake core and a fake clock. Each test gets a
 * newly loaded module, lets the first load finish through `wrapUp`, and then changes the core's
 * answers or pushes events. As the clock stands still by itself, tests advance it even by 0 ms to
 * let pending promises settle.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { FinalizeResult, MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { meetingRecord } from '../../testing/meeting-record.ts'

const ID = '2026-10-05/09-00-00_sync'
const written: FinalizeResult = { source: 'deepseek', generated: true }
const draft = { title: 'Sync', summary: 'Draft', summaryDraft: true } as MeetingRecord

let core: ReturnType<typeof installFakeCore>
let module: typeof import('./wrap-up-state.ts')

// The order matters: the registry is emptied and the fake core installed before the import, so the
// module is evaluated anew with this test's core in place.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  core = installFakeCore({ 'meetings:ensureFinalize': () => written, 'meetings:get': () => draft })
  module = await import('./wrap-up-state.ts')
})

/**
 * Starts a wrap-up and returns once its first load is done. `state` is a function, so a test reads
 * the present state with each call.
 */
async function wrapUp() {
  const { store, start, ...actions } = module.createWrapUp(ID)
  const stop = start()
  // Covers the wait before the first load; the async form also lets the promises of that load
  // settle.
  await vi.advanceTimersByTimeAsync(1500)
  return { state: store.getState, stop, ...actions }
}

test('the draft of the summary is shown until the final one is written', async () => {
  const { state, stop } = await wrapUp()
  expect(state()).toMatchObject({ loading: false, meeting: draft })

  const polished = { ...draft, summary: 'Polished', summaryDraft: false }
  core.answers['meetings:get'] = () => polished
  // The core would already answer with the polished text, so a reload for the wrong meeting would
  // show up in the next check.
  core.push('meetings:summaryUpdated', { id: 'another' })
  await vi.advanceTimersByTimeAsync(0)
  expect(state().meeting).toBe(draft)
  core.push('meetings:summaryUpdated', { id: ID })
  await vi.advanceTimersByTimeAsync(0)
  expect(state().meeting).toBe(polished)

  // After the end, an event for the right meeting must not bring the draft back.
  stop()
  core.answers['meetings:get'] = () => draft
  core.push('meetings:summaryUpdated', { id: ID })
  await vi.advanceTimersByTimeAsync(0)
  expect(state().meeting).toBe(polished)
})

// Each row has the core's answer, the stored meeting and the failure to expect. In the third row
// the reason is 'error', yet the summary that is there turns the failure into null.
test.each<[string, () => FinalizeResult, Partial<MeetingRecord> | null, string | null]>([
  ['nobody is signed in', () => ({ source: 'none', generated: false, reason: 'auth' }), {}, 'auth'],
  ['the meeting can’t be read', () => ({ source: 'none', generated: false, reason: 'error' }), null, 'error'],
  ['an older summary is there', () => ({ source: 'none', generated: false, reason: 'error' }), draft, null],
  ['too little was said', () => ({ source: 'none', generated: false }), { summaryTooShort: true }, null],
])('whether a failure is shown when %s', async (_, finalize, meeting, failure) => {
  core.answers['meetings:ensureFinalize'] = finalize
  core.answers['meetings:get'] = () => meeting as MeetingRecord
  const { state } = await wrapUp()
  expect(state()).toMatchObject({ loading: false, failure, discarded: false })
})

test('a failed summary can be tried again, and then starts without a wait', async () => {
  // With no answer for this call and no meeting to read, the state has to end up with 'error'.
  delete core.answers['meetings:ensureFinalize']
  core.answers['meetings:get'] = () => null
  const { state, retry } = await wrapUp()
  expect(state().failure).toBe('error')

  core.answers['meetings:ensureFinalize'] = () => written
  core.answers['meetings:get'] = () => draft
  // Not awaited yet, so that the loading state can be seen before the answer arrives.
  const retrying = retry()
  expect(state()).toMatchObject({ loading: true, failure: null })
  // The clock isn't advanced here, so a retry that waited for a timer would never finish.
  await retrying
  expect(state()).toMatchObject({ loading: false, meeting: draft })
})

test('the user is told when a recording was deleted because nobody spoke', async () => {
  // The core could still return the draft, but a discarded recording must leave `meeting` null.
  core.answers['meetings:ensureFinalize'] = () => ({ source: 'none', generated: false, discarded: true })
  const { state } = await wrapUp()
  expect(state()).toMatchObject({ loading: false, discarded: true, meeting: null })
})

test.each([
  [
    'Agreed.\n',
    ['Call Mia', 'Pay'],
    '## Summary\n\nAgreed.\n\n## Action items\n\n- [ ] Call Mia\n- [ ] Pay\n',
  ],
  ['', ['Pay [@notes]'], '## Action items\n\n- [ ] Pay\n'],
  ['Agreed.', [], '## Summary\n\nAgreed.\n'],
])('the copied text has the summary %j and the action items %j, if there are any', (summary, actions, text) =>
  expect(module.wrapUpMarkdown(meetingRecord({ summary, actionItems: actions }))).toBe(text),
)

test('closing the summary opens the chat with it, unless the user has opened the page of the meeting', async () => {
  const posted: unknown[] = []
  // `void` drops the number that `push` returns, so the fake call answers nothing.
  core.answers['recording:wrapUpToChat'] = (...sent) => void posted.push(sent)
  core.answers['win:openMeeting'] = () => {}
  const { toChat, openPage } = await wrapUp()
  toChat()
  openPage()
  toChat()
  // The same wrap-up is sent twice, and only the call after `openPage` may carry `staysHere:
  // true`.
  expect(posted).toEqual([false, true].map((staysHere) => [ID, { staysHere }]))
})
