import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { localDateStamp } from '../../shared/text.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { readData, storeMeeting } from '../../testing/stored-meeting.ts'
import { changeSettings } from '../foundation/settings.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { findEventOfRecording } from './event-of-recording.ts'
import { getUpcoming, setSource } from './upcoming.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()

const id = '2026-10-08/10-00-00_sync'
const MINUTE_MS = 60_000
const from = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString()
const on = (uid: string, title: string) => ({ uid, title, start_date: from(-1), end_date: from(30) })
const bo = { display_name: 'Bo', email: 'Bo@a.example', participation_status: 'accepted' }

/** Plays the Mac's calendar with these events and invitees. `meanwhile` happens when it is asked for the invitees. */
function playCalendar(events: object[], attendees: Record<string, unknown>, meanwhile = () => {}): void {
  answer('POST /mcp', ({ body }) => {
    const { tool_name, arguments: asked } = JSON.parse(body).params.arguments
    if (tool_name === 'list_attendees') meanwhile()
    const result = tool_name === 'list_upcoming' ? events : { attendees: attendees[asked.event_uid] }
    return { body: { result: { content: [{ type: 'text', text: JSON.stringify(result) }] } } }
  })
}

beforeEach(() => {
  setSource('apple')
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u', email: 'Me@a.example' } })
})

test('a recording without a title gets that of its event, and its invitees are stored', async () => {
  storeMeeting(id, { title: 'Zoom meeting' })
  const attendees = [
    { display_name: 'me@a.example', email: 'ME@a.example' },
    bo,
    { display_name: 'Cy', email: 'cy@intranet', participation_status: 'Declined' },
    { display_name: 'Lotus', email: 'lotus@a.example' },
    { display_name: 'Blue room', email: 'c_1@resource.calendar.google.com' },
    { display_name: ' ', email: '' },
  ]
  playCalendar([{ ...on('e1', 'x'.repeat(200)), location: 'Lotus; Blue room' }], { e1: attendees })
  await findEventOfRecording(id, 'Zoom meeting')
  expect(readSession(folderForId(id))?.title).toBe('x'.repeat(120))
  expect(JSON.parse(readData(`data/note-taking/${id}/invite.json`))).toMatchObject({
    eventId: 'e1',
    invitees: [
      { name: '', email: 'me@a.example', self: true },
      { name: 'Bo', email: 'bo@a.example' },
      { name: 'Cy', email: 'cy@intranet', declined: true },
      { name: 'Lotus', email: 'lotus@a.example', resource: true },
      { name: 'Blue room', email: 'c_1@resource.calendar.google.com', resource: true },
    ],
  })
})

test('the user is recognised by name when they are invited by another address', async () => {
  changeSettings({ whoIsSpeaking: { selfName: 'Mia Lind' } })
  const mia = { display_name: 'Mia Lind', email: 'mia@work.example' }
  for (const [others, isSelf] of [
    [[bo], true],
    [[bo, { ...mia, email: 'other.mia@work.example' }], undefined],
  ] as const) {
    storeMeeting(id, { title: 'Sync' })
    playCalendar([on('e1', 'Sync')], { e1: [mia, ...others] })
    await findEventOfRecording(id, 'Sync')
    const { invitees } = JSON.parse(readData(`data/note-taking/${id}/invite.json`))
    expect(invitees[0]).toEqual({
      name: 'Mia Lind',
      email: 'mia@work.example',
      ...(isSelf && { self: true }),
    })
  }
})

test('a title that the user enters while the calendar is being asked stays', async () => {
  storeMeeting(id, { title: 'Meeting' })
  playCalendar([on('e1', 'Design sync')], { e1: [bo] }, () => storeMeeting(id, { title: 'Budget with Bo' }))
  await findEventOfRecording(id, 'Meeting')
  expect(readSession(folderForId(id))?.title).toBe('Budget with Bo')
  expect(readData(`data/note-taking/${id}/invite.json`)).toContain('bo@a.example')
})

test.each<[string, string, reason: string | undefined, title: string, isTaken: boolean]>([
  ['the user has ended its recording', 'e1', 'stop_requested_2s', 'Untitled meeting', false],
  ['a call begins after that', 'e1', 'stop_requested_2s', 'Zoom meeting', false],
  ['it is also in another calendar', 'copy', 'stop_requested_2s', 'Untitled meeting', false],
  ['the user records its second part', 'e1', 'stop_requested_2s', 'client', true],
  ['its recording broke off', 'e1', 'daemon_lost', 'Untitled meeting', true],
  ['its recording ended with the computer', 'e1', 'daemon_shutdown', 'Untitled meeting', true],
])('whether an event is taken by another recording when %s', async (_, uid, reason, title, isTaken) => {
  const event = on('e1', 'Client')
  const today = localDateStamp()
  playCalendar([event], { e1: [bo] })
  const first = `${today}/00-00-00_client`
  storeMeeting(first, { title: 'Client' })
  await findEventOfRecording(first, 'Client')
  storeMeeting(first, { title: 'Client', status: 'closed', ended_reason: reason })

  playCalendar([{ ...event, uid }], { [uid]: [bo] })
  await getUpcoming(true)
  const second = `${today}/00-30-00_second`
  storeMeeting(second, { title })
  await findEventOfRecording(second, title)
  expect(existsSync(join(folderForId(second), 'invite.json'))).toBe(isTaken)
})

test('an event that is in two calendars is listed once, and a stranger’s copy doesn’t take its place', async () => {
  const eve = { display_name: 'Eve', email: 'eve@x.example' }
  const me = { email: 'me@a.example', participation_status: 'pending' }
  const crowd = Array.from({ length: 70 }, (_, number) => ({ email: `p${number}@a.example` }))
  const accepted = { ...me, participation_status: 'accepted' }
  const copies = [on('stranger', 'Sync'), { ...on('real', 'Sync') }]
  copies[1]!.start_date = copies[0]!.start_date
  playCalendar(copies, { stranger: [eve, me], real: [bo, ...crowd, accepted] })
  expect((await getUpcoming(true)).events).toHaveLength(1)
  storeMeeting(id, { title: 'Sync' })
  await findEventOfRecording(id, 'Sync')
  const { eventId, invitees } = JSON.parse(readData(`data/note-taking/${id}/invite.json`))
  expect([eventId, invitees.length]).toEqual(['real', 60])
})

test('only a few events are asked for their invitees, and a deleted meeting doesn’t come back', async () => {
  playCalendar(
    Array.from({ length: 6 }, (_, number) => on(`e${number}`, `Event ${number}`)),
    { e3: [bo], e4: [bo] },
  )
  await findEventOfRecording(id, 'Event 4')
  expect(requests.filter(({ body }) => body.includes('list_attendees'))).toHaveLength(4)
  expect(existsSync(`${homedir()}/.ombrel/data/note-taking`)).toBe(false)
})
