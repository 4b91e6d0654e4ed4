/*
 * Plays both sides of connecting a service: `openConnect` puts a link into the desk's list of
 * opened pages, and the tests read `state` and `port` from that link to call the loopback listener
 * as the browser would. Replies of the vault, the skills and the provider list are queued with
 * `answer`, and `requests` shows what was sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, programsUrl, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { skillBlockReason } from '../service/skills.ts'
import { connectionsChanged, fetchConnectProviders, openConnect } from './connect-flow.ts'

useFreshHome()
useLocalPrograms()

const VAULT = 'POST /functions/v1/credential-vault'
let desk: Desk
let changes = 0
// Registered once for the whole module, so the count has to be reset before each test.
connectionsChanged.on(() => changes++)

beforeEach(() => {
  desk = createDesk()
  useDesktop(desk)
  changes = 0
})

afterEach(() => void vi.useRealTimers())

/** Begins to connect a service in the browser. `comeBack` then calls Ombrel as the browser does at the end. */
async function connect(appId: string) {
  // A test may connect more than once, so the new page is recognised by the count having grown by
  // one.
  const pages = desk.seat.opened.length
  let hasEnded = false
  // Awaiting this here would hang, because the promise resolves only when the attempt ends, and
  // that usually takes a call of `comeBack`.
  void openConnect(appId).then(() => {
    hasEnded = true
  })
  await vi.waitFor(() => expect(desk.seat.opened.length).toBe(pages + 1))
  const link = new URL(desk.seat.opened.at(-1)!)
  const state = link.searchParams.get('state')!
  const comeBack = async (answer: Record<string, string>) => {
    // `answer` is spread last, so a test can replace the right `state` with a wrong one.
    const query = new URLSearchParams({ state, ...answer })
    const response = await fetch(`http://127.0.0.1:${link.searchParams.get('port')}/callback?${query}`)
    return { status: response.status, page: await response.text() }
  }
  return { link, comeBack, hasEnded: () => hasEnded }
}

test('most services are connected by the web page alone', async () => {
  await openConnect(' Linear ')
  await openConnect('')
  expect(desk.seat.opened).toEqual([`${programsUrl}/connect/?app=linear`, `${programsUrl}/connect/`])
})

test('the code that the browser brings back is exchanged through the vault', async () => {
  answer(VAULT, { body: { success: true } })
  const { link, comeBack } = await connect(' GitHub ')
  expect(link.searchParams.get('app')).toBe('github')
  // A wrong `state` is refused but does not end the attempt, so the same listener still takes the
  // right answer below.
  const stale = await comeBack({ state: 'older', code: 'c' })
  expect([stale.status, stale.page]).toEqual([400, expect.stringContaining('Request rejected')])

  const done = await comeBack({ code: 'c1', code_verifier: 'v1' })
  expect([done.status, done.page]).toEqual([200, expect.stringContaining('<title>✓ Connected!</title>')])
  // The single entry also proves that the refused call above never reached the vault.
  expect(requests.filter(({ route }) => route === VAULT).map(({ body }) => JSON.parse(body))).toEqual([
    {
      action: 'oauth_exchange',
      provider: 'github',
      code: 'c1',
      redirect_uri: `${programsUrl}/connect/`,
      code_verifier: 'v1',
    },
  ])
  expect(changes).toBe(1)
  // The listener closes 250 ms after the result page. Until then a call still gets a reply, so
  // this repeats until the connection fails.
  await vi.waitFor(() => expect(comeBack({})).rejects.toThrow())
})

test('the assistant may use a service as soon as it is connected', async () => {
  const github = (status: string) => {
    const text = JSON.stringify({ skills: [{ id: 'github', name: 'GitHub', status }] })
    return { body: { result: { content: [{ type: 'text', text }] } } }
  }
  answer('POST /mcp', github('needs_auth'), github('ready'))
  answer(VAULT, { body: { success: true } })
  expect(await skillBlockReason('github')).toContain('not set up yet')
  await (await connect('github')).comeBack({ code: 'c' })
  // This needs the callback to drop the cached skills, or the earlier `needs_auth` could still be
  // the answer.
  expect(await skillBlockReason('github')).toBeNull()
})

test('the page shows why a service refused, without treating its words as HTML', async () => {
  const { comeBack, hasEnded } = await connect('notion')
  expect(hasEnded()).toBe(false)
  // Without a code nothing is exchanged, and the attempt ends after the same short delay.
  const refused = await comeBack({ error: '<b>access_denied</b>' })
  await vi.waitFor(() => expect(hasEnded()).toBe(true))
  expect(refused.status).toBe(400)
  expect(refused.page).toContain(
    'The provider said: &lt;b&gt;access_denied&lt;/b&gt;. You can retry from Ombrel → Tools &amp; Agents.',
  )
  answer(VAULT, { status: 500, body: {} })
  const failed = await (await connect('slack')).comeBack({ code: 'c' })
  expect([failed.status, failed.page]).toEqual([502, expect.stringContaining('<p>vault HTTP 500</p>')])
  expect(changes).toBe(0)
})

test('only the latest attempt to connect counts', async () => {
  const former = await connect('github')
  await connect('twitter')
  // Starting the second attempt closes the first listener at once, without that delay.
  await expect(former.comeBack({ code: 'c' })).rejects.toThrow()
  expect(former.hasEnded()).toBe(true)
})

test('the list of services that can be connected is fetched at most once in ten minutes, even after a failure', async () => {
  // The age of the list is measured with `Date.now()`, while the requests still need real timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  answer('GET /connect/providers.json', { status: 503 }, { body: { github: true, notion: false, x: 'soon' } })
  expect([await fetchConnectProviders(), await fetchConnectProviders()]).toEqual([null, null])
  // Exactly ten minutes is already old enough. The next call asks again and drops `x`, whose value
  // is not a boolean.
  vi.advanceTimersByTime(10 * 60_000)
  expect(await fetchConnectProviders()).toEqual({ github: true, notion: false })
  expect(requests).toHaveLength(2)
})
