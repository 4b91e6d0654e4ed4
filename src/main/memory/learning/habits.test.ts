import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { deleteMemory, saveMemory } from '../change-memories.ts'
import { listMemories, readMemory } from '../memories.ts'
import { refreshHabitMemories } from './habit-memories.ts'
import {
  meetingDefaults,
  recordActivity,
  recordContactsIn,
  recordReminderTime,
  recordSkillUsed,
  saveMeetingSetup,
  skillWasUsed,
} from './habits.ts'

useFreshHome()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 29, 15) }))
afterEach(() => void vi.useRealTimers())

const later = (ms = 1000) => vi.setSystemTime(Date.now() + ms)

function setUp(title: string, meetingType: 'general' | 'standup', language = 'en', times = 1) {
  for (let time = 0; time < times; time++) {
    later()
    saveMeetingSetup({ title, meetingType, language })
  }
}

const body = (name: string) => readMemory(name)?.body

test('the next meeting of a series is set up as the last three were', async () => {
  setUp('Weekly sync #12', 'standup', 'de', 2)
  expect(meetingDefaults('Weekly sync')).toBeNull()
  setUp('Weekly sync (Mar 3)', 'standup', 'zh')
  expect(meetingDefaults(' weekly sync ')).toEqual({ type: 'standup', times: 3 })
  setUp('Constructor', 'general', 'fr', 3)
  setUp('Budget', 'general', 'en', 2)
  await vi.waitFor(() => expect(body('habit-meeting-setup')).toContain('Constructor'))
  expect(body('habit-meeting-setup')).toBe(
    [
      'Same choice the last 3 times for each:',
      '- "Constructor": spoken language fr',
      '- "Weekly sync (Mar 3)": summary style Standup',
      'The setup step preselects these.',
    ].join('\n'),
  )
  setUp('Weekly sync', 'general', 'en')
  expect(meetingDefaults('Weekly sync')).toBeNull()
})

test('meetings without a title of their own or a language are ignored', () => {
  for (const title of ['Zoom meeting', 'Untitled meeting', '#12', '']) setUp(title, 'standup', 'en', 3)
  setUp('Sync', 'standup', '', 3)
  expect(() => readData('bot/habits.json')).toThrow('ENOENT')
})

test('keeps the last eight meetings of the latest sixty series', () => {
  for (let series = 0; series < 61; series++) setUp(`Sync ${'ab'.repeat(series + 1)}`, 'standup')
  setUp('Other', 'standup', 'en', 9)
  const { meetings } = JSON.parse(readData('bot/habits.json'))
  expect(Object.keys(meetings)).toHaveLength(60)
  expect(meetings).not.toHaveProperty('sync abab')
  expect(meetings.other.picks).toHaveLength(8)
})

test('learns the usual time of reminders, except those that ring within the hour', async () => {
  for (const minute of [20, 35, 40]) recordReminderTime(new Date(2026, 9, 30, 9, minute).getTime())
  for (const minutes of [1, 2, 10, 59]) recordReminderTime(Date.now() + minutes * 60_000)
  recordReminderTime(Number.NaN)
  await vi.waitFor(() => expect(body('habit-reminder-time')).toMatch(/^3 of the last 3 .* about 09:30\. /))
  expect(await listMemories()).toMatchObject([
    { description: 'Reminders usually sit at 09:30', type: 'preference', topic: 'ombrel', source: 'usage' },
  ])
})

test('remembers email addresses from short messages, but not from pasted texts or long lists', async () => {
  recordContactsIn('Send it to Ann,\nAnn.Lee@Kestrel.example.')
  recordContactsIn('a@b.io, c@d.io, e@f.io and g@h.io')
  recordContactsIn(`x@y.io ${'x'.repeat(400)}`)
  later()
  recordContactsIn('把合同发给ann.lee@kestrel.example，谢谢')
  recordContactsIn('And bo@kestrel.example')
  await vi.waitFor(() =>
    expect(body('contacts-from-chat')?.split('\n').sort()).toEqual([
      '- ann.lee@kestrel.example — said 2026-10-29 (2 times): "把合同发给ann.lee@kestrel.example，谢谢"',
      '- bo@kestrel.example — said 2026-10-29: "And bo@kestrel.example"',
    ]),
  )
})

test('keeps the words that tell whose an address is', async () => {
  const news =
    'The offer for the harbour went out on Friday, and the whole team is glad that it is done at last. '
  const joost = 'Joost van Dijk, who buys for Fennel from now on, has the address joost@fennel.example.'
  recordContactsIn(`${news}${joost} ${news}`)
  recordContactsIn('Ben Miller: ben@x.example')
  recordContactsIn('ben@x.example')
  await vi.waitFor(() => {
    expect(body('contacts-from-chat')).toContain(`: "${joost} `)
    expect(body('contacts-from-chat')).toContain('(2 times): "Ben Miller: ben@x.example"')
  })
})

test('knows which skills were used, even if several were used right after each other', () => {
  for (const skill of ['mail', 'apple-reminders', '']) recordSkillUsed(skill)
  expect(['mail', 'apple-reminders', '', 'toString'].filter(skillWasUsed)).toEqual([
    'mail',
    'apple-reminders',
  ])
})

const remindAt = async (hour: number, times = 20) => {
  for (let time = 0; time < times; time++) recordReminderTime(new Date(2026, 9, 30, hour).getTime())
  await refreshHabitMemories()
}

test('a deleted habit comes back when it has changed, unless the user deleted it', async () => {
  for (let use = 0; use < 40; use++) recordActivity()
  await remindAt(9)
  expect(body('habit-active-hours')).toContain('between 15:00 and 16:00')
  await deleteMemory('habit-reminder-time', 'gardener')
  await refreshHabitMemories()
  expect(body('habit-reminder-time')).toBeUndefined()
  await remindAt(10)
  expect(body('habit-reminder-time')).toContain('10:00')

  await deleteMemory('habit-reminder-time', 'user')
  await remindAt(11)
  expect(body('habit-reminder-time')).toBeUndefined()
  recordActivity()
  await refreshHabitMemories()
  expect(body('habit-active-hours')).toContain('41 chat messages')
})

test('a habit keeps a text from the user, but replaces one from the tidying at night', async () => {
  const reword = async (text: string, by: 'user' | 'gardener') => {
    const memory = readMemory('habit-reminder-time')!
    await saveMemory({ ...memory, body: text, by })
  }
  await remindAt(9)
  await reword('Likes nine.', 'gardener')
  await remindAt(10)
  expect(body('habit-reminder-time')).toContain('10:00')
  await reword('Never before noon.', 'user')
  await remindAt(11)
  expect(body('habit-reminder-time')).toBe('Never before noon.')
})

test('a habit that is deleted while it is being saved is not learned again', async () => {
  const remind = () => recordReminderTime(new Date(2026, 9, 30, 9).getTime())
  for (let time = 0; time < 20; time++) remind()
  const deletion = deleteMemory('habit-reminder-time', 'gardener')
  remind()
  await deletion
  await refreshHabitMemories()
  expect(body('habit-reminder-time')).toBeUndefined()
})

test('a habit keeps what the user wrote into its file', async () => {
  await remindAt(9)
  const file = 'memory/habit-reminder-time.md'
  const change = (from: RegExp, to: string) => writeData(file, readData(file).replace(from, to))
  change(/^type: .*$/m, 'type: routine\nexpires: 2027-01-01')
  await remindAt(10)
  expect(readMemory('habit-reminder-time')).toMatchObject({
    ...{ type: 'routine', expires: '2027-01-01' },
    description: 'Reminders usually sit at 10:00',
  })
  change(/^description: .*$/m, 'description: Never on Fridays')
  await remindAt(11)
  expect(body('habit-reminder-time')).toContain('10:00')
  change(/20 of .*/, 'Never before noon.')
  await remindAt(12)
  expect(body('habit-reminder-time')).toBe('Never before noon.')
})

test('wrong entries in the stored file are skipped, and the others are kept', () => {
  const pick = { type: 'sales', language: 'en', at: 1 }
  writeData('bot/habits.json', {
    meetings: { demo: { picks: [pick, pick, { type: 7 }, pick] }, bad: { title: 'Bad' }, worse: null },
    hours: 'many',
    reminders: [{ minute: 'nine' }, null],
    contacts: { 'a@b.io': { email: 'a@b.io' } },
    skillsUsed: ['mail'],
  })
  expect(meetingDefaults('Demo')).toEqual({ type: 'sales', language: 'en', times: 3 })
  recordActivity()
  expect(JSON.parse(readData('bot/habits.json'))).toMatchObject({
    meetings: { demo: { title: 'demo', picks: [pick, pick, pick] } },
    reminders: [],
    contacts: {},
    skillsUsed: {},
  })
})
