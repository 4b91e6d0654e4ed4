/*
 * Runs the shared store against a fake core and a fake storage. Each test loads a new copy of the
 * store, replaces an answer of the core where it needs to, calls actions, and then looks at the
 * state, at the stored keys or at the channels that were asked. Answers are looked up by channel
 * name, so a replacement counts for questions that come after it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const ada = { signedIn: true, userId: 'u1', email: 'ada@example.com' }
const up = { reachable: true, baseUrl: 'http://127.0.0.1:4100', pid: 7 }

let core: ReturnType<typeof installFakeCore>
let stored: Map<string, string>

beforeEach(() => {
  // Empties the module cache, so that the import in loadStore runs the store's modules anew.
  // Otherwise the state of one test would carry over into the next.
  vi.resetModules()
  stored = installFakeStorage()
  core = installFakeCore({
    'daemon:status': () => up,
    'daemon:identity': () => ada,
    'team:get': () => ({ ok: true, value: { team: { name: 'Engines' }, me: { role: 'admin' } } }),
  })
})

/**
 * The import is dynamic because a static one would run before beforeEach has put the fakes in
 * place. Tests that prepare the storage do so before they call this.
 */
const loadStore = async () => (await import('./store.ts')).useApp

test('the page remembers that somebody is signed in while the local service is down', async () => {
  stored.set('ombrel.signedIn', '1')
  core.answers['daemon:status'] = () => ({ reachable: false, error: 'ECONNREFUSED' })
  const app = await loadStore()

  await app.getState().refreshConnection()

  expect(app.getState()).toMatchObject({
    localService: { reachable: false, error: 'ECONNREFUSED' },
    identity: { signedIn: false },
    everSignedIn: true,
    authChecked: true,
  })
  expect(stored.get('ombrel.signedIn')).toBe('1')
  // The identity isn't even asked for, so `signedIn: false` above only means that nobody could
  // tell. That is why the stored mark stays.
  expect(core.asked).not.toContain('daemon:identity')
})

test('the page forgets that somebody was signed in when the local service says that nobody is', async () => {
  stored.set('ombrel.signedIn', '1')
  core.answers['daemon:identity'] = () => ({ signedIn: false })
  const app = await loadStore()

  await app.getState().refreshConnection()

  expect(app.getState().everSignedIn).toBe(false)
  expect(stored.has('ombrel.signedIn')).toBe(false)
})

test('a failed question about the connection changes nothing', async () => {
  const app = await loadStore()
  core.answers['daemon:identity'] = () => {
    throw new Error('closed')
  }
  await expect(app.getState().refreshConnection()).rejects.toThrow('closed')
  // The status question was answered with `reachable: true`, but none of it shows: the state
  // changes only when both questions have been answered.
  expect(app.getState()).toMatchObject({ localService: { reachable: false }, authChecked: false })
})

test('an answer that says nothing new keeps the same records, and does not ask for the team again', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  const { localService, identity } = app.getState()

  // These copies have equal content but are other objects. The `toBe` checks below compare
  // references, so they pass only if the store keeps the records it had.
  core.answers['daemon:status'] = () => ({ ...up })
  core.answers['daemon:identity'] = () => ({ ...ada })
  await app.getState().refreshConnection()

  expect(app.getState().localService).toBe(localService)
  expect(app.getState().identity).toBe(identity)
  expect(core.asked.filter((channel) => channel === 'team:get')).toHaveLength(1)
  expect(app.getState().team).toEqual({ name: 'Engines', role: 'admin' })
})

test('the admin view closes when the user is no longer an admin', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  // The team may arrive after refreshConnection has resolved, hence the wait.
  await vi.waitFor(() => expect(app.getState().team?.role).toBe('admin'))

  app.getState().setView('admin')
  app.getState().setTeamFromView({ team: { name: 'Engines' }, me: { role: 'member' } })
  expect(app.getState().view).toBe('settings')

  app.getState().setTeamFromView({ team: { name: 'Engines' }, me: { role: 'admin' } })
  app.getState().setView('admin')
  app.getState().markSignedOut()
  // The fake core would still answer with an admin's team here, but after signing out the team
  // must stay null.
  await app.getState().refreshTeam()
  expect(app.getState()).toMatchObject({ view: 'home', team: null })
})

test('the known team stays when the question about it fails', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  await vi.waitFor(() => expect(app.getState().team).not.toBeNull())
  // Two kinds of failure follow: first the core refuses with `ok: false`, then the channel has no
  // answer at all.
  core.answers['team:get'] = () => ({ ok: false, error: 'Busy' })
  await app.getState().refreshTeam()
  delete core.answers['team:get']
  await app.getState().refreshTeam()
  expect(app.getState().team?.name).toBe('Engines')
})

test('the page looks at the connection when the core says that it has started', async () => {
  const app = await loadStore()
  // The question about the start is answered with false, so `startupComplete` can become true only
  // through the pushed event.
  core.answers['startup:status'] = () => ({ complete: false })
  const stop = app.getState().subscribeStartup()
  core.push('startup-changed', { complete: true })
  await vi.waitFor(() => expect(app.getState().authChecked).toBe(true))
  expect(app.getState().startupComplete).toBe(true)

  stop()
  core.push('startup-changed', { complete: false })
  expect(app.getState().startupComplete).toBe(true)
})

test('a late answer does not undo that Ombrel has started, nor that the user has signed out', async () => {
  // The test settles this promise by hand, so that the older answer, false, arrives after the
  // pushed true.
  const starting = Promise.withResolvers<{ complete: boolean }>()
  core.answers['startup:status'] = () => starting.promise
  const app = await loadStore()
  app.getState().subscribeStartup()
  core.push('startup-changed', { complete: true })
  starting.resolve({ complete: false })
  await vi.waitFor(() => expect(app.getState().identity).toEqual(ada))
  expect(app.getState().startupComplete).toBe(true)

  const late = Promise.withResolvers<typeof ada>()
  core.answers['daemon:identity'] = () => late.promise
  // Not awaited yet: the refresh can't end before `late` is resolved below, and signing out has to
  // happen in between.
  const refresh = app.getState().refreshConnection()
  app.getState().markSignedOut()
  late.resolve({ ...ada })
  await refresh
  expect(app.getState()).toMatchObject({ identity: { signedIn: false }, everSignedIn: false })
  expect(stored.has('ombrel.identity')).toBe(false)
})

test('a page that is loaded during a recording shows that it runs, even when nobody speaks', async () => {
  const session = { id: 'a', title: 'Harborline pilot' }
  // No event is pushed in this test, so the running session can only come from this question.
  core.answers['recording:active'] = () => session
  const app = await loadStore()
  app.getState().subscribeLive()
  await vi.waitFor(() => expect(app.getState().live?.state).toEqual({ recording: true, session }))
})

test('the onboarding counts as done, or to be repeated, even without storage and without an answer of the core', async () => {
  const app = await loadStore()
  app.getState().completeOnboarding()
  // The list of questions is compared as a whole, so loading the store must not have asked the
  // core anything by itself.
  expect([stored.get('ombrel.onboarded'), core.asked]).toEqual(['1', ['onboarding:complete']])

  vi.stubGlobal('localStorage', undefined)
  app.getState().repeatOnboarding()
  expect(app.getState()).toMatchObject({ onboarded: false, isOnboardingAgain: true })
})

test('a screen opens another one with a meeting, messages for the chat or a tool to connect', async () => {
  const app = await loadStore()
  const { openMeeting, sendToChat, setToolsOpen } = app.getState()

  openMeeting('m1', 'budget')
  // Opened without a search text, the second meeting must also clear the hint 'budget' that the
  // first one left.
  openMeeting('m2')
  expect(app.getState()).toMatchObject({
    view: 'meetings',
    selectedMeetingId: 'm2',
    meetingSearchHint: null,
  })

  sendToChat({ text: 'Hello' })
  sendToChat({ text: 'And this?', images: ['data:'] })
  // Messages queue up in the order they were sent. Unlike toEqual, toStrictEqual also rejects
  // `images: undefined`, so the first message must lack that key.
  expect(app.getState().messagesForChat).toStrictEqual([
    { text: 'Hello' },
    { text: 'And this?', images: ['data:'] },
  ])
  expect(app.getState().selectedMeetingId).toBeNull()

  setToolsOpen(true, { tab: 'agents', connect: 'notion' })
  expect(app.getState()).toMatchObject({ toolsOpen: true, toolsTab: 'agents', toolsConnect: 'notion' })
  // When the tools close, the given tab and tool are ignored, and both fall back to 'tools' and
  // null.
  setToolsOpen(false, { tab: 'agents', connect: 'notion' })
  expect(app.getState()).toMatchObject({ toolsOpen: false, toolsTab: 'tools', toolsConnect: null })
})
