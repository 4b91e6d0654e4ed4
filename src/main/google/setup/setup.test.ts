import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { agreeOnGooglePage, STAND_IN_RESOURCES, tellGws } from '../../../../stand-ins/testing.ts'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { isSignedIn } from '../../../shared/google-setup.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { conversation } from '../../chat/conversation.ts'
import { importClientSecret } from '../client-choice.ts'
import { gwsConfigDir } from '../google-account.ts'
import { probeService } from '../service-checks.ts'
import { cancelLogin, loginEnded, loginState } from '../sign-in.ts'
import { stopDownloadsWatch } from './downloads-watch.ts'
import { inSetup, setSetupServices, setupSnapshot } from './setup.ts'
import { resumeSetup, runAction, tellSignIn } from './setup-actions.ts'
import { runGoogleCommand } from './setup-commands.ts'

useFreshHome()
// Lets the end of a sign-in reach the chat. Without this listener, the tests that look for a
// notice about a failed sign-in would find none.
loginEnded.on(tellSignIn)

/**
 * Passed both bare and wrapped in `installed`; the tests rely on the import taking either form.
 */
const OWN = { client_id: '77-own.apps.googleusercontent.com', client_secret: 'own', project_id: 'my-project' }

beforeEach(() => {
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  // Points to a folder below the test's home, so that a gws sign-in of the developer's own isn't
  // adopted when the set-up begins.
  vi.stubEnv('GOOGLE_WORKSPACE_CLI_CONFIG_DIR_STOCK', join(homedir(), 'stock'))
  useDesktop(createDesk())
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

// A sign-in that still waits, or a watch that still runs, would otherwise reach into the next
// test.
afterEach(() => {
  cancelLogin()
  stopDownloadsWatch()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

/**
 * The newest row is last, hence `.at(-1)` in the tests.
 */
const notices = async () => (await conversation()).rows.map(({ content }) => content)
const act = (action: string, argument = '') => runAction(action, argument)

/**
 * The address of the page is there once the action has resolved, but the sign-in ends some time
 * after the user agrees, so its state has to be awaited.
 */
async function signIn() {
  await act('login')
  await agreeOnGooglePage(loginState().authUrl!, 'maya@gmail.example')
  await vi.waitFor(() => expect(loginState().state).toBe('done'))
}

test('the set-up only ends when all chosen services work with the present sign-in, or when the user leaves it', async () => {
  expect(await runGoogleCommand('set up google')).toBeNull()
  // A leading space and capital letters don't matter, whereas the same words without the slash are
  // an ordinary message.
  expect(await runGoogleCommand(' /Setup Google')).toEqual({ text: 'Set up Google Workspace', notices: [] })
  expect(setupSnapshot()).toMatchObject({
    active: true,
    status: { clientSource: 'bundled', signedIn: false },
  })
  await signIn()
  // All four services of the simple sign-in are chosen at this point, so one that fails is enough
  // to keep the set-up going.
  tellGws({ fault: 'api off', service: 'docs' })
  expect((await runGoogleCommand('/setup done'))?.notices).toEqual(['Checked: Google Docs not working yet.'])
  expect(inSetup()).toBe(true)

  // Gmail is dropped because the simple sign-in doesn't permit it. With calendar alone left, the
  // fault in Docs no longer counts, and the set-up can end while that fault persists.
  setSetupServices(['calendar', 'gmail'])
  expect(setupSnapshot().services).toEqual(['calendar'])
  expect(await runGoogleCommand('/setup done')).toMatchObject({
    text: expect.stringContaining('is connected'),
  })
  expect(inSetup()).toBe(false)

  tellGws()
  expect(await runGoogleCommand('/setup google')).toMatchObject({
    notices: [
      expect.stringContaining('already connected (maya@gmail.example) — Google Calendar all working'),
    ],
  })
  // With everything working, the command ends the set-up instead of beginning it.
  expect(inSetup()).toBe(false)
  await signIn()
  // Results of the former sign-in must not count for the new one.
  expect(setupSnapshot().checks).toBeUndefined()
})

test('whoever leaves the set-up keeps the sign-in, the client and the steps, and goes on there', async () => {
  await runGoogleCommand('/setup google')
  await signIn()
  // The simple sign-in stays in use beside the unfinished own project, which the snapshot shows as
  // signedIn together with switchPending.
  await act('use_own')
  await act('open_console', 'project')
  await act('mark', 'project')
  for (const page of ['consent', 'publish']) await act('open_console', page)
  expect((await runGoogleCommand('/setup stop'))?.reply).toContain('whatever is connected stays connected')
  expect(setupSnapshot()).toMatchObject({ active: false, status: { signedIn: true, switchPending: true } })

  expect((await runGoogleCommand('/setup google'))?.notices).toEqual([
    expect.stringContaining('goes on where you left off'),
  ])
  expect(setupSnapshot().progress).toEqual({
    project: true,
    consent: false,
    opened: ['project', 'consent', 'publish'],
  })
  // Taking back the consent step also forgets its pages, here consent and publish, so the user
  // begins it again at the first page. The page of the project step stays.
  await act('unmark', 'consent')
  expect(setupSnapshot().progress.opened).toEqual(['project'])

  importClientSecret(JSON.stringify({ installed: OWN }))
  await act('use_bundled')
  expect(setupSnapshot()).toMatchObject({
    services: ['calendar', 'drive', 'docs', 'sheets'],
    status: { signedIn: true },
  })
  // The imported client has outlasted the detour through the simple sign-in, so it needn't be
  // imported again.
  await act('use_own')
  expect(setupSnapshot()).toMatchObject({ status: { clientReady: true, signedIn: true } })
})

test('a sign-in that is open in the browser goes on when the user leaves the set-up', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  await runGoogleCommand('/setup google')
  await act('use_bundled')
  await act('login')
  // The sign-in is waiting, so endSetup leaves it alone. In any other state it would cancel the
  // try and return to the own client.
  await runGoogleCommand('/setup stop')
  expect(inSetup()).toBe(false)
  await agreeOnGooglePage(loginState().authUrl!, 'ben@gmail.example')
  await vi.waitFor(() => expect(loginState().state).toBe('done'))
  expect(setupSnapshot().status).toMatchObject({
    clientSource: 'bundled',
    switchPending: false,
    email: 'ben@gmail.example',
  })
})

test('the sign-in with the own client works until the user has signed in the simple way, and stays if they only look', async () => {
  importClientSecret(JSON.stringify(OWN))
  setSetupServices(['gmail', 'calendar'])
  await signIn()
  const before = setupSnapshot()
  // Chooses the simple way without signing in, then acts out a restart. The restart must not take
  // the switch for completed: the old sign-in still serves Gmail, though isSignedIn says no for
  // the way now chosen.
  const look = async () => {
    await act('use_bundled')
    resumeSetup()
    expect(isSignedIn(setupSnapshot())).toBe(false)
    expect(setupSnapshot().status).toMatchObject({
      signedIn: true,
      clientReady: true,
      services: before.services,
    })
    expect(await probeService('gmail')).toMatchObject({ state: 'ok' })
  }
  // Both ways back must restore the same state: leaving the set-up, which forgets the try, and
  // choosing the own project again.
  for (const goBack of [() => runGoogleCommand('/setup stop'), () => act('use_own')]) {
    await look()
    await goBack()
    expect(setupSnapshot().status).toEqual({ ...before.status, login: expect.any(String) })
  }

  await look()
  const simple = { clientSource: 'bundled', signedIn: true, switchPending: false, services: ['calendar'] }
  setSetupServices(['calendar'])
  await signIn()
  expect(setupSnapshot().status).toMatchObject(simple)
  // Once both sign-ins exist, the user can switch between them without signing in again, and each
  // keeps its own services.
  await act('use_own')
  expect(setupSnapshot().status).toMatchObject({ clientSource: 'own', services: before.services })
  await act('use_bundled')
  expect(setupSnapshot().status).toMatchObject(simple)
})

test('when no service works, the user is told the reason, and an expired sign-in is the next step', async () => {
  await runGoogleCommand('/setup google')
  await signIn()
  tellGws({ fault: 'no network' })
  await act('verify')
  expect((await notices()).at(-1)).toContain("Can't reach Google right now. If you're behind a proxy")
  tellGws({ fault: 'expired' })
  await act('verify')
  expect((await notices()).at(-1)).toContain('no longer accepts your sign-in')
  const { status, login } = setupSnapshot()
  // The stored sign-in still exists, so status.signedIn stays true. isSignedIn also heeds that
  // Google has refused it.
  expect([status.signedIn, isSignedIn({ status, login })]).toEqual([true, false])
  await signIn()
  expect(isSignedIn(setupSnapshot())).toBe(true)
})

test('a service that was left out at first can be added later', async () => {
  importClientSecret(JSON.stringify(OWN))
  setSetupServices(['calendar'])
  await signIn()
  expect((await runGoogleCommand('/setup google'))?.notices).toEqual([
    expect.stringContaining('already connected'),
  ])
  // Gmail is now wanted, but the present sign-in was made for calendar alone. The check therefore
  // reports no-scope, and the set-up stays active.
  await act('want', 'gmail')
  expect((await runGoogleCommand('/setup google'))?.notices).toEqual([
    expect.stringContaining('Signed in, but Gmail not working yet'),
  ])
  expect(setupSnapshot()).toMatchObject({ active: true, checks: { gmail: { state: 'no-scope' } } })
})

test('after a restart, Ombrel goes on waiting for the client in the folder for downloads', async () => {
  const folder = join(homedir(), 'Downloads')
  mkdirSync(folder)
  await act('use_own')
  await runGoogleCommand('/setup google')
  resumeSetup()
  // Nothing is awaited yet, because the user hasn't opened the page for the client.
  expect(setupSnapshot().watching).toBe(false)
  await act('open_console', 'client')
  // Acts out the end of the app. The file arrives while nobody watches, and the resumed watch has
  // to find it all the same.
  stopDownloadsWatch()
  writeFileSync(join(folder, 'client_secret_1.json'), JSON.stringify({ installed: OWN }))
  resumeSetup()
  await vi.waitFor(() => expect(setupSnapshot().status.clientReady).toBe(true))
  await vi.waitFor(async () => expect((await notices()).at(-1)).toContain('Got the client JSON'))
})

test('a sign-in counts although Ombrel ended before it had recorded it', async () => {
  await runGoogleCommand('/setup google')
  // Credentials without a recorded time of connection are what remains if the app ends between the
  // two steps. resumeSetup then adds the time and the chosen services.
  writeFileSync(join(gwsConfigDir(), 'credentials.enc'), '{}')
  resumeSetup()
  expect(setupSnapshot().status).toMatchObject({
    signedIn: true,
    services: ['calendar', 'drive', 'docs', 'sheets'],
    connectedAt: expect.any(String),
  })
})

test('nobody is told that the page is open while the tool still works on it', async () => {
  importClientSecret(JSON.stringify(OWN))
  tellGws({ fault: 'hangs' })
  // Just these two timers are faked, so that the wait for the page's address can be skipped while
  // everything else runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Not awaited here: the action can't resolve until the faked time has moved on.
  const started = act('login')
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await started).toEqual({ ok: true, note: '' })
  expect((await notices()).at(-1)).toContain("page isn't there yet")
  await act('login_cancel')
})

test('the user hears once of a sign-in that fails, outside of the set-up with a button to try again', async () => {
  importClientSecret(JSON.stringify(OWN))
  tellGws({ fault: 'broken' })
  expect(await act('reconnect')).toEqual({ ok: false, note: '' })
  const { rows } = await conversation()
  // The array must match in length too, so a second notice about the same failure would break the
  // test. The button appears because no set-up is active and there is no panel to try again from.
  expect(rows).toMatchObject([
    {
      content: expect.stringContaining("Google sign-in didn't complete"),
      suggestions: ['[reconnect] Reconnect Google'],
    },
  ])
})

// The first address merely begins like the real host. `toString` and `constructor` exist on every
// plain object by inheritance, so a lookup that ignored this would find something for them.
// `login` is an action, but not a step that can be marked.
test.each([
  ['open_url', 'https://console.cloud.google.com.evil.example/'],
  ['open_console', 'toString'],
  ['mark', 'login'],
  ['constructor', ''],
])('what no button does is refused: %s %s', async (action, argument) => {
  expect(await act(action, argument)).toEqual({ ok: false, note: '' })
})
