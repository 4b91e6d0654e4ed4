/*
 * Runs accepted suggestions through the real scheduling and to-do code with a fixed clock, then
 * compares what was stored, what the card says and what was sent to Apple Reminders. Prepared
 * answers on two local routes provide the running session and the result of the skill call. Each
 * case changes a few fields of one base suggestion, and small helpers turn the stored items into
 * short strings.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LiveActionSuggestion } from '../../../shared/contract/live-actions.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { reminderText } from '../../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { listSchedules } from '../../tasks/schedules/schedules.ts'
import { listTodos } from '../../tasks/todos.ts'
import { runLiveAction } from './run-action.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

/** A Friday. */
const NOW = new Date(2026, 9, 9, 14, 0)
const SESSIONS = 'GET /v1/note-taker/audio/active'
const SKILLS = 'POST /mcp'

beforeEach(() => {
  // Only `Date` is faked. Real timers keep running, so requests to the local routes can still
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW })
  // Copies are made only on a Mac, so the platform is fixed whatever machine runs the tests.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  answer(SESSIONS, { body: { sessions: [{ session_id: 'a', title: 'Pilot' }] } })
  answer(SKILLS, { body: { result: { content: [{ type: 'text', text: '{"created":{}}' }] } } })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const run = (changes: Partial<LiveActionSuggestion>) =>
  runLiveAction({
    key: 'a',
    type: 'remind',
    title: 'Send Ines the plan',
    whenISO: '2026-10-12T09:00',
    missing: [],
    sourceText: '',
    owner: 'me',
    forMe: true,
    confidence: 1,
    uncertainTerms: [],
    speaker: 'You',
    ...changes,
  })

const reminders = () =>
  listSchedules().map(({ title, spec, origin }) => {
    // Checked wherever reminders are listed: they must be marked as coming from the model, not
    // from the user.
    expect(origin).toBe('model')
    // The Swedish format gives "2026-10-12 09:00:00", and the first 16 characters leave out the
    // seconds.
    return `${title} @ ${spec.kind === 'once' && new Date(spec.at).toLocaleString('sv').slice(0, 16)}`
  })
/** What the reminders say when they ring. */
const said = () => listSchedules().map(reminderText)
const todos = () => listTodos().map(({ text, origin = '' }) => `${text} (${origin})`)
/**
 * The inner arguments are those of `create_reminder`; the outer ones belong to the call that wraps
 * it.
 */
const copies = () =>
  requests
    .filter(({ route }) => route === SKILLS)
    .map(({ body }) => JSON.parse(body).params.arguments.arguments)

test('a reminder is set, on a Mac with a copy in Apple Reminders if the user wants that', async () => {
  expect(await run({})).toEqual({ ok: true, message: 'Reminder set · Mon 09:00 · also in Reminders' })
  expect(reminders()).toEqual(['Send Ines the plan @ 2026-10-12 09:00'])
  expect(copies()).toEqual([
    { name: 'Send Ines the plan', due_date: '2026-10-12T09:00', body: 'From an Ombrel meeting' },
  ])
  // A failed copy must not spoil the reminder: the result only loses its last part. The 19th is
  // more than seven days after the 9th, so the date is shown, and the Chinese title selects the
  // Chinese phrases.
  answer(SKILLS, { status: 500 })
  const later = await run({ title: '给林总发报价', whenISO: '2026-10-19T09:00' })
  expect(later.message).toBe('提醒已设 · 10月19日 周一 09:00')
  changeSettings({ whoIsSpeaking: { appleReminders: false } })
  expect((await run({})).message).toBe('Reminder set · Mon 09:00')
  changeSettings({ whoIsSpeaking: { appleReminders: true } })
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux')
  expect((await run({ title: 'Call Jonas' })).message).toBe('Reminder set · Mon 09:00')
  // The request answered with 500 counts as well; the last two runs sent none.
  expect(copies()).toHaveLength(2)
})

// The owner is looked at before the type, and the language follows the title. So the last case
// gets the Chinese follow-up wording.
test.each([
  [{}, 'Send Ines the plan (promised in a meeting)'],
  [
    { type: 'meeting' as const, title: 'Set up a call with Ines' },
    "Set up a call with Ines — send the calendar invite if you haven't",
  ],
  [
    { owner: 'other' as const, title: 'Send the offer', speaker: 'Ines' },
    "Follow up with Ines: Send the offer — ping them if it hasn't arrived",
  ],
  [
    { owner: 'other' as const, title: '发报价', speaker: '林总' },
    '跟进林总：发报价——还没收到的话，问一下对方',
  ],
])('a reminder also says what to do next: %o', async (changes, words) => {
  await run(changes)
  expect(said()).toEqual([words])
})

test('what is promised in two meetings for the same time has one reminder', async () => {
  await run({})
  // The equal reminder is found, so neither a second one nor a second copy is made, but the card
  // still reports success. An hour later counts as a different reminder.
  expect((await run({})).message).toBe('Reminder set · Mon 09:00')
  await run({ whenISO: '2026-10-12T10:00' })
  expect(reminders()).toEqual([
    'Send Ines the plan @ 2026-10-12 09:00',
    'Send Ines the plan @ 2026-10-12 10:00',
  ])
  expect(copies()).toHaveLength(2)
})

test.each([{ type: 'todo' as const }, { whenISO: null }])(
  'a suggestion without a time becomes a to-do: %o',
  async (changes) => {
    expect(await run(changes)).toEqual({ ok: true, message: 'Pinned to your pad 📌' })
    expect([todos(), reminders()]).toEqual([['Send Ines the plan (Pilot)'], []])
    // The words of this to-do come from a transcript, and the summary of the meeting may have them, too.
    const actionKey = itemKey('Send Ines the plan')
    expect(listTodos()).toMatchObject([{ quotesOthers: true, meetingId: 'a', actionKey }])
  },
)

test('a suggested meeting becomes a reminder, and a to-do to send the invitation', async () => {
  const { message } = await run({ type: 'meeting', title: 'Set up a call with Ines' })
  expect(message).toBe('Reminder + sticky set · Mon 09:00 · also in Reminders — invite still yours to send')
  expect(reminders()).toEqual(['Set up a call with Ines @ 2026-10-12 09:00'])
  // The empty brackets show that this to-do has no origin, unlike a to-do made directly from a
  // suggestion.
  expect(todos()).toEqual(['Send calendar invite: Set up a call with Ines ()'])
})

// A time ahead is kept. Without one, or with one less than a minute ahead, such as 14:00 when it
// is 14:00, the follow-up rings the next day at 600 minutes past midnight, which is 10:00.
test.each([
  ['Ines', '2026-10-12T09:00', 'Follow up with Ines: Send the offer @ 2026-10-12 09:00'],
  ['Them', null, 'Follow up with them: Send the offer @ 2026-10-10 10:00'],
  ['Ines', '2026-10-09T14:00', 'Follow up with Ines: Send the offer @ 2026-10-10 10:00'],
])(
  'a promise of somebody else becomes a reminder to follow up: %s, %s',
  async (speaker, whenISO, reminder) => {
    const result = await run({ owner: 'other', type: 'todo', title: 'Send the offer', speaker, whenISO })
    expect(result).toMatchObject({ ok: true, message: expect.stringContaining('Follow-up set · ') })
    expect(reminders()).toEqual([reminder])
  },
)

test('nothing is set for a time that has passed, unless that was less than a minute ago', async () => {
  // 13:58 is 120 seconds ago, beyond the 60 that are tolerated.
  for (const [title, message] of [
    ['Send it', "Couldn't parse that time — edit it"],
    ['发报价', '时间没解析对 — 点开改一下'],
  ])
    expect(await run({ title, whenISO: '2026-10-09T13:58' })).toEqual({ ok: false, message })
  expect(reminders()).toEqual([])
  expect(await run({ whenISO: '2026-10-09T14:00' })).toMatchObject({ ok: true })
})
