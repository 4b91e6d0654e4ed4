/*
 * Runs whole sign-ins against a local tool server, with a function in place of the user's browser.
 * The code under test opens a link, `browser` receives its address, and what that function does
 * there (allow, refuse, cancel, change the server) decides how `signInServer` ends. One tool
 * server serves the whole run, while `browser` goes back to allowing before each test and the
 * connections are closed after it. For failures on the way to the server, tests replace the global
 * `fetch`, which `serverFetch` looks up at each request.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startToolServers, type ToolServers } from '../../../stand-ins/tool-servers.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { listen } from '../../testing/listen.ts'
import { addServer, listServers, removeServer, updateServer } from './manage-servers.ts'
import { callServerTool, closeAllMcp, connectTo, disconnect, testServer } from './server-connections.ts'
import { connectedLine } from './server-discovery.ts'
import { cancelSignIn, signInServer, signOutServer } from './server-sign-in.ts'
import { recordOf } from './sign-in-records.ts'

/** What the user does in the browser, which gets the address of the server's page. */
let browser: (address: string) => Promise<unknown>

useFreshHome()
// `browser` is looked up only when a link is opened, so a test can swap it between two sign-ins.
// The keychain is reported as unavailable, and the tokens must still not be readable in their
// file.
useBareDesktop({
  keychain: { isAvailable: () => false },
  open: { link: (address) => browser(address).then(() => {}) },
})

let office: ToolServers
let url: string
beforeAll(async () => {
  office = await startToolServers()
  url = `${office.url}/signed-in/mcp`
})
afterAll(() => office.close())
beforeEach(() => {
  browser = press('allow')
})
afterEach(closeAllMcp)

/** Opens the server's page and follows one of its links back to Ombrel. */
const press = (link: 'allow' | 'refuse') => async (address: string) => {
  const page = await (await fetch(address)).text()
  const [, target = ''] = new RegExp(`id="${link}" href="([^"]+)"`).exec(page) ?? []
  // The page was searched as raw HTML, where `&` is written `&amp;`. Unless that is undone, a
  // parameter after the first would arrive under a name such as `amp;state`.
  return (await fetch(target.replaceAll('&amp;', '&'))).text()
}

const authOf = (id: string) => listServers().find((server) => server.id === id)?.auth
const booking = { room: 'Harbour', time: 'noon' }
const AGAIN = 'Office needs you to sign in again. Choose Sign in.'

test('after one sign-in, a server stays connected until the user signs out', async () => {
  const { id } = addServer({ name: 'Office', url })
  expect(await testServer(id)).toMatchObject({ ok: false, needsSignIn: true })
  expect(authOf(id)).toBe('needs-sign-in')
  expect(await signInServer(id)).toMatchObject({ ok: true, transportKind: 'http' })
  expect(authOf(id)).toBe('signed-in')
  const file = join(homedir(), '.ombrel', 'bot', 'mcp-auth.json')
  // The mask drops the bits for the file type, so only the permissions are compared: the owner may
  // read and write, nobody else may do anything.
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(readFileSync(file, 'utf8')).not.toContain('access-')

  // From here on, a connection has to come from the saved tokens, since an attempt to open the
  // page would fail.
  browser = () => Promise.reject(new Error('The browser must stay closed.'))
  expect(await testServer(id)).toMatchObject({ ok: true })
  // The server accepts each refresh token only once, so calls that notice this together must not refresh twice.
  const signIn = await office.signIn()
  signIn.expireTokens()
  const connection = await connectTo(id)
  // All three start before any has an answer. Those that ask for a refresh while one is under way
  // share its promise in `serverFetch`, and one that meets a 401 later finds the newer token saved
  // and repeats its request with that.
  const calls = await Promise.all([1, 2, 3].map(() => callServerTool(connection, 'book_room', booking)))
  expect(calls).toEqual(Array(3).fill({ content: [{ type: 'text', text: 'Harbour is booked for noon.' }] }))
  expect(await testServer(id)).toMatchObject({ ok: true })

  signIn.forgetEverybody()
  // The browser still rejects here, so a mere test of the server has to report that a sign-in is
  // needed without starting one.
  expect(await testServer(id)).toEqual({ ok: false, error: AGAIN, needsSignIn: true })
  expect(authOf(id)).toBe('needs-sign-in')
  browser = press('allow')
  expect(await signInServer(id)).toMatchObject({ ok: true })
  expect(connectedLine()).toContain('book_room')
  await signOutServer(id)
  // Another account may have other tools.
  expect(connectedLine()).not.toContain('book_room')
  // Signing out removes the tokens but leaves the mark `lapsed`, so the server is still shown as
  // one that needs a sign-in.
  expect(recordOf(id, url)).toEqual({ url, lapsed: true })
  expect(authOf(id)).toBe('needs-sign-in')
  expect(await testServer(id)).toMatchObject({ ok: false, needsSignIn: true })
})

test('a sign-in that is refused, given up or answered by a stranger changes nothing', async () => {
  const { id } = addServer({ name: 'Office', url })
  const unfinished = { ok: false, error: 'Sign-in to Office was not finished.' }
  browser = press('refuse')
  expect(await signInServer(id)).toEqual(unfinished)
  browser = async (address) => {
    const callback = new URL(address).searchParams.get('redirect_uri')!
    const stranger = await fetch(`${callback}?code=stolen&state=guessed`)
    // Neither a wrong `state` nor another path settles the sign-in. It would go on waiting, so the
    // next line has to end it.
    expect([stranger.status, (await fetch(new URL('/favicon.ico', callback))).status]).toEqual([400, 404])
    cancelSignIn()
  }
  expect(await signInServer(id)).toEqual(unfinished)
  expect(recordOf(id, url).tokens).toBeUndefined()
  // These may be the tokens of the application that is installed on the same machine.
  const unreadable = JSON.stringify({ [id]: 'k1:AAAA' })
  const file = join(homedir(), '.ombrel', 'bot', 'mcp-auth.json')
  writeFileSync(file, unreadable)
  browser = press('refuse')
  expect(await signInServer(id)).toEqual(unfinished)
  // The refused sign-in must put back even a record that it can't read. Parsed values are
  // compared, so the layout of the file may differ.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(JSON.parse(unreadable))

  browser = press('allow')
  await signInServer(id)
  const { tokens } = recordOf(id, url)
  // The next sign-in needs another registration, since its port is another one.
  const taken = createServer().listen(53931, '127.0.0.1')
  ;(await office.signIn()).expireTokens()
  browser = async () => cancelSignIn()
  expect(await signInServer(id)).toEqual(unfinished)
  taken.close()
  expect(recordOf(id, url).tokens).toEqual(tokens)
  // The access token that was put back has expired, so this passes only if the restored record can
  // still be refreshed.
  expect(await testServer(id)).toMatchObject({ ok: true })
})

test('a server that changes during the sign-in is not connected', async () => {
  const { id } = addServer({ name: 'Office', url })
  browser = async (address) => {
    // The change comes before the user allows the sign-in, so the connection is made but no longer
    // fits the server's entry, and it is closed instead of kept.
    await updateServer(id, { name: 'Office', url, headers: { 'X-Team': 'north' } })
    await press('allow')(address)
  }
  expect(await signInServer(id)).toEqual({
    ok: false,
    error: 'Office was changed during the sign-in. Try again.',
  })
  // Tokens left by the first attempt could let the second connect without the browser, and then
  // the server would never be removed halfway.
  await signOutServer(id)
  browser = async (address) => {
    await removeServer(id)
    await press('allow')(address)
  }
  expect(await signInServer(id)).toMatchObject({ ok: false })
  expect(recordOf(id, url)).toEqual({ url })
})

test('a server that only lets known applications sign in says what else the user can do', async () => {
  const { fetch: real } = globalThis
  vi.stubGlobal('fetch', async (target: string | URL, init?: RequestInit) => {
    const response = await real(target, init)
    if (!String(target).includes('oauth-authorization-server')) return response
    // `Response.json` leaves out a property that is undefined, so the library sees a server that
    // offers no registration at all.
    return Response.json({ ...((await response.json()) as object), registration_endpoint: undefined })
  })
  const { id } = addServer({ name: 'Office', url })
  expect(await signInServer(id)).toEqual({
    ok: false,
    error: expect.stringContaining('Office only lets apps it already knows sign in'),
  })
  vi.unstubAllGlobals()
})

test('a sign-in can be cancelled while the server hangs', async () => {
  const { fetch: real } = globalThis
  const hanging = Promise.withResolvers<void>()
  vi.stubGlobal('fetch', (target: string | URL, init?: RequestInit) => {
    if (!String(target).endsWith('/register')) return real(target, init)
    hanging.resolve()
    return new Promise(() => {})
  })
  const { id } = addServer({ name: 'Office', url })
  const signingIn = signInServer(id)
  // Cancelling does nothing until a sign-in is active. Once the registration is asked for, it
  // surely is.
  await hanging.promise
  cancelSignIn()
  expect(await signingIn).toEqual({ ok: false, error: 'Sign-in to Office was not finished.' })
  vi.unstubAllGlobals()
})

test('an unreachable server doesn’t look as if the user had to sign in again', async () => {
  const { id } = addServer({ name: 'Office', url })
  await signInServer(id)
  // Without this, the test below could use the open connection and never need the token address.
  await disconnect(id)
  const { fetch: real } = globalThis
  ;(await office.signIn()).expireTokens()
  vi.stubGlobal('fetch', (target: string | URL, init?: RequestInit) =>
    String(target).endsWith('/token')
      ? Promise.reject(new TypeError('fetch failed', { cause: { code: 'ECONNRESET' } }))
      : real(target, init),
  )
  expect(await testServer(id)).toEqual({
    ok: false,
    error: 'Could not reach Office. Check the address and your connection.',
  })
  vi.unstubAllGlobals()
  // The failed refresh is forgotten as soon as it rejects, not after the five seconds for which an
  // answer is shared. Otherwise this call would get the same failure again.
  expect(await testServer(id)).toMatchObject({ ok: true })
})

test('no secret of a sign-in follows a redirect to another host', async () => {
  let arrived = 0
  const other = createServer((_, response) => {
    arrived++
    response.writeHead(404).end()
  })
  const elsewhere = await listen(other)
  // A 307 keeps the method and the body, so a client that followed it would hand the code or the
  // refresh token to the other host.
  const moved = createServer((_, response) => {
    response.writeHead(307, { Location: `${elsewhere}/token` }).end()
  })
  const movedFrom = await listen(moved)
  const { fetch: real } = globalThis
  const moveTokens = () =>
    vi.stubGlobal('fetch', (target: string | URL, init?: RequestInit) =>
      real(String(target).endsWith('/token') ? movedFrom : target, init),
    )
  const { id } = addServer({ name: 'Office', url })
  moveTokens()
  expect(await signInServer(id)).toMatchObject({
    error: expect.stringMatching(/^Sign-in to Office did not go through\. It said: “HTTP 307: Redirect to /),
  })
  vi.unstubAllGlobals()
  expect(await signInServer(id)).toMatchObject({ ok: true })
  ;(await office.signIn()).expireTokens()
  // The first round moved the exchange of the code, this one moves the refresh. The count of
  // arrivals below covers both.
  moveTokens()
  expect(await testServer(id)).toMatchObject({ ok: false, error: AGAIN })
  expect(arrived).toBe(0)
  vi.unstubAllGlobals()
  other.close()
  moved.close()
})

test('a redirect on the host of the sign-in is followed with the tokens', async () => {
  const { id } = addServer({ name: 'Office', url })
  await signInServer(id)
  ;(await office.signIn()).expireTokens()
  const { fetch: real } = globalThis
  // The new address ends in `?moved`, not in `/token`, so the second request passes this check and
  // reaches the real server.
  vi.stubGlobal('fetch', async (target: string | URL, init?: RequestInit) =>
    String(target).endsWith('/token')
      ? new Response(null, { status: 307, headers: { Location: '/token?moved' } })
      : real(target, init),
  )
  expect(await testServer(id)).toMatchObject({ ok: true })
  vi.unstubAllGlobals()
})

test('servers without a sign-in say so at once', async () => {
  const local = addServer({ name: 'Local', command: 'true' }).id
  const withToken = addServer({ name: 'Token', url, headers: { authorization: 'Bearer wrong-token' } }).id
  expect(await signInServer(local)).toEqual({
    ok: false,
    error: 'Local runs on this Mac; there is nothing to sign in to.',
  })
  expect(await signInServer(withToken)).toMatchObject({ error: expect.stringContaining('has a token saved') })
  expect(await testServer(withToken)).toEqual({
    ok: false,
    error: 'Token did not accept the token. Check it under Settings → MCP servers.',
  })
  // When a server connects without the browser and without tokens, `signInServer` still asks it
  // for a sign-in, and a failure there would make this result not ok.
  const open = addServer({ name: 'Open', url: `${office.url}/mcp` }).id
  expect(await signInServer(open)).toMatchObject({ ok: true })
})
