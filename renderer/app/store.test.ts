import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const ada = { signedIn: true, userId: 'u1', email: 'ada@example.com' }
const up = { reachable: true, baseUrl: 'http://127.0.0.1:4100', pid: 7 }

let core: ReturnType<typeof installFakeCore>
let stored: Map<string, string>

beforeEach(() => {
  vi.resetModules()
  stored = installFakeStorage()
  core = installFakeCore({
    'daemon:status': () => up,
    'daemon:identity': () => ada,
    'team:get': () => ({ ok: true, value: { team: { name: 'Engines' }, me: { role: 'admin' } } }),
  })
})

const loadStore = async () => (await import('./store.ts')).useApp

test('a service that is down does not make the page forget that somebody signed in', async () => {
  stored.set('ombrel.signedIn', '1')
  core.answers['daemon:status'] = () => ({ reachable: false, error: 'ECONNREFUSED' })
  const app = await loadStore()

  await app.getState().refreshConnection()

  expect(app.getState()).toMatchObject({
    daemon: { reachable: false, error: 'ECONNREFUSED' },
    identity: { signedIn: false },
    everSignedIn: true,
    authChecked: true,
  })
  expect(stored.get('ombrel.signedIn')).toBe('1')
  expect(core.asked).not.toContain('daemon:identity')
})

test('a service that says nobody is signed in does', async () => {
  stored.set('ombrel.signedIn', '1')
  core.answers['daemon:identity'] = () => ({ signedIn: false })
  const app = await loadStore()

  await app.getState().refreshConnection()

  expect(app.getState().everSignedIn).toBe(false)
  expect(stored.has('ombrel.signedIn')).toBe(false)
})

test('a failed look at the connection changes nothing', async () => {
  const app = await loadStore()
  core.answers['daemon:identity'] = () => {
    throw new Error('closed')
  }
  await expect(app.getState().refreshConnection()).rejects.toThrow('closed')
  expect(app.getState()).toMatchObject({ daemon: { reachable: false }, authChecked: false })
})

test('equal answers keep their records, so nothing redraws and the team is asked for once', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  const { daemon, identity } = app.getState()

  core.answers['daemon:status'] = () => ({ ...up })
  core.answers['daemon:identity'] = () => ({ ...ada })
  await app.getState().refreshConnection()

  expect(app.getState().daemon).toBe(daemon)
  expect(app.getState().identity).toBe(identity)
  expect(core.asked.filter((channel) => channel === 'team:get')).toHaveLength(1)
  expect(app.getState().team).toEqual({ name: 'Engines', role: 'admin' })
})

test('who may no longer administer leaves the admin view', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  await vi.waitFor(() => expect(app.getState().team?.role).toBe('admin'))

  app.getState().setView('admin')
  app.getState().setTeamFromView({ team: { name: 'Engines' }, me: { role: 'member' } })
  expect(app.getState().view).toBe('settings')

  app.getState().setTeamFromView({ team: { name: 'Engines' }, me: { role: 'admin' } })
  app.getState().setView('admin')
  app.getState().markSignedOut()
  await app.getState().refreshTeam()
  expect(app.getState()).toMatchObject({ view: 'home', team: null })
})

test('a team that cannot be asked for stays as it is', async () => {
  const app = await loadStore()
  await app.getState().refreshConnection()
  await vi.waitFor(() => expect(app.getState().team).not.toBeNull())
  core.answers['team:get'] = () => ({ ok: false, error: 'Busy' })
  await app.getState().refreshTeam()
  delete core.answers['team:get']
  await app.getState().refreshTeam()
  expect(app.getState().team?.name).toBe('Engines')
})

test('start-up leads to the connection, asked for or pushed', async () => {
  const app = await loadStore()
  core.answers['startup:status'] = () => ({ complete: false })
  const stop = app.getState().subscribeStartup()
  core.push('startup-changed', { complete: true })
  await vi.waitFor(() => expect(app.getState().authChecked).toBe(true))
  expect(app.getState().startupComplete).toBe(true)

  stop()
  core.push('startup-changed', { complete: false })
  expect(app.getState().startupComplete).toBe(true)
})

test('an answer that was on its way tells neither that Ombrel still starts nor that somebody is still signed in', async () => {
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
  const look = app.getState().refreshConnection()
  app.getState().markSignedOut()
  late.resolve({ ...ada })
  await look
  expect(app.getState()).toMatchObject({ identity: { signedIn: false }, everSignedIn: false })
  expect(stored.has('ombrel.identity')).toBe(false)
})

test('a page that was loaded in the middle of a quiet meeting shows that it runs', async () => {
  const session = { id: 'a', title: 'Harborline pilot' }
  core.answers['recording:active'] = () => session
  const app = await loadStore()
  app.getState().subscribeLive()
  await vi.waitFor(() => expect(app.getState().live?.state).toEqual({ recording: true, session }))
})

test('the onboarding is remembered even where storage refuses and the core does not answer', async () => {
  const app = await loadStore()
  app.getState().completeOnboarding()
  expect([stored.get('ombrel.onboarded'), core.asked]).toEqual(['1', ['onboarding:complete']])

  vi.stubGlobal('localStorage', undefined)
  app.getState().regateOnboarding()
  expect(app.getState()).toMatchObject({ onboarded: false, regate: true })
})

test('what one screen leaves for the next', async () => {
  const app = await loadStore()
  const { openMeeting, sendToChat, setToolsOpen } = app.getState()

  openMeeting('m1', 'budget')
  openMeeting('m2')
  expect(app.getState()).toMatchObject({
    view: 'meetings',
    selectedMeetingId: 'm2',
    meetingSearchHint: null,
  })

  sendToChat('Hello', [])
  sendToChat('And this?', ['data:'])
  expect(app.getState().messagesForChat).toStrictEqual([
    { text: 'Hello' },
    { text: 'And this?', images: ['data:'] },
  ])
  expect(app.getState().selectedMeetingId).toBeNull()

  setToolsOpen(true, { tab: 'agents', connect: 'notion' })
  expect(app.getState()).toMatchObject({ toolsOpen: true, toolsTab: 'agents', toolsConnect: 'notion' })
  setToolsOpen(false, { tab: 'agents', connect: 'notion' })
  expect(app.getState()).toMatchObject({ toolsOpen: false, toolsTab: 'tools', toolsConnect: null })
})
