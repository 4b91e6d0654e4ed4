import { expect, test } from 'vitest'
import { isPlainReminder } from '../../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { isWeeklyRecap } from '../../chat/weekly-recaps.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { EVENING_PREVIEW, MORNING_BRIEF, WEEKLY_RECAP } from './routine-instructions.ts'
import { BY_USER, updateSchedule } from './schedule-changes.ts'
import { createSchedule, deleteSchedule, findSchedule, listSchedules } from './schedules.ts'
import { seedStarterRoutines, translateStarterRoutines } from './starter-routines.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

const own = (title: string) =>
  createSchedule({
    title,
    instruction: 'Mine',
    spec: { kind: 'daily', hh: 7, mm: 0 },
    origin: 'user',
    quotesOthers: false,
  })

test('a new user begins with three routines, and deleted ones do not come back', () => {
  seedStarterRoutines()
  // The whole instruction must fit, since its end says when to report nothing.
  expect(listSchedules().map(({ title, instruction, spec }) => [title, instruction, spec])).toEqual(
    expect.arrayContaining([
      ['Morning brief', MORNING_BRIEF.en, { kind: 'daily', hh: 9, mm: 30 }],
      ['Evening preview', EVENING_PREVIEW.en, { kind: 'daily', hh: 18, mm: 30 }],
      ['Weekly recap', WEEKLY_RECAP.en, { kind: 'weekly', dow: 5, hh: 17, mm: 0 }],
    ]),
  )
  expect(listSchedules().map(({ runner }) => runner)).toEqual(['ombrel', 'ombrel', 'ombrel'])
  deleteSchedule(findSchedule('Evening preview')!.id)
  updateSchedule(findSchedule('Weekly recap')!.id, { runner: null }, BY_USER)
  seedStarterRoutines()
  expect(listSchedules()).toHaveLength(2)
  expect(findSchedule('Weekly recap')!.runner).toBeUndefined()
})

test('the routines are written in the language of the interface', () => {
  changeSettings({ uiLanguage: 'zh' })
  seedStarterRoutines()
  const all = listSchedules()
  expect(all.map(({ title }) => title).sort()).toEqual(['早间简报', '晚间预览', '每周回顾'])
  // What they write is kept week by week, and none is taken for a mere reminder.
  expect(all.filter(({ title }) => isWeeklyRecap(title))).toMatchObject([{ instruction: WEEKLY_RECAP.zh }])
  expect(all.filter(({ instruction }) => isPlainReminder(instruction))).toEqual([])
})

test('the routines follow the language of the interface until the user rewords them', () => {
  seedStarterRoutines()
  updateSchedule(findSchedule('Evening preview')!.id, { instruction: 'Only my calendar.' }, BY_USER)
  changeSettings({ uiLanguage: 'zh' })
  translateStarterRoutines()
  const texts = listSchedules().map(({ title, instruction }) => [title, instruction])
  expect(texts.sort()).toEqual([
    ['Evening preview', 'Only my calendar.'],
    ['早间简报', MORNING_BRIEF.zh],
    ['每周回顾', WEEKLY_RECAP.zh],
  ])
})

test('the brief of an earlier version tells of a trip once it is new', () => {
  seedStarterRoutines()
  const now = MORNING_BRIEF.en
  const [from, to] = [now.indexOf('Tell me of a trip'), now.indexOf('\n3.')]
  const earlier =
    "So that I don't read of a trip every morning, tell me of it only when I leave in exactly 6 days or within 48 hours: look up the weather there for those dates, and add one line on what to pack."
  const { id } = findSchedule('Morning brief')!
  updateSchedule(id, { instruction: now.slice(0, from) + earlier + now.slice(to) }, BY_USER)
  seedStarterRoutines()
  expect(findSchedule(id)?.instruction).toBe(now)
})

test('routines that the user has changed stay when the record of their creation is damaged', () => {
  seedStarterRoutines()
  const { id } = findSchedule('Morning brief')!
  updateSchedule(id, { instruction: 'Mine' }, BY_USER)
  deleteSchedule(findSchedule('Evening preview')!.id)
  writeData('bot/seeded.json', '{"defaultRoutines": tr')
  seedStarterRoutines()
  expect(findSchedule(id)?.instruction).toBe('Mine')
  expect(listSchedules()).toHaveLength(2)
})

test.each([
  ['the mail digest', ['Morning email digest'], {}, {}, ['Evening preview', 'Morning brief', 'Weekly recap']],
  ['a deleted digest', ['Rent'], { defaultRoutines: true }, {}, ['Evening preview', 'Rent', 'Weekly recap']],
  [
    'a deleted digest, noted in the settings',
    ['Rent'],
    {},
    { defaultRoutinesSeeded: true },
    ['Evening preview', 'Rent', 'Weekly recap'],
  ],
  [
    'all routines, noted in the settings',
    ['Morning brief'],
    {},
    { defaultRoutinesSeeded: true, secretaryRoutinesSeeded: true },
    ['Morning brief'],
  ],
  [
    'routines of another account',
    [],
    {},
    { defaultRoutinesSeeded: true, secretaryRoutinesSeeded: true },
    ['Evening preview', 'Morning brief', 'Weekly recap'],
  ],
])('an earlier version left %s', (_, titles, seeded, settings, after) => {
  const [first] = titles.map(own)
  writeData('bot/seeded.json', seeded)
  writeData('desktop-settings.json', settings)
  seedStarterRoutines()
  expect(
    listSchedules()
      .map(({ title }) => title)
      .sort(),
  ).toEqual(after)
  // The routine keeps the time that the user has chosen.
  if (first)
    expect(listSchedules()).toContainEqual(expect.objectContaining({ id: first.id, spec: first.spec }))
  seedStarterRoutines()
  expect(listSchedules()).toHaveLength(after.length)
})
