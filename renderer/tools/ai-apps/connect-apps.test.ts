/*
 * Tests the store of AI applications against a fake core whose answers each test sets by channel.
 * The first test covers the order of the list and a failed reload, the second the notes and the
 * lock against a double change.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { WiredApp } from '../../../src/shared/contract/agents.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

/**
 * The id is the name in lower case, so the note of 'One' is found under `one`.
 */
const app = (name: string, state: Partial<WiredApp> = {}): WiredApp => ({
  id: name.toLowerCase(),
  name,
  description: '',
  download: '',
  installed: true,
  connected: false,
  recommended: false,
  stale: false,
  disconnected: false,
  mayConnectUnasked: true,
  ...state,
})

let core: ReturnType<typeof installFakeCore>
let apps: typeof import('./connect-apps.ts')

// The store lives in its module, so only a fresh import gives each test an empty one.
beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({})
  apps = await import('./connect-apps.ts')
})

test('lists the recommended application first, then the connected and the installed ones', async () => {
  core.answers['agents:list'] = () => [
    app('Absent', { installed: false }),
    app('Installed'),
    app('Connected', { connected: true }),
    app('Best', { installed: false, recommended: true }),
  ]
  await apps.loadApps()
  const names = () => apps.useApps.getState().apps?.map(({ name }) => name)
  // The ranks are 2 for Best (0 + 2), 4 for Connected, 5 for Installed and 6 for Absent.
  expect(names()).toEqual(['Best', 'Connected', 'Installed', 'Absent'])
  // A failure to load the list again keeps what is shown.
  delete core.answers['agents:list']
  await apps.loadApps()
  expect([names()?.length, apps.useApps.getState().hasFailed]).toEqual([4, true])
})

test('shows what came of a change, and changes an application only once at a time', async () => {
  const [one, two] = [app('One'), app('Two')]
  core.answers['agents:list'] = () => [one, two]
  core.answers['agents:connect'] = (name) =>
    name === 'One' ? { ok: true, hint: 'Restart it.' } : { ok: false, error: 'Its settings are broken.' }
  // `one` is passed twice on purpose: the first call marks it as busy before it waits, so the
  // second returns without asking the core.
  await Promise.all([one, one, two].map((each) => apps.changeApp(each, 'connect')))
  expect(core.asked.filter((channel) => channel === 'agents:connect')).toHaveLength(2)
  expect(apps.useApps.getState()).toMatchObject({
    busy: { one: undefined, two: undefined },
    notes: {
      one: { isError: false, text: 'Restart it.' },
      two: { isError: true, text: 'Its settings are broken.' },
    },
  })
  await apps.changeApp(one, 'disconnect')
  expect(apps.useApps.getState().notes.one).toMatchObject({
    isError: true,
    text: expect.stringContaining('Try again'),
  })
})
