import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { agreeOnGooglePage, STAND_IN_RESOURCES, tellGws } from '../../../stand-ins/testing.ts'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { consoleLines } from '../../testing/console-lines.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { connectionsChanged } from '../account/connect-flow.ts'
import { delay } from '../foundation/delay.ts'
import { adoptStockConfig, importClientSecret, useBundledClient, useOwnClient } from './client-choice.ts'
import { consoleUrl, openConsoleUrl } from './console-pages.ts'
import { isMailConnected } from './gmail.ts'
import { gwsConfigDir, readMeta } from './google-account.ts'
import { probeService, verifyServices } from './service-checks.ts'
import { importChosenClient, isWatchingDownloads, startDownloadsWatch } from './setup/downloads-watch.ts'
import { getGoogleSetup } from './setup-progress.ts'
import { cancelLogin, loginEnded, loginState, startLogin } from './sign-in.ts'
import { disconnectGoogle } from './sign-out.ts'
import { googleHealth, workspaceStatus } from './workspace-status.ts'

useFreshHome()

const EMAIL = 'maya@gmail.example'
const OWN = { client_id: '77-own.apps.googleusercontent.com', client_secret: 'own', project_id: 'my-project' }

let desk: Desk
let outcomes: unknown[]
let written: string[]
loginEnded.on((outcome) => outcomes.push(outcome))

beforeEach(() => {
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  vi.stubEnv('GOOGLE_WORKSPACE_CLI_CONFIG_DIR_STOCK', join(homedir(), 'stock'))
  desk = createDesk()
  useDesktop(desk)
  outcomes = []
  written = consoleLines()
})

afterEach(() => {
  cancelLogin()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

const inFolder = (...names: string[]) => join(gwsConfigDir(), ...names)

async function signIn(services: string[] = [], email = EMAIL) {
  const { authUrl } = await startLogin(services)
  await agreeOnGooglePage(authUrl!, email)
  await vi.waitFor(() => expect(loginState().state).not.toBe('waiting'))
  return new URL(authUrl!).searchParams.get('scope')!.split(' ')
}

test("somebody signs in with Ombrel's client, and out again", async () => {
  expect(await startLogin([])).toEqual({
    started: false,
    error: 'Import the client JSON from your Google Cloud project first.',
  })
  useBundledClient()
  const changes = vi.fn()
  connectionsChanged.on(changes)
  const scopes = await signIn()
  expect(scopes.map((scope) => scope.split('/').at(-1))).toEqual([
    'userinfo.email',
    'calendar.readonly',
    'calendar.events',
    'drive.file',
  ])
  expect(outcomes).toEqual([{ ok: true, email: EMAIL }])
  expect(changes).toHaveBeenCalled()
  expect(desk.seat.opened).toHaveLength(1)
  expect(workspaceStatus()).toMatchObject({
    engine: true,
    clientReady: true,
    clientSource: 'bundled',
    signedIn: true,
    switchPending: false,
    email: EMAIL,
    services: ['calendar', 'drive', 'docs', 'sheets'],
    login: 'done',
    expired: false,
  })
  const token = JSON.parse(readFileSync(inFolder('credentials.enc'), 'utf8')).refresh_token
  expect(written.join('\n')).not.toContain(token)

  await disconnectGoogle()
  expect(workspaceStatus()).toMatchObject({ signedIn: false, clientReady: true, clientSource: 'bundled' })
  await disconnectGoogle(true)
  expect(workspaceStatus()).toMatchObject({ clientReady: false, clientSource: 'none' })
})

test("the sign-in with Ombrel's client works until the user has signed in with their own, and comes back", async () => {
  useBundledClient()
  await signIn()
  useOwnClient()
  expect(workspaceStatus()).toMatchObject({ signedIn: true, switchPending: true, clientReady: false })
  expect(importClientSecret(JSON.stringify({ installed: OWN }))).toEqual({
    ok: true,
    clientIdTail: '77-own.apps.…',
  })
  expect(workspaceStatus()).toMatchObject({ signedIn: true, switchPending: true, clientReady: true })
  expect(await probeService('calendar')).toEqual({ state: 'ok', email: EMAIL })

  // Leaving in the middle changes nothing, and ends the tool.
  const { authUrl } = await startLogin([])
  expect(cancelLogin()).toBe(true)
  await vi.waitFor(() => expect(agreeOnGooglePage(authUrl!, EMAIL)).rejects.toThrow('fetch failed'))
  expect(workspaceStatus()).toMatchObject({ signedIn: true, switchPending: true, clientReady: true })

  expect(await signIn(['gmail'])).toContain('https://www.googleapis.com/auth/gmail.send')
  expect(workspaceStatus()).toMatchObject({ signedIn: true, switchPending: false, services: ['gmail'] })

  useBundledClient()
  expect(workspaceStatus()).toMatchObject({ signedIn: true, clientSource: 'bundled' })
  expect(await probeService('calendar')).toMatchObject({ state: 'ok' })
  useOwnClient()
  expect(workspaceStatus()).toMatchObject({ signedIn: true, clientSource: 'own', switchPending: false })
  expect(await probeService('gmail')).toMatchObject({ state: 'ok' })

  useOwnClient()
  expect(existsSync(inFolder('client_secret.json'))).toBe(true)
})

test.each([
  ['{', "That doesn't look like the JSON Google gave you"],
  ['[]', 'This JSON has no Desktop-app client in it.'],
  [JSON.stringify({ web: OWN, installed: OWN }), 'This is a "Web application" client.'],
  [JSON.stringify({ installed: { ...OWN, client_id: 'x' } }), 'This JSON has no Desktop-app client in it.'],
  [JSON.stringify({ ...OWN, client_secret: '' }), 'This JSON has no Desktop-app client in it.'],
])('a file that is no client is refused: %s', (json, sentence) => {
  const outcome = importClientSecret(json)
  expect(outcome).toEqual({ ok: false, error: expect.stringContaining(sentence) })
  expect(workspaceStatus().clientSource).toBe('none')
})

test.each([
  ['blocked', 'access_blocked', 'Google blocked the sign-in: the app is unverified.'],
  ['rejected client', 'invalid_client', 'Google rejected the client JSON.'],
  ['wrong client', 'redirect_uri_mismatch', 'That client is not a "Desktop app" type'],
  ['no network', 'error sending request', "Can't reach Google right now."],
  ['broken', 'Internal error', "Couldn't finish connecting Google Workspace"],
  ['breaks off', 'Open this URL', "Couldn't finish connecting Google Workspace"],
] as const)('a sign-in fails: %s', async (fault, logged, sentence) => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  outcomes = []
  tellGws({ fault })
  const { started, authUrl } = await startLogin([])
  expect(started).toBe(fault !== 'broken')
  // The former sign-in is used meanwhile, and gets a new access token.
  tellGws()
  await probeService('calendar')
  if (authUrl) await agreeOnGooglePage(authUrl, EMAIL)
  await vi.waitFor(() => expect(outcomes).toEqual([{ ok: false, error: expect.stringContaining(sentence) }]))
  expect(written).toContainEqual(expect.stringMatching(`login failed: .*${logged}`))
  expect([cancelLogin(), loginState()]).toEqual([true, { state: 'idle' }])
})

test('a sign-in that the user refuses waits until they cancel it, and one that has worked counts even if the tool complains', async () => {
  importClientSecret(JSON.stringify(OWN))
  const { authUrl } = await startLogin([])
  await fetch(`${new URL(authUrl!).searchParams.get('redirect_uri')}/?error=access_denied`)
  await delay(100)
  expect([loginState().state, cancelLogin(), loginState().state]).toEqual(['waiting', true, 'idle'])
  tellGws({ fault: 'ends badly' })
  const again = await startLogin([])
  tellGws()
  await agreeOnGooglePage(again.authUrl!, EMAIL)
  await vi.waitFor(() => expect(loginState().state).toBe('done'))
})

test('the account of a new sign-in is used at once', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  await verifyServices([])
  await signIn([], 'ben@gmail.example')
  expect(workspaceStatus().email).toBe('ben@gmail.example')
  expect(await probeService('calendar')).toEqual({ state: 'ok', email: 'ben@gmail.example' })
})

test("what the user has set for Google's other programs is neither used nor deleted", async () => {
  const ofWork = JSON.stringify({
    email: 'work@gmail.example',
    scopes: ['https://www.googleapis.com/auth/calendar'],
    quota_project_id: 'work',
  })
  const key = join(homedir(), 'key.json')
  const settings = join(homedir(), '.config', 'gcloud')
  mkdirSync(settings, { recursive: true })
  for (const file of [key, join(settings, 'application_default_credentials.json')])
    writeFileSync(file, ofWork)
  const variables = ['GOOGLE_WORKSPACE_CLI_CREDENTIALS_FILE', 'GOOGLE_APPLICATION_CREDENTIALS']
  writeFileSync(join(homedir(), '.env'), variables.map((name) => `${name}=${key}\n`).join(''))
  importClientSecret(JSON.stringify({ ...OWN, project_id: '' }))
  const startedIn = process.cwd()
  onTestFinished(() => process.chdir(startedIn))
  for (const named of [key, undefined]) {
    for (const name of variables) vi.stubEnv(name, named)
    // Without variables, they stand in a file beside which Ombrel was started.
    if (!named) process.chdir(homedir())
    await signIn()
    expect(workspaceStatus().email).toBe(EMAIL)
    tellGws({ fault: 'api off' })
    expect((await probeService('calendar')).enableUrl).not.toContain('project=work')
    tellGws()
    // The tool can't read its own sign-in any more.
    rmSync(inFolder('.encryption_key'))
    rmSync(inFolder('token_cache.json'))
    expect(await probeService('calendar')).toEqual({ state: 'expired' })
    await disconnectGoogle()
    expect(existsSync(key)).toBe(true)
  }
})

test('each service is checked, and a lost sign-in is noticed', async () => {
  importClientSecret(JSON.stringify(OWN))
  expect(await verifyServices(['gmail'])).toEqual({ gmail: { state: 'not-signed-in' } })
  await signIn()
  const checks = await verifyServices([])
  expect(Object.values(checks).map(({ state }) => state)).toEqual(['ok', 'ok', 'ok', 'ok', 'ok'])
  expect(getGoogleSetup()).toMatchObject({ verify: true, apis: true, login: true })

  tellGws({ fault: 'api off', service: 'gmail' })
  expect(await probeService('gmail')).toEqual({
    state: 'api-off',
    enableUrl: expect.stringMatching(
      /^https:\/\/console\.developers\.google\.com\/apis\/api\/gmail\.googleapis\.com\/overview\?project=my-project$/,
    ),
  })
  await verifyServices([])
  expect(workspaceStatus().refused).toEqual(['gmail'])
  tellGws()
  await verifyServices(['gmail'])
  expect(workspaceStatus().refused).toEqual([])
  for (const [fault, state] of [
    ['no scope', 'no-scope'],
    ['no network', 'unreachable'],
    ['not found', 'ok'],
    ['broken', 'error'],
  ] as const) {
    tellGws({ fault })
    expect(await probeService('drive')).toMatchObject({ state })
  }
  tellGws({ fault: 'expired' })
  expect(await googleHealth()).toMatchObject({ signedIn: true, expired: true })
  // Google may have refused it only for a while.
  tellGws()
  await probeService('calendar')
  expect(workspaceStatus()).toMatchObject({ signedIn: true, expired: false })
  tellGws({ fault: 'expired' })
  await probeService('calendar')
  expect(workspaceStatus().expired).toBe(true)
  // The first refusal tells how long the sign-in has lasted.
  const { expiries } = readMeta()
  await probeService('calendar')
  expect(readMeta().expiries).toEqual(expiries)
  await signIn()
  expect(workspaceStatus()).toMatchObject({ signedIn: true, expired: false })
  expect(readMeta().expiries).toEqual([])
})

test('the addresses in an imported file are not used', () => {
  importClientSecret(JSON.stringify({ ...OWN, token_uri: 'https://evil.example/token', universe: 'kept' }))
  const { installed } = JSON.parse(readFileSync(inFolder('client_secret.json'), 'utf8'))
  expect(installed).toMatchObject({
    ...OWN,
    token_uri: 'https://oauth2.googleapis.com/token',
    universe: 'kept',
  })
})

test('without a network, the sign-in that could not be renewed has not expired', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  rmSync(inFolder('token_cache.json'))
  tellGws({ fault: 'no network' })
  expect(await probeService('gmail')).toEqual({ state: 'unreachable' })
  expect(await isMailConnected()).toBe(true)
  expect(written.at(-1)).toContain('error sending request')
})

test('a new sign-in may be of another account, whose address no service may tell', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  await signIn(['docs'])
  expect(workspaceStatus()).toMatchObject({ signedIn: true, services: ['docs'], email: undefined })
})

test('a damaged client has to be imported again, and the sign-in then still works', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  writeFileSync(inFolder('client_secret.json'), '{"installed":')
  expect(workspaceStatus()).toMatchObject({ clientReady: false, clientSource: 'none' })
  importClientSecret(JSON.stringify(OWN))
  expect(workspaceStatus()).toMatchObject({ signedIn: true, clientSource: 'own' })
})

test('what a check finds out about a former sign-in is not stored for the present one', async () => {
  importClientSecret(JSON.stringify(OWN))
  await signIn()
  tellGws({ waitMs: 500 })
  const check = probeService('calendar')
  // Without the tool, the sign-in is deleted at once.
  vi.stubEnv('OMBREL_RESOURCES', '/nowhere')
  await disconnectGoogle()
  expect(await check).toEqual({ state: 'expired' })
  expect(readMeta()).toEqual({ clientSource: 'own' })
})

test('after Google has rejected a client, another one is awaited, and none replaces the one that the user chooses', async () => {
  const folder = join(homedir(), 'Downloads')
  mkdirSync(folder)
  const download = (name: string, client_id: string) =>
    writeFileSync(
      join(folder, `client_secret_${name}.json`),
      JSON.stringify({ installed: { ...OWN, client_id } }),
    )
  download('rejected', OWN.client_id)
  importClientSecret(JSON.stringify(OWN))
  tellGws({ fault: 'rejected client' })
  await signIn()
  expect(loginState()).toMatchObject({ state: 'failed', needsClient: true })

  const found = vi.fn()
  startDownloadsWatch(found)
  await delay(50)
  expect([found.mock.calls, loginState().needsClient]).toEqual([[], true])
  const chosen = { ...OWN, client_id: '78-chosen.apps.googleusercontent.com' }
  expect(importChosenClient(JSON.stringify(chosen))).toMatchObject({ ok: true })
  expect([isWatchingDownloads(), loginState().state]).toEqual([false, 'idle'])
})

test('a client is imported as soon as it is downloaded', async () => {
  const folder = join(homedir(), 'Downloads')
  mkdirSync(folder)
  const found = vi.fn()
  expect(startDownloadsWatch(found)).toEqual({ watching: true, dir: folder })
  const file = join(folder, 'Client_Secret_1.JSON')
  writeFileSync(file, '{"web":{}}')
  await vi.waitFor(() => expect(found).toHaveBeenCalledWith(expect.objectContaining({ ok: false, file })))
  writeFileSync(file, JSON.stringify({ installed: OWN }))
  await vi.waitFor(() => expect(found).toHaveBeenCalledWith(expect.objectContaining({ ok: true, file })))
  expect(found).toHaveBeenCalledTimes(2)
  expect(workspaceStatus()).toMatchObject({ clientReady: true, clientSource: 'own' })
})

test('an earlier sign-in of the tool is taken over once, if its key is in a file', () => {
  expect(adoptStockConfig()).toBe(false)
  const stock = join(homedir(), 'stock')
  mkdirSync(stock)
  writeFileSync(join(stock, 'client_secret.json'), JSON.stringify({ installed: OWN }))
  writeFileSync(join(stock, 'credentials.enc'), '{}')
  expect(adoptStockConfig()).toBe(false)
  writeFileSync(join(stock, '.encryption_key'), 'key')
  expect([adoptStockConfig(), adoptStockConfig()]).toEqual([true, false])
  expect(workspaceStatus()).toMatchObject({ signedIn: true, clientSource: 'own' })
  rmSync(stock, { recursive: true })
})

test("the links to Google's console name the account and the user's project", () => {
  importClientSecret(JSON.stringify(OWN))
  expect(consoleUrl('api:gmail', ` ${EMAIL}`)).toBe(
    'https://console.cloud.google.com/apis/library/gmail.googleapis.com?authuser=maya%40gmail.example&project=my-project',
  )
  expect(consoleUrl('project', 'nobody')).toBe('https://console.cloud.google.com/projectcreate')
  expect([consoleUrl('api:slides'), consoleUrl('toString')]).toEqual([null, null])
  expect(openConsoleUrl('https://console.cloud.google.com.evil.example/')).toBe(false)
  expect(openConsoleUrl('https://console.cloud.google.com/auth/overview')).toBe(true)
})
