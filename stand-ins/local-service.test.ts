import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getUpcoming, setChosenCalendars, setSource } from '../src/main/calendar/upcoming.ts'
import { closeLocalSearch, startLocalSearch } from '../src/main/search/local-search.ts'
import { useBareDesktop } from '../src/testing/bare-desktop.ts'
import { useFreshHome } from '../src/testing/fresh-home.ts'
import { removeOwnFolder } from '../src/testing/own-folder.ts'
import { firstMeetingAt } from './local-service/skills/calendar.ts'
import {
  startLocalService,
  type TestGateway,
  type TestLocalService,
  testGateway,
  tokenOf,
} from './testing.ts'

useFreshHome()
useBareDesktop()

let gateway: TestGateway
let localService: TestLocalService
beforeEach(async () => {
  gateway = await testGateway()
  localService = await startLocalService({ gatewayUrl: gateway.url })
})
afterEach(async () => {
  await localService.stop()
  await gateway.close()
})

function ask(path: string, init: RequestInit = {}, token = localService.token) {
  return fetch(localService.url + path, { ...init, headers: { Authorization: `Bearer ${token}` } })
}

test('an account signs in, gets tokens that the gateway takes, and signs out', async () => {
  expect((await ask('/v1/me', {}, 'wrong')).status).toBe(401)
  expect((await ask('/v1/me')).status).toBe(401)

  const ended = tokenOf({ name: 'Maya', email: 'maya@northpine.example' }, -1000)
  const refresh_token = tokenOf()
  await ask('/v1/auth/session', { method: 'POST', body: JSON.stringify({ token: ended, refresh_token }) })
  expect(await (await ask('/v1/me')).json()).toMatchObject({
    signed_in: true,
    email: 'maya@northpine.example',
  })

  const { jwt } = (await (await ask('/v1/auth/jwt')).json()) as { jwt: string }
  const usage = (token: string) =>
    fetch(`${gateway.url}/v1/usage`, { headers: { Authorization: `Bearer ${token}` } })
  expect((await usage(ended)).status).toBe(401)
  expect((await usage(jwt)).status).toBe(200)

  expect(await (await ask('/v1/auth/logout', { method: 'POST' })).json()).toEqual({ accounts: 0 })
  expect((await ask('/v1/auth/jwt')).status).toBe(401)
})

test('a second local service for the same data folder ends the first', async () => {
  const second = await startLocalService()
  await expect(fetch(`${localService.url}/health`)).rejects.toThrow()
  expect((await fetch(`${second.url}/health`)).status).toBe(200)
  await second.stop()
})

test('a local service whose home folder is deleted during a meeting ends, and leaves nothing there', async () => {
  await localService.startMeeting({ title: 'Pilot' })
  removeOwnFolder(process.env.HOME!)
  await vi.waitFor(() => expect(() => process.kill(localService.pid, 0)).toThrow())
  expect(existsSync(process.env.HOME!)).toBe(false)
})

test('each scripted reply is used once, and every request is recorded', async () => {
  await gateway.next({ path: '/health', status: 503, text: 'busy' })
  await gateway.next({ path: '/health', does: 'reset' })
  expect((await fetch(`${gateway.url}/health`)).status).toBe(503)
  await expect(fetch(`${gateway.url}/health`)).rejects.toThrow()
  expect((await fetch(`${gateway.url}/health?t=1`)).status).toBe(200)
  expect(await gateway.asked('/health')).toHaveLength(3)
  expect((await fetch(`${gateway.url}/stand-in/asked`)).status).toBe(404)
})

test("a sample conversation is written into the meeting's folder, with captions, until the meeting is stopped", async () => {
  await localService.stop()
  localService = await startLocalService({ pace: 20 })
  const { session_id: id } = await localService.startMeeting({
    title: 'Pilot',
    language: 'en',
    wiki: 'work',
  })
  expect(await localService.startMeeting()).toEqual({ status: 'existing_session', session_id: id })

  const events = await ask(`/v1/note-taker/${id}/audio/events`)
  let heard = ''
  for await (const piece of events.body!.pipeThrough(new TextDecoderStream())) {
    heard += piece
    const isEnough = heard.includes('"interim"') && heard.includes('{"kind":"utterance","channel":0}')
    if (isEnough) await ask(`/v1/note-taker/${id}/audio/stop`, { method: 'POST' })
  }
  expect(heard.endsWith('data: {"kind":"stopped"}\n\n')).toBe(true)

  const data = join(process.env.HOME!, '.ombrel')
  const record = JSON.parse(readFileSync(join(data, 'data/note-taking', id, 'session.json'), 'utf8'))
  const ended_reason = expect.stringMatching(/^stop_requested_\d+s$/)
  expect(record).toMatchObject({ title: 'Pilot', status: 'closed', ended_reason })
  const page = readFileSync(join(data, 'wiki/work/raw/meetings', `${basename(id)}.md`), 'utf8')
  expect(page).toMatch(/## mic {2}_\(00:1\d – 00:\d\d\)_\n\nGood\. Then we need the scope/)
  expect(await (await ask('/v1/note-taker/audio/active')).json()).toEqual({ sessions: [] })
})

test('a test can speak in a meeting, and let the local service forget the meeting', async () => {
  await localService.stop()
  localService = await startLocalService({ conversation: 'none' })
  await localService.answerTool('start_session', { capture_mode: 'not_recording' })
  expect(await localService.startMeeting()).toEqual({ capture_mode: 'not_recording' })

  const { session_id: id } = await localService.startMeeting({ title: 'Quiet' })
  await localService.say('Hello there.', 'mic')
  await localService.loseMeeting()
  expect(await (await ask('/v1/note-taker/audio/active')).json()).toEqual({ sessions: [] })
  const folder = join(process.env.HOME!, '.ombrel/data/note-taking', id)
  expect(readFileSync(join(folder, 'transcript.md'), 'utf8')).toMatch(
    /^## mic {2}_\(.+\)_\n\nHello there\.\n\n$/,
  )
  expect(JSON.parse(readFileSync(join(folder, 'session.json'), 'utf8')).status).toBe('recording')
})

test('a connected AI application can search and read the pages and past meetings, but no mail', async () => {
  await localService.stop()
  localService = await startLocalService({ conversation: 'none' })
  const call = async (name: string, args = {}) => {
    const body = JSON.stringify({ id: 1, method: 'tools/call', params: { name, arguments: args } })
    const { result } = (await (await ask('/mcp', { method: 'POST', body })).json()) as {
      result: { content: { text: string }[] }
    }
    return result.content[0]!.text
  }
  await localService.startMeeting({ title: 'Harborline pilot' })
  await localService.say('The pilot costs 4,000 euros.', 'mic')
  await localService.endMeeting('manual')
  const { meetings } = JSON.parse(await call('note-taker__past_meetings', { query: 'harbor' }))
  expect(meetings).toMatchObject([{ title: 'Harborline pilot', status: 'closed' }])
  const [{ session_id }] = meetings
  expect(await call('note-taker__get_session', { session_id })).toContain('The pilot costs')

  writeFileSync(
    join(process.env.HOME!, '.ombrel/wiki/work/raw/meetings/mail.md'),
    '---\ntitle: Mail\nquotesMail: true\n---\nPrivate',
  )
  const { pages } = JSON.parse(await call('wiki__list_pages'))
  expect(pages).toEqual([{ wiki: 'work', relPath: `raw/meetings/${basename(session_id)}.md` }])
  expect(await call('wiki__read_page', pages[0])).toContain('# Harborline pilot')
  for (const relPath of ['raw/meetings/mail.md', '../../../desktop-settings.json'])
    expect(await call('wiki__read_page', { wiki: 'work', relPath })).toContain('no such page')

  expect(await call('wiki__search', { query: 'pilot' })).toContain("Ombrel isn't running")
  await startLocalSearch()
  expect(await call('wiki__search', { query: 'pilot' })).toContain('"title":"Harborline pilot"')
  closeLocalSearch()
})

test('a dictation is transcribed while it is spoken, but is refused during a meeting', async () => {
  await localService.stop()
  // At this pace, the stream is open before the last sentence ends, even on a busy machine.
  localService = await startLocalService({ pace: 10 })
  const post = async (path: string, body: unknown) =>
    (await ask(path, { method: 'POST', body: JSON.stringify(body) })).json() as Promise<
      Record<string, string>
    >
  const { session_id } = await post('/v1/dictation/start', { language: 'en' })
  const events = await ask('/v1/dictation/stream')
  expect(await post('/v1/dictation/start', {})).toEqual({ error: 'dictation_active' })
  await wait(1500)
  const { full_text } = await post('/v1/dictation/stop', { session_id })
  expect(full_text).toMatch(/^Um, when does .* Saturdays\?$/)
  expect(await events.text()).toContain(`"full_text":"${full_text}"}`)

  await localService.startMeeting()
  expect(await post('/v1/dictation/start', {})).toEqual({ error: 'meeting_active' })
})

test('the meeting that is on at the first look into the calendar stays at its time for the day', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 4, 9, 40) })
  try {
    expect(firstMeetingAt()).toBe(9.5 * 60)
    vi.setSystemTime(new Date(2027, 0, 4, 15, 10))
    expect(firstMeetingAt()).toBe(9.5 * 60)
    vi.setSystemTime(new Date(2027, 0, 5, 8, 10))
    expect(firstMeetingAt()).toBe(8 * 60)
  } finally {
    vi.useRealTimers()
  }
})

test('Google Calendar has the same events as Apple Calendar, and a second calendar of the team', async () => {
  const read = async () =>
    (await getUpcoming()).events.map(({ title, calendarName }) => [title, calendarName])
  setSource('apple')
  const own = await read()
  expect(own).toContainEqual(['Dentist', undefined])
  setSource('google')
  expect(await read()).toEqual(own)

  expect(await setChosenCalendars(['team@northpine.example'])).toMatchObject([
    { primary: true },
    { on: true },
  ])
  const all = await read()
  expect(all).toHaveLength(own.length + 2)
  expect(all).toContainEqual(['Team breakfast', 'Northpine team'])
})
