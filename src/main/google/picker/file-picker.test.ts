import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STAND_IN_RESOURCES, storeGoogleSession, testGateway } from '../../../../stand-ins/testing.ts'
import { createDesk, type Desk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { consoleLines } from '../../../testing/console-lines.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { filesToHandOver } from '../file-ids.ts'

const gateway = await testGateway()
Object.assign(process.env, gateway.environment)
afterAll(() => gateway.close())
useFreshHome()

// These modules read the addresses of Google when they are loaded, so the environment must be set before.
const { canPickFiles, pickGoogleFiles } = await import('./file-picker.ts')
const { pickerPage } = await import('./picker-page.ts')
const { useBundledClient } = await import('../client-choice.ts')
const { gwsConfigDir } = await import('../google-account.ts')

const FILE = '1HarborlinePilotOffer0000001'

let desk: Desk
let written: string[]
beforeEach(() => {
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  desk = createDesk()
  useDesktop(desk)
  written = consoleLines()
  useBundledClient()
  storeGoogleSession(gwsConfigDir(), 'maya@gmail.example')
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

/** Opens the picker and returns its link and its result. */
async function openPicker(signal = new AbortController().signal) {
  const result = pickGoogleFiles([FILE], signal)
  const link = await vi.waitFor(() => {
    expect(desk.seat.opened).toHaveLength(1)
    return desk.seat.opened[0]!
  })
  const post = (path: string, body?: string) => fetch(link + path, { method: 'POST', body })
  return { result, link, post }
}

test('the page gets the token once, and its first answer ends the picker', async () => {
  const { result, link, post } = await openPicker()
  const page = await (await fetch(link)).text()
  expect(page).toContain(`"ids":"${FILE}"`)
  expect(page).toContain('"email":"maya@gmail.example"')
  const { token } = (await (await post('/token')).json()) as { token: string }
  expect(token).toMatch(/^ya29\./)
  expect(page + link + written.join()).not.toContain(token)
  expect((await post('/token')).status).toBe(410)

  expect((await fetch(new URL('/pick/0', link))).status).toBe(404)
  const { port, pathname } = new URL(link)
  for (const host of ['evil.example', `localhost:${port}`, '127.0.0.1']) {
    const asked = request({ host: '127.0.0.1', port, path: pathname, headers: { host } }).end()
    const status = new Promise((resolve) =>
      asked.on('response', (reply) => resolve(text(reply).then(() => reply.statusCode))),
    )
    expect(await status).toBe(403)
  }

  expect((await post('/done', JSON.stringify({ picked: [FILE] }))).status).toBe(204)
  expect(await result).toEqual({ picked: [FILE] })
  await expect(fetch(link)).rejects.toThrow('fetch failed')
})

test.each([
  ['{"cancelled":true}', { cancelled: true }],
  ['{"picked":[]}', { cancelled: true }],
  ['{"error":"No key"}', { error: 'No key' }],
  ['[]', { error: 'unreadable picker result' }],
  [`{"picked":["${'a'.repeat(17_000)}"]}`, { error: 'unreadable picker result' }],
])('the page answers %.40s', async (body, expected) => {
  const { result, post } = await openPicker()
  await post('/done', body)
  expect(await result).toEqual(expected)
})

test('the picker closes with the turn that has opened it', async () => {
  const turn = new AbortController()
  const { result, link } = await openPicker(turn.signal)
  turn.abort()
  expect(await result).toEqual({ cancelled: true })
  await expect(fetch(link)).rejects.toThrow('fetch failed')
})

test('without a sign-in the picker fails, and a client of the user needs none', async () => {
  storeGoogleSession(gwsConfigDir(), '')
  expect(await pickGoogleFiles([FILE], new AbortController().signal)).toEqual({
    error: 'no access to the account',
  })
  expect(desk.seat.opened).toEqual([])
  expect(canPickFiles()).toBe(true)
  vi.stubEnv('OMBREL_RESOURCES', '/nowhere')
  expect(canPickFiles()).toBe(false)
})

test('no value can end the script of the page', () => {
  const page = pickerPage({
    language: 'zh',
    key: 'k',
    app: '1',
    ids: [FILE],
    email: '</script><b>',
    path: '/pick/1',
  })
  expect(page.match(/<\/script/g)).toHaveLength(2)
  expect(page).toContain('<title>允许 Ombrel 打开这个文件</title>')
})

const REFUSED = '{"reason":"bundled_no_access"}'
test.each<[answer: string, args: Record<string, unknown>, ids: string[]]>([
  [REFUSED, { params: { documentId: FILE } }, [FILE]],
  [REFUSED, { flags: { spreadsheet: FILE } }, [FILE]],
  [REFUSED, { file_id: FILE, url: `https://docs.google.com/document/d/${FILE}/edit?tab=t.0` }, [FILE]],
  [REFUSED, { url: `https://docs.google.com/spreadsheets/d/e/${FILE}/pub#gid=0` }, [FILE]],
  [REFUSED, { url: `https://drive.google.com/open?id=${FILE}` }, [FILE]],
  [REFUSED, { url: 'https://docs.google.com/about', file_id: 'short', params: { fileId: 7 } }, []],
  ['{"reason":"not_found"}', { file_id: FILE }, []],
  ['The file is gone', { file_id: FILE }, []],
  ['{"text":"Hello"}', { file_id: FILE }, []],
])('after %s for %j, the user can hand over %j', (answer, args, ids) => {
  expect(filesToHandOver(answer, args)).toEqual(ids)
})
