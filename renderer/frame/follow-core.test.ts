/*
 * Runs followCore against a fake core and a real store, with fake timers and fake storage. The
 * tests push the events that the core would send, and then look at the state of the store, the
 * toasts and the channels that were asked. Since the modules are reset before each test, the store
 * and followCore are imported dynamically, so that both work with the same copy of the store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

let core: ReturnType<typeof installFakeCore>
let app: typeof import('../app/store.ts').useApp

// The storage and the fake core are in place before the store is imported, so the store finds a
// user who has done the onboarding.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  installFakeStorage().set('ombrel.onboarded', '1')
  core = installFakeCore({
    'startup:status': () => ({ complete: false }),
    'daemon:status': () => ({ reachable: false }),
    'onboarding:complete': () => {},
    'onboarding:isNeededAgain': () => true,
  })
  app = (await import('../app/store.ts')).useApp
})

/**
 * Imported only when called: a static import would keep the store from before the reset, and `app`
 * would see none of the changes.
 */
const follow = async () => (await import('./follow-core.ts')).followCore()

test('tells the core that the onboarding was done, and at the very end that the page is ready', async () => {
  const stop = await follow()
  expect(core.asked.at(-1)).toBe('renderer-ready')
  expect(core.asked).toContain('onboarding:complete')
  // Advancing by 0 ms lets the pending promises settle, here the answer that the onboarding is
  // needed again.
  await vi.advanceTimersByTimeAsync(0)
  expect(app.getState()).toMatchObject({ onboarded: false, isOnboardingAgain: true })

  // The first refresh comes after 15 seconds and not at the start, so there is exactly one
  // question by now. The 60 seconds after `stop` would bring four more if the interval were still
  // running.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(core.asked.filter((channel) => channel === 'daemon:status')).toHaveLength(1)
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.asked.filter((channel) => channel === 'daemon:status')).toHaveLength(1)
})

test('before the onboarding, the core is not told that it was done', async () => {
  app.setState({ onboarded: false })
  await follow()
  expect(core.asked).not.toContain('onboarding:complete')
})

// A question from a snap may be a plain string or an object with images. Both end up as objects in
// the same queue, in the order in which they came.
test('opens what the core asks for', async () => {
  await follow()
  core.push('open-meeting-share', 'm1')
  expect(app.getState()).toMatchObject({ view: 'meetings', selectedMeetingId: 'm1', shareMeetingSeed: 'm1' })
  core.push('open-shared')
  expect(app.getState()).toMatchObject({ view: 'wiki', wikiScopeSeed: 'shared', selectedMeetingId: null })
  core.push('snap:ask', 'What is this?')
  core.push('snap:ask', { text: 'And this?', images: ['data:'] })
  const messages = [{ text: 'What is this?' }, { text: 'And this?', images: ['data:'] }]
  expect(app.getState().messagesForChat).toEqual(messages)
  core.push('open-handoff', { meetingId: 'm1', meetingTitle: 'Plan', prompt: 'Load it' })
  expect(app.getState()).toMatchObject({ toolsOpen: true, toolsTab: 'agents', handoff: { meetingId: 'm1' } })
})

test('an invite link to a team opens the settings, where the user confirms it, also after a restart', async () => {
  await follow()
  core.push('team:join-link', 'token')
  expect(app.getState()).toMatchObject({ view: 'settings', pendingJoinToken: 'token' })

  // Ombrel may restart when the user signs in.
  vi.resetModules()
  // A fresh store stands for the restarted window. It starts on Home, but the token has outlived
  // the reset, so followCore goes to the settings without a second push.
  app = (await import('../app/store.ts')).useApp
  expect(app.getState().view).toBe('home')
  await follow()
  expect(app.getState()).toMatchObject({ view: 'settings', pendingJoinToken: 'token' })
})

// The first row also has a meeting, which shows that the action takes precedence over it.
test.each([
  [{ action: 'settings' as const, meetingId: 'm1' }, 'Open Settings', { view: 'settings' }],
  [{ action: 'knowledge' as const }, 'Open Knowledge', { view: 'wiki' }],
  [{ meetingId: 'm1' }, 'Open meeting', { view: 'meetings', selectedMeetingId: 'm1' }],
])('a notice with %o offers "%s"', async (notice, label, place) => {
  await follow()
  core.push('recording:notice', { text: 'Something happened.', ...notice })
  expect(core.toasts).toMatchObject([{ text: 'Something happened.', tone: 'warning', action: { label } }])
  core.toasts[0]!.action!.run()
  expect(app.getState()).toMatchObject(place)
})

test('a notice without an action or a meeting offers the live window', async () => {
  core.answers['live:open'] = () => {}
  await follow()
  core.push('recording:notice', { text: 'The microphone is silent.' })
  expect(core.toasts[0]?.action?.label).toBe('Live window')
  core.toasts[0]!.action!.run()
  expect(core.asked.at(-1)).toBe('live:open')
})
