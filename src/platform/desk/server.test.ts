/*
 * Starts one desk on a real port and talks to it as a browser would, with plain HTTP requests and
 * WebSocket messages. The setup writes a small folder of pages, opens the desk's link once and
 * keeps the origin, the key and the cookie that all later requests build on. The tests then cover
 * who is admitted, which files can be reached, and how messages travel between a page and the
 * core's handlers. Windows are destroyed before each test, but the desk and its registered
 * handlers stay, so each test that adds a handler uses a channel name of its own.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { type RequestOptions, request } from 'node:http'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { createDesk, type Desk } from './desk.ts'

let desk: Desk
let origin: string
let secret: string
let cookie: string

beforeAll(async () => {
  const folder = mkdtempSync(join(tmpdir(), 'desk-test-'))
  const pagesFolder = join(folder, 'page')
  mkdirSync(pagesFolder)
  writeFileSync(join(pagesFolder, 'index.html'), '<html><head></head><body>interface</body></html>')
  writeFileSync(join(pagesFolder, 'main.js'), "document.title = '</script>'")
  writeFileSync(join(folder, 'private.txt'), 'private')
  // Both served folders are the same one here, and `private.txt` lies one level above it, so a
  // single `..` that gets through would reach it.
  desk = createDesk({ pagesFolder, deskFolder: pagesFolder })
  const link = new URL(await desk.listen())
  origin = link.origin
  secret = link.searchParams.get('key')!
  // `cookie` is still undefined during this request, so the key in the link has to be enough by
  // itself.
  cookie = (await ask('/', { path: `/?key=${secret}` })).headers['set-cookie']![0]!
})

afterAll(() => desk.close())

beforeEach(() => {
  for (const window of desk.windows.all()) window.destroy()
})

function ask(path: string, options: RequestOptions = {}, body = '') {
  return new Promise<{
    status: number
    headers: Record<string, string | string[] | undefined>
    text: string
  }>((done, failed) => {
    // The caller's headers come last, so a test can replace the cookie, or pass an empty one to be
    // a stranger.
    const headers = { cookie: cookie?.split(';')[0] ?? '', ...options.headers }
    // `request` sends `path` as it is written. Parsing it as part of a URL would resolve
    // `/page/../private.txt` before the server ever saw it.
    const asked = request(origin, { path, ...options, headers }, (answer) => {
      let text = ''
      answer.on('data', (chunk) => {
        text += chunk
      })
      answer.on('end', () => done({ status: answer.statusCode!, headers: answer.headers, text }))
    })
    asked.on('error', failed)
    asked.end(body)
  })
}

function connect(headers: Record<string, string> = {}): WebSocket {
  return new WebSocket(`${origin.replace('http', 'ws')}/socket`, { headers: { origin, cookie, ...headers } })
}

/** Opens a page over the socket, as the desk's own page does. */
async function openPage(window: number) {
  const socket = connect()
  const messages: string[] = []
  // Listening starts before the socket opens, so that no early message is missed.
  socket.on('message', (message) => messages.push(String(message)))
  await new Promise((open) => socket.on('open', open))
  const report = (news: object) => socket.send(JSON.stringify(news))
  report({ kind: 'page-opened', page: 1, window })
  return {
    report,
    /** The next message to the page itself; what the desk's page gets is left out. */
    heard: () =>
      vi.waitFor(() => {
        // A message reads like `1 {"kind":"answer",...}`: the page's number, a space, then JSON.
        // Taking it out of the list lets the next call find the one after it, and throwing makes
        // `waitFor` try again.
        const place = messages.findIndex((message) => message.startsWith('1 '))
        if (place === -1) throw new Error('nothing yet')
        return JSON.parse(messages.splice(place, 1)[0]!.slice(2))
      }),
  }
}

describe('who is let in', () => {
  const foreign = 'http://evil.example'

  // Each case gives headers, a path and the expected status. `SECRETS` becomes the real key with
  // one more letter, so a right beginning isn't enough.
  test.each([
    ['the link with the secret', {}, '/?key=SECRET', 200],
    ['the cookie that came with it', { cookie: 'COOKIE' }, '/', 200],
    ['nobody else', {}, '/', 403],
    ['a wrong secret', {}, '/?key=SECRETS', 403],
    ['a cookie of another desk', { cookie: 'desk-1=SECRET' }, '/page/index.html', 403],
    ['the address under another name', { cookie: 'COOKIE', host: 'evil.example' }, '/', 403],
    ['a script of a foreign page', { cookie: 'COOKIE', origin: foreign }, '/page/index.html', 403],
    ['a picture in a page of another port', { cookie: 'COOKIE', 'sec-fetch-site': 'same-site' }, '/', 403],
    [
      'a link in a page of another port',
      { cookie: 'COOKIE', 'sec-fetch-site': 'same-site', 'sec-fetch-dest': 'document' },
      '/',
      200,
    ],
  ])('%s', async (_, headers: Record<string, string>, path, status) => {
    // The table is built before `beforeAll` has run, so it holds placeholders that are filled in
    // only here.
    const fill = (text: string) => text.replace('SECRET', secret).replace('COOKIE', cookie.split(';')[0]!)
    // The empty cookie keeps `ask` from adding the real one to cases that don't name a cookie.
    const filled = Object.entries({ cookie: '', ...headers }).map(([name, value]) => [name, fill(value)])
    const answer = await ask(fill(path), { headers: Object.fromEntries(filled) })
    expect(answer.status).toBe(status)
    if (status === 403) expect(answer.text + JSON.stringify(answer.headers)).not.toContain(secret)
  })

  test('a change needs the right origin, not only the cookie', async () => {
    const drop = (headers: Record<string, string>) =>
      ask('/files/dropped?name=a', { method: 'POST', headers })
    // This request does carry the valid cookie, which `ask` adds; only the origin is absent.
    expect((await drop({})).status).toBe(403)
    expect((await drop({ origin: foreign })).status).toBe(403)
    expect((await drop({ origin })).status).toBe(200)
  })

  test.each([
    ['a foreign origin', { origin: foreign }],
    ['a foreign host', { host: 'evil.example' }],
    ['no cookie', { cookie: '' }],
  ])('the socket refuses %s', async (_, headers) => {
    // When the server refuses the upgrade, `ws` emits an error whose text contains the HTTP
    // status.
    const refusal = await new Promise((done) => connect(headers).on('error', done))
    expect(String(refusal)).toContain('403')
  })
})

// The cases are a plain `..`, two encoded forms of it, a null character, and an escape that can't
// be decoded. The last two must also end as an ordinary 404.
test.each([
  '/page/../private.txt',
  '/page/..%2fprivate.txt',
  '/desk/%2e%2e%2fprivate.txt',
  '/page/%00',
  '/page/%',
])('gives no file outside its folders: %s', async (path) => {
  const answer = await ask(path)
  expect(answer).toMatchObject({ status: 404, text: '' })
})

test('keeps a dropped file in a folder of its own, whatever its name says', async () => {
  const name = encodeURIComponent('../../季度 plan.md')
  const answer = await ask(`/files/dropped?name=${name}`, { method: 'POST', headers: { origin } }, 'the plan')
  // The folders in the name are dropped, while its space and its Chinese characters survive.
  expect(basename(answer.text)).toBe('季度 plan.md')
  expect(answer.text.startsWith(tmpdir())).toBe(true)
  expect(readFileSync(answer.text, 'utf8')).toBe('the plan')
})

test('serves the interface under its strict policy, with the bridge in front', async () => {
  const page = await ask('/page/index.html')
  // The semicolon matters: it shows that no further script source follows `'self'`.
  expect(page.headers['content-security-policy']).toContain("script-src 'self';")
  expect(page.text).toContain('<script src="/desk/frame.js"></script></head>')
})

describe('the socket', () => {
  // Code 1007 stands for invalid data and 1009 for a message that is too big. `constructor` is a
  // name that every plain object inherits, so a careless lookup by kind would find something. The
  // last case is one byte over 64 MiB.
  test.each([
    ['no JSON', '{', 1007],
    ['an unknown kind', '{"kind":"constructor"}', 1007],
    ['a field of a wrong kind', '{"kind":"ask","page":1,"call":1,"channel":7,"args":[]}', 1007],
    ['bytes', Buffer.from('{}'), 1007],
    ['more than any page sends', 'x'.repeat(64 * 1024 * 1024 + 1), 1009],
  ])('closes on %s', async (_, message, code) => {
    const socket = connect()
    socket.on('open', () => socket.send(message))
    expect(await new Promise((done) => socket.on('close', done))).toBe(code)
  })

  test('carries requests both ways and keeps an absent argument apart from null', async () => {
    desk.requests.handle('count', (page, args) => {
      page.send('counted', undefined, null)
      return args.map((value) => String(value))
    })
    desk.requests.handle('fail', () => {
      throw new Error('Not today.')
    })
    const window = desk.windows.create({ route: '', width: 900, height: 600 })
    const page = await openPage(window.id)
    // JSON has no `undefined`, so `absent` lists the positions that were undefined. Here `[null,
    // null, 'x']` with `[0]` reaches the handler as undefined, null and `'x'`.
    page.report({ kind: 'ask', page: 1, call: 1, channel: 'count', args: [null, null, 'x'], absent: [0] })
    // The event arrives before the answer because the handler sends it before it returns.
    expect(await page.heard()).toEqual({ kind: 'event', channel: 'counted', args: [null, null], absent: [0] })
    expect(await page.heard()).toEqual({ kind: 'answer', call: 1, value: ['undefined', 'null', 'x'] })
    page.report({ kind: 'ask', page: 1, call: 2, channel: 'fail', args: [] })
    expect(await page.heard()).toEqual({ kind: 'failure', call: 2, message: 'Not today.' })
  })

  test('tells the core which page asks from what it has loaded there', async () => {
    desk.requests.handle('who', (page) => [page.url, page.window?.id])
    const catcher = desk.windows.create({ route: '', width: 9, height: 9, catcherPage: '<p>', panel: true })
    const page = await openPage(catcher.id)
    // The report claims another address in `url`, but the handler must see the one made from the
    // window's own options.
    page.report({ kind: 'ask', page: 1, call: 1, channel: 'who', args: [], url: `${origin}/page/index.html` })
    const { value } = await page.heard()
    expect(value).toEqual(['data:text/html;charset=utf-8,%3Cp%3E', catcher.id])
  })

  test('gives the desk to the browser that came last', async () => {
    const first = connect()
    // The first socket must be open before the second connects, or it wouldn't be certain which
    // came last.
    await new Promise((open) => first.on('open', open))
    const left = new Promise((done) => first.on('close', done))
    connect()
    expect(await left).toBe(4001)
  })
})
