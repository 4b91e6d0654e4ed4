/*
 * Plays days of the heartbeat with a pretended clock and scripted replies of the model, and checks
 * what reaches the user. A test puts loops into the ledger with `keep`, sets the replies with
 * `play` and lets time pass with `playUntil`. Afterwards it reads the chat, the number of requests
 * and the stored loops. The whole path is covered, from a due loop through the outbox to the tap
 * on a chip, so a failure here can also come from the gates or the outbox.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { playUntil } from '../../../testing/play-heartbeat.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { conversation } from '../../chat/conversation.ts'
import { outboxSent, queueOutbox } from '../../chat/outbox.ts'
import { changeLedger, readLedger } from '../../followups/ledger.ts'
import type { FollowUpLoop } from '../../followups/loop.ts'
import { answerFollowUps } from '../../followups/loop-answers.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { createSchedule, listSchedules } from '../../tasks/schedules/schedules.ts'
import { keepForMorning } from '../review/pending-review.ts'
import { answerLoopChip } from './follow-up-chips.ts'
import { recordSentFollowUps } from './raise-follow-ups.ts'

vi.mock('../../windows/banner-window.ts', () => ({ showBanner: () => {} }))

useFreshHome()
useLocalPrograms()
// The computer is online and was used just now, so neither holds a reminder back.
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true, idleSeconds: () => 0 } })
// Connects sending with the ledger: a loop gets its entry in `raises` through this listener, once
// its message has gone out.
outboxSent.on(recordSentFollowUps)
beforeEach(() => {
  // Times such as "2026-11-30T07:00" have no zone and are read as local time. The zone is
  // therefore fixed before the first date is made.
  vi.stubEnv('TZ', 'Europe/Berlin')
  // A Monday morning. Only `Date` is faked; real timers go on, so that awaited work can still
  // finish.
  vi.useFakeTimers({ now: new Date('2026-11-30T07:00'), toFake: ['Date'] })
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  changeSettings({ onboarded: true })
  changeSettings({ heartbeat: { followUps: 'live' } })
})
afterEach(() => {
  // Running work outlives a single test. If one fails in the middle of its recording, the next
  // ones would otherwise never get to hear a reminder.
  setRunningWork({ isRecording: false })
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/**
 * The loops date from the Friday before. What a test doesn't give comes from `openLoop`, such as
 * the id "abcdefgh" and the matter "Send Lena the contract".
 */
const keep = (...loops: Partial<FollowUpLoop>[]) =>
  changeLedger((ledger) => void ledger.loops.push(...loops.map((loop) => openLoop('2026-11-27T15:00', loop))))
/**
 * A reply in the form that the question asks for: the message, then the fenced block with the
 * verdicts.
 */
const verdicts = (message: string, items: object[]) =>
  saying(`${message}\n\n\`\`\`followups\n${JSON.stringify({ items })}\n\`\`\``)
const said = async () => (await conversation()).rows.map(({ content }) => content)
/**
 * Check-ins and reminders go to the same route, so only the body tells them apart.
 */
const isCheckIn = ({ body }: { body: string }) => body.includes('[Heartbeat — ')
const asked = () => requests.filter((request) => request.route === IN_HOUSE && !isCheckIn(request)).length
/** Answers as the model that words the reminders. Check-ins find nothing. */
function play(...replies: (ReturnType<typeof saying> | (() => ReturnType<typeof saying>))[]): void {
  // The last reply is repeated: with two replies, the questions get number 0, 1, 1 and so on.
  // Check-ins return before the counter moves and use up none.
  let next = 0
  answer(IN_HOUSE, (request) => {
    if (isCheckIn(request)) return saying('HEARTBEAT_OK')
    const reply = replies[Math.min(next++, replies.length - 1)]!
    return typeof reply === 'function' ? reply() : reply
  })
}
/**
 * Reads the ledger anew at each call, so it shows the state after the latest step.
 */
const loop = (id = 'abcdefgh') => readLedger().loops.find((other) => other.id === id)!
const DUE = { due: '2026-12-02', dueSource: 'stated' } as const

test('a promise comes up on its day, is answered with a chip, and does not come back', async () => {
  keep(DUE)
  play(verdicts('The contract for Lena is due today.', [{ id: 'abcdefgh', state: 'open' }]))
  await playUntil('2026-12-02T07:59')
  // At one minute to eight on the day itself, the model hasn't even been asked.
  expect([asked(), await said()]).toEqual([0, []])
  await playUntil('2026-12-02T12:00')
  expect(await said()).toEqual(['📌 Follow-ups', 'The contract for Lena is due today.'])
  // The first row is the heading, the second the message with its chips. `quotesOthers` is true
  // because the question contains titles, whatever the reply says.
  const [, { suggestions = [], quotesOthers, quotesMail } = {}] = (await conversation()).rows
  expect([suggestions[0], quotesOthers, quotesMail]).toEqual(['[loop_done:abcdefgh] Done', true, undefined])
  expect(loop().raises).toMatchObject([{ day: '2026-12-02', channel: 'note' }])
  const message = 'The contract for Lena is due today.'
  // The log has one JSON object per line. Without `trim`, the last element would be the empty
  // string after the final line break.
  expect(JSON.parse(readData('eval/follow-ups.jsonl').trim().split('\n').at(-1)!)).toMatchObject({
    ...{ kind: 'raised', solo: false, held: 0, message },
    items: [{ what: 'Send Lena the contract', slot: 'due:2026-12-02' }],
  })

  // One reminder is about the loop and one isn't; "done" may cancel only the first. Both are 30
  // days away, so neither goes off by itself while the test runs.
  for (const title of ['Send Lena the contract', 'Call Lena'])
    createSchedule({
      ...{ title, instruction: reminderOf(title), origin: 'user', quotesOthers: false },
      spec: { kind: 'once', at: Date.now() + 30 * 86_400_000 },
    })
  expect(await answerLoopChip('loop_done', 'abcdefgh')).toEqual({ ok: true, note: '' })
  expect(listSchedules()).toMatchObject([{ title: 'Call Lena' }])
  await playUntil('2026-12-07T20:00')
  // Five days later the model has still been asked only once, and the notice is all that was added
  // after the first two rows.
  expect([asked(), (await said()).slice(2)]).toEqual([
    1,
    ["Got it — marked it done. I won't bring it up again."],
  ])
  // The loop is already done and "nobody" doesn't exist, so nothing changes: the status stays
  // "done" instead of becoming "dropped".
  await answerLoopChip('loop_drop', 'abcdefgh.nobody')
  expect([(await said()).at(-1), loop().status]).toEqual(['That one is already taken care of.', 'done'])
  expect(await answerLoopChip('act_ok', 'abcdefgh')).toBeNull()
})

test('the last message of a day is kept for a promise that is due', async () => {
  vi.setSystemTime(new Date('2026-12-21T07:00'))
  // Somebody who didn't want most of the messages gets one a day.
  const ratings = ['neg', 'neg', 'neg', 'pos'].map((rating) => ({
    ...{ at: Date.now() - 48 * 3_600_000, sources: ['check-in'], counted: true, rating },
  }))
  // Three of four messages were disliked, two days ago, which leaves room for a single message
  // today.
  writeData('bot/outbox.json', { sent: ratings })
  // The review is queued before the reminder exists and would be free to take that one message. It
  // lasts 72 hours, until the morning of the 24th, so it can still be said on the 22nd.
  queueOutbox({
    ...{ source: 'review', key: 'review', marker: '', text: 'Yesterday was fine.', leadOnly: true },
    ...{ quotesOthers: true, quotesMail: false },
    expiresAt: Date.now() + 72 * 3_600_000,
  })
  keep({ due: '2026-12-21', dueSource: 'stated' })
  // There are no verdicts here; the reply is accepted because its words fit the loop.
  play(verdicts('The contract for Lena is due today.', []))
  await playUntil('2026-12-21T18:00')
  expect(await said()).toEqual(['📌 Follow-ups', 'The contract for Lena is due today.'])
  await playUntil('2026-12-22T07:59')
  expect(await said()).toHaveLength(2)
  // Closes the promise, so that it doesn't compete with the review for the message of the new day.
  await answerLoopChip('loop_done', 'abcdefgh')
  await playUntil('2026-12-22T12:00')
  expect((await said()).at(-1)).toBe('Yesterday was fine.')
})

test('the note of the morning also says which pages the evening review has saved', async () => {
  keep(DUE)
  // The clock is moved before `keepForMorning`, since `reviewedAt` is taken from it and the review
  // has to be that of the evening before.
  vi.setSystemTime(new Date('2026-12-02T07:00'))
  const imported = [{ title: 'The blue logo', relPath: 'raw/doc/logo.md' }]
  keepForMorning({
    day: '2026-12-01',
    message: '',
    quotesMail: false,
    imported,
    questions: [],
    zh: false,
    reviewedAt: Date.now(),
  })
  play(verdicts('The contract for Lena is due today.', [{ id: 'abcdefgh', state: 'open' }]))
  await playUntil('2026-12-02T10:00')
  expect((await said()).slice(0, 2)).toEqual([
    '📌 Follow-ups',
    'The contract for Lena is due today.\n\nAlso, I went through Dec 1 and saved 1 note to Knowledge: “The blue logo”.',
  ])
})

test('a note says how many matters it has no room for, and how to see them', async () => {
  // Seven loops are due and a note has room for five, which leaves the two that its last sentence
  // mentions.
  const ids = [...'abcdefg'].map((letter) => letter.repeat(8))
  keep(...ids.map((id) => ({ ...DUE, id, what: `Send Lena the ${id}` })))
  play(verdicts('Five things for Lena are due today.', [{ id: ids[0], state: 'open' }]))
  await playUntil('2026-12-02T12:00')
  expect((await said()).at(-1)).toBe(
    'Five things for Lena are due today.\n\n2 more are waiting. Ask me “What else is open?” to see them.',
  )
})

test('the check closes what the assistant has brought up by itself, and asks the user about what was promised', async () => {
  // Evidence from mail. The third loop carries it, and it is enough to mark the whole message as
  // quoting mail.
  const mail = [{ key: 'mail:t1', label: 'an email', at: Date.now() }]
  keep(
    { ...DUE, id: 'aaaaaaaa', what: 'Send Lena the contract' },
    { ...DUE, id: 'bbbbbbbb', what: 'Book the room' },
    { ...DUE, id: 'cccccccc', what: 'Answer Bo', evidence: mail },
    { ...DUE, id: 'dddddddd', what: 'Renew the licence', origin: 'inferred' },
  )
  play(
    verdicts('The room is not booked yet.', [
      { id: 'aaaaaaaa', state: 'done', note: 'sent on Tuesday' },
      { id: 'bbbbbbbb', state: 'open' },
      { id: 'cccccccc', state: 'done', note: 'the mail says so' },
      { id: 'dddddddd', state: 'gone', note: 'Tom has renewed it' },
    ]),
  )
  await playUntil('2026-12-02T09:30')
  const ids = ['aaaaaaaa', 'bbbbbbbb', 'cccccccc', 'dddddddd']
  // Only the inferred loop is closed by the model's word. The promise that seems done stays open
  // and becomes a question to the user. The one from mail stays open as well, but is neither in
  // the message nor behind the chips.
  expect(ids.map((id) => loop(id).status)).toEqual(['open', 'open', 'open', 'dropped'])
  const [, { content, suggestions, quotesMail } = {}] = (await conversation()).rows
  expect(quotesMail).toBe(true)
  expect(content).toBe(
    'The room is not booked yet.\n\nIs “Send Lena the contract” done? It looks like it: sent on Tuesday.',
  )
  // The chips carry the ids of the two matters that the message speaks of, so a tap can't close
  // one that the user hasn't read about.
  expect(suggestions).toEqual([
    '[loop_done:aaaaaaaa.bbbbbbbb] All handled',
    '[loop_later:aaaaaaaa.bbbbbbbb] Tomorrow',
    "[loop_drop:aaaaaaaa.bbbbbbbb] Don't raise these",
  ])
})

test('a message also names what the model has left out, since one tap closes it, too', async () => {
  const whats = { aaaaaaaa: 'Send Lena the contract', bbbbbbbb: 'Hand in the tax return' }
  keep(...Object.entries(whats).map(([id, what]) => ({ ...DUE, id, what })))
  // Both are reported as open, yet the message names only the contract. The other is therefore
  // added as a line of its own.
  const open = Object.keys(whats).map((id) => ({ id, state: 'open' }))
  play(verdicts('The contract for Lena is due today.', open))
  await playUntil('2026-12-02T09:30')
  const { content, suggestions } = (await conversation()).rows.at(-1)!
  expect(content).toBe('The contract for Lena is due today.\n\n- Hand in the tax return')
  expect(suggestions?.[0]).toBe('[loop_done:aaaaaaaa.bbbbbbbb] All handled')
})

test('a matter that the user settles while its reminder waits for the end of a meeting is not brought up', async () => {
  keep(DUE)
  // The recording begins while the model is answering, so the question is asked, but the finished
  // reminder has to wait.
  play(() => {
    setRunningWork({ isRecording: true })
    return verdicts('The contract is due.', [])
  })
  await playUntil('2026-12-02T10:00')
  expect([asked(), await said()]).toEqual([1, []])
  answerFollowUps('done', ['abcdefgh'])
  setRunningWork({ isRecording: false })
  await playUntil('2026-12-03T10:00')
  // Still one request and no message: the waiting reminder was dropped, not worded again.
  expect([asked(), await said()]).toEqual([1, []])
})

test.each([
  ['in shadow mode, nobody hears anything', 'The contract is due.', 1],
  ['with nothing to say, the same matters are not put to the model again for three hours', 'NONE', 3],
])('%s', async (_, message, tries) => {
  keep(DUE)
  // `tries` also tells the two cases apart: 1 is the one in shadow mode.
  if (tries === 1) changeSettings({ heartbeat: { followUps: 'shadow' } })
  play(verdicts(message, [{ id: 'abcdefgh', state: 'open' }]))
  await playUntil('2026-12-02T15:00')
  expect([asked(), await said()]).toEqual([tries, []])
  // In shadow mode the raise is recorded although nobody saw it, which is why one request is
  // enough. After NONE nothing is recorded, and the loop is put to the model again: from about
  // eight until 15:00, three tries fit at intervals of three hours.
  expect(loop().raises).toMatchObject(tries === 1 ? [{ shadow: true }] : [])
})

test('a reply about something else is not taken for a reminder', async () => {
  vi.setSystemTime(new Date('2026-12-07T07:00'))
  keep({ ...DUE, due: '2026-12-08' })
  play(saying('Hello! How can I help?'))
  await playUntil('2026-12-08T09:10')
  // The failed turn leaves no raise behind, so the loop remains due and can be tried again the
  // same day.
  expect([await said(), loop().raises]).toEqual([[], []])
  // Replaces the earlier script. This reply has no block either, but it speaks of the contract.
  play(saying('The contract is due.'))
  await playUntil('2026-12-08T12:00')
  expect((await said())[1]).toBe('The contract is due.')
})

test('of two entries that are each closed because of the other, none is closed', async () => {
  vi.setSystemTime(new Date('2026-12-14T07:00'))
  const due = { ...DUE, due: '2026-12-15' }
  keep({ ...due, id: 'aaaaaaaa' }, { ...due, id: 'bbbbbbbb', what: 'The contract goes to Lena' })
  // Each verdict would be fine alone. Followed together, they would close both entries, and the
  // matter would be lost without anybody having settled it.
  play(
    verdicts('The contract for Lena is due today.', [
      { id: 'aaaaaaaa', state: 'gone', note: 'same matter as bbbbbbbb' },
      { id: 'bbbbbbbb', state: 'gone', note: 'same matter as aaaaaaaa' },
    ]),
  )
  await playUntil('2026-12-15T10:00')
  // The two rows are the heading and one message, so the matter is still brought up.
  expect([await said(), loop('aaaaaaaa').status, loop('bbbbbbbb').status]).toMatchObject([
    { length: 2 },
    'open',
    'open',
  ])
})
