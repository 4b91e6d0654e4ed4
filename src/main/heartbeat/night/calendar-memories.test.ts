import { rmSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dayOf } from '../../../shared/dates/days.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { setSource } from '../../calendar/upcoming.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { deleteMemory, saveMemory } from '../../memory/change-memories.ts'
import { loadMemories, readMemory } from '../../memory/memories.ts'
import { tidyMemories } from '../../memory/upkeep.ts'
import { harvestCalendarMemories } from './calendar-memories.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true } })
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-09-28T03:00'), toFake: ['Date'] })
  vi.spyOn(console, 'log').mockReturnValue()
  setSource('apple')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Plays the Mac's calendar with the same meeting on some days. */
function plan(title: string, days: string[], time = '14:00'): void {
  const events = days.map((day) => ({
    ...{ uid: `${title} ${day}`, title, start_date: `${day}T${time}:00`, end_date: `${day}T${time}:30` },
  }))
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u', email: 'me@a.example' } })
  answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: JSON.stringify(events) }] } } })
}

const WEDNESDAYS = ['2026-09-30', '2026-10-07', '2026-10-14', '2026-10-21', '2026-10-28']
const SYNC = 'rhythm-design-sync-wed-1400'
const names = async () => (await loadMemories()).map(({ name }) => name)

test('a memory follows the calendar until somebody else changes it', async () => {
  plan('Design sync', WEDNESDAYS.slice(0, 2))
  expect(await harvestCalendarMemories()).toBe(1)
  expect(await harvestCalendarMemories()).toBe(0)
  expect(readMemory(SYNC)).toMatchObject({ source: 'calendar', expires: '2026-10-28' })

  const aliases = ['design sync', 'drawings']
  await saveMemory({ ...readMemory(SYNC)!, type: 'commitment', topic: 'life', aliases, by: 'user' })
  plan('Design sync', WEDNESDAYS.slice(0, 3))
  expect(await harvestCalendarMemories()).toBe(1)
  const kept = { type: 'commitment', topic: 'life', aliases }
  expect(readMemory(SYNC)).toMatchObject({ ...kept, body: expect.stringContaining('3 times') })

  await saveMemory({ ...readMemory(SYNC)!, body: 'Bring the drawings.', by: 'user' })
  plan('Design sync', WEDNESDAYS.slice(0, 4))
  await harvestCalendarMemories()
  expect(readMemory(SYNC)).toMatchObject({ body: 'Bring the drawings.', expires: '2026-11-11' })

  await saveMemory({ ...readMemory(SYNC)!, expires: undefined, by: 'user' })
  plan('Design sync', WEDNESDAYS)
  expect(await harvestCalendarMemories()).toBe(0)
  expect(readMemory(SYNC)?.expires).toBeUndefined()
})

test('a memory follows the calendar although Ombrel ended before it recorded that it had written it', async () => {
  plan('Design sync', WEDNESDAYS.slice(0, 2))
  await harvestCalendarMemories()
  rmSync(dataPath('bot/calendar-memory.json'))
  plan('Design sync', WEDNESDAYS.slice(0, 3))
  await harvestCalendarMemories()
  expect(readMemory(SYNC)?.body).toContain('3 times')

  rmSync(dataPath('bot/calendar-memory.json'))
  writeData(`memory/${SYNC}.md`, 'Bring the drawings.')
  plan('Design sync', WEDNESDAYS.slice(0, 4))
  await harvestCalendarMemories()
  expect(readMemory(SYNC)?.body).toBe('Bring the drawings.')
})

test("in the Mac's calendar, too, an invitation that the user has not answered makes no link the usual one, and is not remembered", async () => {
  const link = { url: 'https://us02web.zoom.us/j/1' }
  const events = ['Sync', 'Offer'].flatMap((title) =>
    WEDNESDAYS.slice(0, 4).map((day) => ({ uid: title, title, start_date: `${day}T14:00:00`, ...link })),
  )
  const deadline = { uid: 'd', title: 'Deadline of Eve', start_date: `${WEDNESDAYS[1]}T10:00:00` }
  let answered = 'pending'
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u', email: 'me@a.example' } })
  answer('POST /mcp', ({ body }) => {
    const attendees = [
      { email: 'me@a.example', participation_status: answered },
      { email: 'eve@x.example', participation_status: 'accepted' },
    ]
    const isForPeople = JSON.parse(body).params.arguments.tool_name === 'list_attendees'
    const text = JSON.stringify(isForPeople ? { attendees } : [...events, deadline])
    return { body: { result: { content: [{ type: 'text', text }] } } }
  })
  await harvestCalendarMemories()
  expect(await names()).toEqual([])
  answered = 'accepted'
  await harvestCalendarMemories()
  const remembered = ['usual-meeting-link', expect.stringMatching(/^date-.*deadline/)]
  expect(await names()).toEqual(expect.arrayContaining(remembered))
})

test('a memory that the user has written gets neither another text nor an end', async () => {
  await saveMemory({ name: SYNC, body: 'I lead this one.', by: 'user' })
  const before = readMemory(SYNC)
  plan('Design sync', WEDNESDAYS)
  expect(await harvestCalendarMemories()).toBe(0)
  expect(readMemory(SYNC)).toEqual(before)
})

test('a memory that was deleted stays away, and one that has expired comes back', async () => {
  plan('Design sync', WEDNESDAYS)
  await harvestCalendarMemories()
  vi.setSystemTime(new Date('2026-11-25T03:00'))
  await tidyMemories()
  expect(await names()).toEqual([])
  plan('Design sync', ['2026-12-02', '2026-12-09'])
  expect(await harvestCalendarMemories()).toBe(1)

  await deleteMemory(SYNC, 'gardener')
  plan('Design sync', ['2026-12-02', '2026-12-09', '2026-12-16'])
  expect(await harvestCalendarMemories()).toBe(0)
  expect(await names()).toEqual([])
})

test('a meeting that moves to another time leaves no second memory, unless the user has changed the first', async () => {
  plan('Design sync', WEDNESDAYS, '14:00')
  await harvestCalendarMemories()
  plan('Design sync', WEDNESDAYS, '08:00')
  await harvestCalendarMemories()
  expect(await names()).toEqual(['rhythm-design-sync-wed-0800'])

  await saveMemory({ ...readMemory('rhythm-design-sync-wed-0800')!, body: 'Mine', by: 'user' })
  plan('Design sync', WEDNESDAYS, '14:00')
  await harvestCalendarMemories()
  expect((await names()).sort()).toEqual(['rhythm-design-sync-wed-0800', SYNC])
})

test('a date that is moved or called off is not remembered any more, unless the user has changed its memory', async () => {
  plan('Flight to Rome', ['2026-10-08'])
  await harvestCalendarMemories()
  plan('Flight to Rome', ['2026-10-09'])
  await harvestCalendarMemories()
  expect(await names()).toEqual(['date-2026-10-09-flight-to-rome'])
  answer('POST /mcp', { status: 500 })
  await harvestCalendarMemories()
  expect(await names()).toHaveLength(1)
  await saveMemory({ ...readMemory('date-2026-10-09-flight-to-rome')!, body: 'With Bo', by: 'user' })
  plan('Lunch', ['2026-10-09'])
  await harvestCalendarMemories()
  expect(await names()).toHaveLength(1)
})

test('a memory that the user has deleted does not come back when its meeting moves', async () => {
  plan('Design sync', WEDNESDAYS)
  await harvestCalendarMemories()
  await deleteMemory(SYNC, 'user')
  for (const time of ['15:00', '13:00']) {
    plan('Design sync', WEDNESDAYS, time)
    expect(await harvestCalendarMemories()).toBe(0)
  }
  const thursdays = WEDNESDAYS.map((day) => dayOf(Date.parse(day) + 36 * 3_600_000))
  plan('Design sync', thursdays, '13:00')
  expect(await harvestCalendarMemories()).toBe(0)
  plan('Design sync', [...thursdays, '2026-10-02', '2026-10-09'], '13:00')
  expect(await harvestCalendarMemories()).toBe(1)
  expect(await names()).toEqual(['rhythm-design-sync-fri-1300'])

  plan('去罗马的航班', ['2026-10-08'])
  await harvestCalendarMemories()
  const flight = (await names()).find((name) => name.startsWith('date-'))!
  rmSync(dataPath(`memory/${flight}.md`))
  for (const day of ['2026-10-09', '2026-10-12']) {
    plan('去罗马的航班', [day])
    expect(await harvestCalendarMemories()).toBe(0)
  }
  plan('去巴黎的航班', ['2026-10-09'])
  expect(await harvestCalendarMemories()).toBe(1)
})

test('a colleague has one memory, under whichever name and address they are invited', async () => {
  const invite = async (...attendees: string[]) => {
    const events = WEDNESDAYS.map((day) => ({
      ...{ uid: day, title: 'Sync', start_date: `${day}T14:00:00`, end_date: `${day}T15:00:00`, attendees },
    }))
    answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: JSON.stringify(events) }] } } })
    await harvestCalendarMemories()
    return (await names()).filter((name) => !name.startsWith('rhythm-')).sort()
  }
  await saveMemory({ name: 'bo-berg', type: 'person', body: 'My brother', by: 'user' })
  expect(await invite('Ann Lee <ann@a.example>', 'Bo Berg')).toEqual(['bo-berg', 'person-ann-lee'])
  expect(await invite('ann@a.example', 'Bo Berg')).toEqual(['bo-berg', 'person-ann-lee'])
  expect(readMemory('bo-berg')?.body).toBe('My brother')
  await invite('bea@a.example')
  expect(await invite('Bea Ito <bea@a.example>')).toContain('person-bea')
  expect(readMemory('person-bea')).toMatchObject({ body: expect.stringContaining('**Bea Ito** is in 4') })
})
