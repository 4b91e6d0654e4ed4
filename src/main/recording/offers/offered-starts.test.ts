import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { beforeEach, expect, test } from 'vitest'
import { createDesk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import type { BannerPayload } from '../../../shared/contract/banner.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { readData, storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { quickRecord } from '../../app/quick-record.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { meetingDefaults } from '../../memory/learning/habits.ts'
import { closeBanner, getBannerPayload, isBannerVisible, showBanner } from '../../windows/banner-window.ts'
import { hideLiveWindow, isLiveWindowVisible } from '../../windows/live-window.ts'
import { pendingStart } from '../pending-start.ts'
import { recorder } from '../recorder.ts'
import { startRecording } from '../start-stop.ts'
import { recordEvent, startFromBanner } from './offered-starts.ts'

useFreshHome()
useLocalPrograms()

const desk = createDesk()
useDesktop(desk)
const STARTED = '2026-10-02/10-00-00_meeting'

beforeEach(() => {
  closeBanner()
  desk.seat.opened.splice(0)
  recorder.end(STARTED)
  mkdirSync(`${homedir()}/.ombrel/data`, { recursive: true })
  writeData('bot/settings.json', { consentAcknowledged: true })
  writeData('desktop-settings.json', { defaultLanguage: 'de' })
  answer('GET /health', {})
  answerStart({ session_id: STARTED })
})

function answerStart(started: object): void {
  const content = [{ type: 'text', text: JSON.stringify(started) }]
  answer('POST /mcp', { body: { result: { content } } })
}

const starts = () =>
  requests
    .filter(({ route }) => route === 'POST /mcp')
    .map(({ body }) => JSON.parse(body).params.arguments.arguments)
const event: BannerPayload & { kind: 'calendar' } = {
  kind: 'calendar',
  startsAt: 0,
  title: 'Pilot',
  participants: [],
  meetingUrl: 'https://meet.example/a',
}

test('the recording of a call that was offered is named after its application, and ends all other offers', async () => {
  showBanner(event)
  showBanner({ kind: 'meeting', app: 'Zoom' })
  expect(await startFromBanner()).toEqual({ ok: true })
  expect(starts()).toMatchObject([{ title: 'Zoom meeting', language: 'de' }])
  expect(getBannerPayload()).toEqual({ kind: 'meeting', app: '' })
})

test.each([
  [50, { title: 'Pilot', language: 'fr' }],
  [120, { title: 'Meeting', language: 'de' }],
])('%i minutes after a recording ended by itself, the next one begins as %o', async (minutes, begun) => {
  const meetingId = '2026-10-02/08-00-00_pilot'
  storeMeeting(meetingId, { title: 'Pilot', language: 'fr' })
  showBanner({ kind: 'ended', meetingId, title: 'Pilot', endedAt: Date.now() - minutes * 60_000 })
  expect(await startFromBanner()).toEqual({ ok: true })
  expect(starts()).toMatchObject([begun])
})

test('a click that arrives after a reminder has covered the offer starts nothing', async () => {
  showBanner(event)
  showBanner({ kind: 'reminder', title: 'Tea', text: 'Reminder: Tea', at: 0 })
  expect(await startFromBanner()).toEqual({ ok: false, cancelled: true })
  expect([starts(), isBannerVisible()]).toEqual([[], true])
})

test('an event’s call is opened and recorded; while another recording runs, it is only opened', async () => {
  showBanner(event)
  expect(await startFromBanner()).toEqual({ ok: true })
  showBanner({ ...event, meetingUrl: 'file:///etc/passwd' })
  expect(await startFromBanner()).toEqual({ ok: false, cancelled: true })
  expect(isLiveWindowVisible()).toBe(true)
  showBanner({ kind: 'meeting', app: 'Zoom' })
  expect(await startFromBanner()).toEqual({ ok: false, cancelled: true })
  expect(getBannerPayload()).toEqual({ kind: 'meeting', app: '' })
  expect(await recordEvent(event)).toMatchObject({
    ok: false,
    error: expect.stringContaining('already recording'),
  })
  expect(desk.seat.opened).toEqual([event.meetingUrl])
  expect(starts()).toHaveLength(1)

  recorder.end(STARTED)
  expect(await recordEvent({ title: '(No title)' })).toEqual({ ok: true })
  expect(starts()[1].title).toBe('Meeting')
})

test('an event is recorded with the settings that the user chose for the last three meetings of its series', async () => {
  storeMeeting(STARTED)
  for (let week = 1; week < 4; week++) {
    await startRecording({ title: `Pilot ${week}`, language: 'fr', meetingType: 'sales', source: 'setup' })
    recorder.end(STARTED)
    await recordEvent({ title: 'Review' })
    recorder.end(STARTED)
  }
  writeData(`data/note-taking/${STARTED}/meeting-type.json`, '')
  await recordEvent(event)
  expect(starts().at(-1)).toMatchObject({ title: 'Pilot', language: 'fr' })
  expect(readData(`data/note-taking/${STARTED}/meeting-type.json`)).toBe('{"type":"sales"}')
  // The user did not choose the settings of these recordings, so they aren't a habit.
  expect(meetingDefaults('Review')).toBeNull()
})

test('when a recording could not start, the banner comes back, and another attempt doesn’t open the call again', async () => {
  answerStart({ error: 'No disk.' })
  showBanner(event)
  desk.seat.openPage(desk.windows.all().find(({ options }) => options.route === 'banner')!)
  expect(await startFromBanner()).toEqual({ ok: false, error: "Couldn't start: No disk." })
  expect(isBannerVisible()).toBe(true)
  expect(getBannerPayload()).toEqual(event)
  expect(await recordEvent(event)).toEqual({ ok: false, error: "Couldn't start: No disk." })
  answerStart({ session_id: STARTED })
  expect(await startFromBanner()).toEqual({ ok: true })
  expect(desk.seat.opened).toEqual([event.meetingUrl])

  recorder.end(STARTED)
  await recordEvent(event)
  expect(desk.seat.opened).toEqual([event.meetingUrl, event.meetingUrl])
})

test('Control+M starts only one recording, and then opens its live window', async () => {
  await Promise.all([quickRecord(), quickRecord()])
  expect(starts()).toMatchObject([{ title: 'Untitled meeting', language: 'de' }])
  hideLiveWindow()
  await quickRecord()
  expect(isLiveWindowVisible()).toBe(true)
  expect(starts()).toHaveLength(1)
})

test('no recording begins while the account changes', async () => {
  setRunningWork({ isAccountChanging: true })
  expect(await recordEvent(event)).toMatchObject({ error: expect.stringContaining('changing accounts') })
  setRunningWork({ isAccountChanging: false })
  expect(starts()).toEqual([])
})

test('after a shortcut, the live window says why nothing can be recorded', async () => {
  answer('GET /health', { status: 503 })
  await expect(startRecording({ title: 'Pilot', source: 'setup' })).rejects.toThrow('background service')
  expect(pendingStart()).toBeNull()
  await quickRecord()
  expect(pendingStart()?.error).toContain('background service')
  expect(isLiveWindowVisible()).toBe(true)
  answer('GET /health', {})
  setRunningWork({ isAccountChanging: true })
  await quickRecord()
  setRunningWork({ isAccountChanging: false })
  expect(pendingStart()?.error).toContain('changing accounts')
  expect(starts()).toEqual([])
})
