/*
 * Starts one real desk on a local port and tests it from outside, over HTTP and WebSocket, as a
 * browser would reach it. All tests share that desk, its origin and its key, which are read from
 * the link that it returns; windows are destroyed before each test. Plain requests go through one
 * helper that sends paths and headers unchanged. For the socket, a second helper connects and a
 * third plays the desk's page, reporting a window's page as opened and picking out the messages
 * meant for it.
 */
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { type RequestOptions, request } from 'node:http'
import { createConnection } from 'node:net'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { makeOwnFolder, removeOwnFolder } from '../../../testing/own-folder.ts'
import { createDesk, type Desk } from '../desk.ts'
import { forgetOldDrops } from '../files.ts'
import { MESSAGE_BYTES } from '../wire.ts'

useFreshHome()

let folder: string
let desk: Desk
let origin: string
let key: string

beforeAll(async () => {
  folder = makeOwnFolder('desk')
  // One folder serves as both the pages folder and the desk folder, so frame.js and main.js lie
  // beside index.html. The private file is one level above it, where the tests with ".." try to
  // reach it.
  const pagesFolder = join(folder, 'page')
  mkdirSync(pagesFolder)
  writeFileSync(join(pagesFolder, 'index.html'), '<html><head></head><body>interface</body></html>')
  // The desk's page contains this script inline, so the closing tag in its string has to be
  // escaped there, or the browser would end the script early.
  writeFileSync(join(pagesFolder, 'main.js'), "document.title = '</script>'")
  writeFileSync(join(pagesFolder, 'frame.js'), 'bridge()')
  writeFileSync(join(folder, 'private.txt'), 'private')
  desk = createDesk({ pagesFolder, deskFolder: pagesFolder })
  const link = new URL(await desk.listen())
  origin = link.origin
  key = link.searchParams.get('key')!
})

afterAll(() => {
  desk.close()
  removeOwnFolder(folder)
})

beforeEach(() => {
  for (const window of desk.windows.all()) window.destroy()
})

/** A path with the key, as the desk's own page requests it. */
function admitted(path: string): string {
  return `${path}${path.includes('?') ? '&' : '?'}key=${key}`
}

/**
 * The path is sent exactly as written. A client that parses it as a URL would resolve
 * "/page/../private.txt" itself, and the server would never see the dots.
 */
function ask(path: string, options: RequestOptions = {}, body = '') {
  return new Promise<{
    status: number
    headers: Record<string, string | string[] | undefined>
    text: string
  }>((done, failed) => {
    const asked = request(origin, { path, ...options }, (answer) => {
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

function connect(headers: Record<string, string> = {}, path = admitted('/socket')): WebSocket {
  // The given headers come after the desk's own origin, so a test can replace it with a foreign
  // one.
  return new WebSocket(origin.replace('http', 'ws') + path, { headers: { origin, ...headers } })
}

/** Opens the page of a window over the socket, as the desk's own page does. */
async function openPage(window: number) {
  const socket = connect()
  const messages: string[] = []
  // Messages are collected from the start, since some can arrive before a test calls heard.
  socket.on('message', (message) => messages.push(String(message)))
  await new Promise((open) => socket.on('open', open))
  const report = (news: object) => socket.send(JSON.stringify(news))
  report({ kind: 'page-opened', page: 1, window })
  return {
    report,
    /** The next message to the window's page. Messages to the desk's own page are ignored. */
    heard: () =>
      vi.waitFor(() => {
        // A message to a framed page is the page's number, a space and JSON, so "1 " finds those
        // for page 1 and slice(2) cuts it off. Removing the message from the list makes the next
        // call return the one after it.
        const place = messages.findIndex((message) => message.startsWith('1 '))
        if (place === -1) throw new Error('nothing yet')
        return JSON.parse(messages.splice(place, 1)[0]!.slice(2))
      }),
  }
}

describe('access to the desk', () => {
  const foreign = { origin: 'http://evil.example' }

  test.each([
    ['the link with the key is answered', '/?key=KEY', {}, 200],
    ['a link without the key is refused', '/', {}, 403],
    ['a link with a part of the key is refused', '/?key=KEY'.slice(0, -1), {}, 403],
    ['the page of a window is answered without the key', '/page/index.html', {}, 200],
    ['another host name for the address is refused', '/page/index.html', { host: 'evil.example' }, 403],
    ['a page of another site is refused', '/?key=KEY', foreign, 403],
    ['a picture in a page of another port is refused', '/?key=KEY', { 'sec-fetch-site': 'same-site' }, 403],
    ['a folder is refused without the key', '/files/folder', {}, 403],
    [
      'a clicked link in a page of another port is answered',
      '/?key=KEY',
      { 'sec-fetch-site': 'same-site', 'sec-fetch-dest': 'document' },
      200,
    ],
  ])('%s', async (_, path, headers, status) => {
    // The table is built before beforeAll has run, so the key can only be put in here.
    const answer = await ask(path.replace('KEY', key), { headers })
    expect(answer.status).toBe(status)
    // Browsers send cookies to every port of the machine.
    expect(answer.headers['set-cookie']).toBeUndefined()
    expect(answer.text).not.toContain(key)
  })

  test('a change needs the right origin and the key', async () => {
    // Of the four attempts, the first has no origin, the second a foreign one and the third no
    // key. Only the last has both.
    const drop = (path: string, headers: Record<string, string>) => ask(path, { method: 'POST', headers })
    expect((await drop(admitted('/files/dropped?name=a'), {})).status).toBe(403)
    expect((await drop(admitted('/files/dropped?name=a'), foreign)).status).toBe(403)
    expect((await drop('/files/dropped?name=a', { origin })).status).toBe(403)
    expect((await drop(admitted('/files/dropped?name=a'), { origin })).status).toBe(200)
  })

  test.each([
    ['a foreign origin', foreign, undefined],
    ['a foreign host', { host: 'evil.example' }, undefined],
    ['a wrong key', {}, '/socket?key=guessed'],
  ])('the socket refuses %s', async (_, headers: Record<string, string>, path) => {
    // An undefined path makes connect use its default with the right key, so only the header can
    // be the cause of the refusal. The client reports the status of a refused handshake in its
    // error.
    const refusal = await new Promise((done) => connect(headers, path).on('error', done))
    expect(String(refusal)).toContain('403')
  })

  test('a connection that a stranger breaks off does not end the server', async () => {
    const handshake = 'GET /socket HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n'
    // The reset has to arrive while the server is still dealing with the handshake. That depends
    // on timing, hence the many rounds.
    for (let round = 0; round < 50; round++) {
      const stranger = createConnection(Number(new URL(origin).port), '127.0.0.1')
      // The handshake has no key, so the server writes its refusal to a connection that is being
      // reset. Without a listener for the error there, the process would end.
      stranger.on('error', () => {}).write(handshake, () => stranger.resetAndDestroy())
      await new Promise((closed) => stranger.on('close', closed))
    }
    expect((await ask('/page/index.html')).status).toBe(200)
  })
})

// The first path is resolved to "/private.txt" when the server parses the URL, and no route has
// that name. The next two keep their encoded slash until readInside decodes them and finds a path
// outside the folder. The last two make reading or decoding throw.
test.each([
  '/page/../private.txt',
  '/page/..%2fprivate.txt',
  '/page/%2e%2e%2fprivate.txt',
  '/page/%00',
  '/page/%',
])('serves no file outside its folders: %s', async (path) => {
  // With the key, a refusal for lack of access is ruled out, so the 404 comes from the path
  // itself.
  const answer = await ask(admitted(path))
  expect(answer).toMatchObject({ status: 404, text: '' })
})

test.each([
  ['GET', '?path=/no/such/place', 'There is no folder “/no/such/place” — check how it is written.'],
  ['POST', '?in=/&name=tmp', '“tmp” is here already — choose another name.'],
])("explains in a sentence why a folder can't be read or made: %s %s", async (method, query, sentence) => {
  // A refusal is an ordinary answer with status 200, and its sentence is in the JSON.
  const { text } = await ask(admitted(`/files/folder${query}`), { method, headers: { origin } })
  expect(JSON.parse(text).refusal.en).toBe(sentence)
})

test('stores each dropped file in a folder of its own, whatever its name, and deletes it when it is old', async () => {
  const name = encodeURIComponent('../../季度 plan.md')
  const drop = (content: string) =>
    ask(admitted(`/files/dropped?name=${name}`), { method: 'POST', headers: { origin } }, content)
  const [old, recent] = [(await drop('the old plan')).text, (await drop('the plan')).text]
  expect(basename(recent)).toBe('季度 plan.md')
  // The first dirname gives the drop's own folder, the second the one that holds all drops.
  expect(dirname(dirname(recent))).toBe(join(homedir(), '.ombrel', 'desk', 'dropped'))

  // Only the folder is made old, not the file in it, so this also shows that the folder's time
  // decides.
  utimesSync(dirname(old), 0, 0)
  await forgetOldDrops()
  expect([existsSync(old), readFileSync(recent, 'utf8')]).toEqual([false, 'the plan'])
})

test('serves the interface under its strict policy, with the bridge in front', async () => {
  const page = await ask('/page/index.html')
  const [, nonce] = /script-src 'self' 'nonce-([^']+)';/.exec(
    String(page.headers['content-security-policy']),
  )!
  // The nonce in the policy must be that of the script tag, or the browser wouldn't run the
  // bridge. The tag stands right before the end of the head because the head of the test page is
  // empty.
  expect(page.text).toContain(`<script nonce="${nonce}">bridge()</script></head>`)
})

describe('the socket', () => {
  // The server itself closes with 1007 when readReport rejects a text or when bytes arrive. Code
  // 1009 comes from the socket library, whose limit is MESSAGE_BYTES, here exceeded by one.
  test.each([
    ['no JSON', '{', 1007],
    ['an unknown kind', '{"kind":"constructor"}', 1007],
    ['a field of a wrong kind', '{"kind":"ask","page":1,"call":1,"channel":7,"args":[]}', 1007],
    ['bytes', Buffer.from('{}'), 1007],
    ['more than any page sends', 'x'.repeat(MESSAGE_BYTES + 1), 1009],
  ])('closes on %s', async (_, message, code) => {
    const socket = connect()
    socket.on('open', () => socket.send(message))
    expect(await new Promise((done) => socket.on('close', done))).toBe(code)
  })

  test('carries requests both ways and keeps an absent argument apart from null', async () => {
    desk.requests.handle('count', (page, args) => {
      // This event is sent while the request is still being handled, so it is heard before the
      // answer.
      page.send('counted', undefined, null)
      return args.map((value) => String(value))
    })
    desk.requests.handle('fail', () => {
      throw new Error('Not today.')
    })
    const window = desk.windows.create({ route: '', width: 900, height: 600 })
    const page = await openPage(window.id)
    // Both nulls look alike in JSON; only place 0 is listed as absent. The handler therefore gets
    // undefined, null and "x", and its answer shows them as three different strings.
    page.report({ kind: 'ask', page: 1, call: 1, channel: 'count', args: [null, null, 'x'], absent: [0] })
    expect(await page.heard()).toEqual({ kind: 'event', channel: 'counted', args: [null, null], absent: [0] })
    expect(await page.heard()).toEqual({ kind: 'answer', call: 1, value: ['undefined', 'null', 'x'] })
    page.report({ kind: 'ask', page: 1, call: 2, channel: 'fail', args: [] })
    expect(await page.heard()).toEqual({ kind: 'failure', call: 2, message: 'Not today.' })
  })

  test('tells the core which page asks from what it has loaded there', async () => {
    desk.requests.handle('who', (page) => [page.url, page.window?.id])
    const catcher = desk.windows.create({ route: '', width: 9, height: 9, catcherPage: '<p>', panel: true })
    const page = await openPage(catcher.id)
    // The report claims another address in a field that it shouldn't have. The answer must still
    // name the catcher's markup, "<p>" encoded as a data address.
    page.report({ kind: 'ask', page: 1, call: 1, channel: 'who', args: [], url: `${origin}/page/index.html` })
    const { value } = await page.heard()
    expect(value).toEqual(['data:text/html;charset=utf-8,%3Cp%3E', catcher.id])
  })

  test('the browser that connects last gets the desk', async () => {
    const first = connect()
    await new Promise((open) => first.on('open', open))
    // The listener has to be there before the second browser connects, since that makes the server
    // close the first.
    const left = new Promise((done) => first.on('close', done))
    connect()
    expect(await left).toBe(4001)
  })

  test("ignores a browser that has lost the desk and doesn't know it yet", async () => {
    const first = connect()
    await new Promise((open) => first.on('open', open))
    // While paused, the first browser doesn't read the server's close message, so it believes that
    // it is still connected and can send.
    first.pause()
    const second = connect()
    await new Promise((open) => second.on('open', open))
    second.send('{"kind":"input","x":2,"y":2}')
    // Once this position has arrived, the server has surely replaced the first browser, so the
    // next message comes from one that has lost the desk.
    await vi.waitFor(() => expect(desk.screen.pointer()).toEqual({ x: 2, y: 2 }))
    first.send('{"kind":"input","x":1,"y":1}')
    first.resume()
    // The first browser confirms the close only after its late input, on the same connection. When
    // it has closed, the server has read that input, and the pointer can be checked.
    await new Promise((closed) => first.on('close', closed))
    expect(desk.screen.pointer()).toEqual({ x: 2, y: 2 })
  })
})
