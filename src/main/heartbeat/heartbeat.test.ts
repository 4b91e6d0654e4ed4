/*
 * Plays hours, days or weeks of the heartbeat on a faked clock and checks when the model is asked
 * and what reaches the user. A test sets up to-dos, waiting messages or loops, scripts the model
 * with `play` or `answer`, and then lets time pass with `playUntil`. The model's replies travel
 * through the real check-in and outbox code into the conversation, which `rows` reads back, while
 * `looks` holds the moments of the requests and `banners` the cards shown. `user`, `looks`,
 * `banners` and `wakeUp` are shared by the tests, so what one test changes has to be reset for the
 * next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { setDiskFull } from '../../testing/full-disk.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { calling, IN_HOUSE, saying } from '../../testing/models.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { playUntil } from '../../testing/play-heartbeat.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { type Proposal, pendingProposals } from '../assistant/approvals/proposals.ts'
import { supersedeProposals } from '../assistant/approvals/superseded.ts'
import { conversation } from '../chat/conversation.ts'
import { outboxSent, queueOutbox } from '../chat/outbox.ts'
import { changeLedger } from '../followups/ledger.ts'
import { answerFollowUps } from '../followups/loop-answers.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { changeSettings } from '../foundation/settings.ts'
import { createSchedule } from '../tasks/schedules/schedules.ts'
import { addTodo, listTodos, setTodoDone } from '../tasks/todos.ts'
import { runApprovedActions } from '../turns/approvals/approved-actions.ts'
import { answerWhenFree } from '../turns/turn-slot.ts'
import { forgetInCheckIns, recordSentCheckIn } from './check-in/check-in.ts'
import { changeHeartbeat, startHeartbeat } from './heartbeat.ts'

const HOUR = 60 * 60_000

/**
 * The fake desktop reads this at the moment it is asked, so a test can send the user away in the
 * middle of a model request.
 */
const user = { isAway: false }
const banners: { title: string; text: string }[] = []
// Vitest moves this call above the imports. That works because `banners` is touched only when a
// card is shown, long after the array exists.
vi.mock('../windows/banner-window.ts', () => ({
  showBanner: (card: (typeof banners)[number]) => banners.push(card),
}))

useFreshHome()
useLocalPrograms()
/**
 * Does nothing until the code under test listens for `resume`. Tests that need a real wake-up
 * therefore call `startHeartbeat` first.
 */
let wakeUp = () => {}
useBareDesktop({
  on: ((event: string, listener: () => void) => {
    if (event === 'resume') wakeUp = listener
  }) as never,
  windows: { all: () => [] },
  power: { isOnline: () => true, idleSeconds: () => (user.isAway ? 3600 : 0) },
})
beforeEach(() => {
  // Dates such as `2026-11-30T07:00` have no offset and are read as local time. A fixed zone makes
  // the expected hours the same on every computer.
  vi.stubEnv('TZ', 'Europe/Berlin')
  // A Monday.
  vi.useFakeTimers({ now: new Date('2026-11-30T07:00'), toFake: ['Date'] })
  // Only `Date` is faked above. Real timers go on running, so code that awaits them does not hang.
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  user.isAway = false
  banners.length = 0
  changeSettings({ onboarded: true })
})
afterEach(() => {
  // Running work outlives a test. A recording left on would keep the next test's check-ins silent.
  setRunningWork({ isRecording: false })
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** When the model was asked, as "Mon 10:30". */
const looks: string[] = []
function play(...replies: string[]): void {
  // Emptied in place, so after a second `play` the list holds only looks since then.
  looks.length = 0
  let next = 0
  answer(IN_HOUSE, () => {
    // Turns "Mon Nov 30 2026 10:30:00 GMT+0100" into "Mon 10:30". The date is lost, so looks in
    // different weeks can read the same.
    looks.push(new Date().toString().replace(/^(\w+) .*? (\d\d:\d\d):.*/, '$1 $2'))
    // The last reply repeats for as long as the model is asked: with two replies, the third
    // request gets the second one again.
    return saying(replies[Math.min(next++, replies.length - 1)]!)
  })
}

/** The reply of a model that wants to add these to-dos, for which it needs the user's approval. */
function preparing(...todos: string[]) {
  const tool_calls = todos.map((text, at) => ({
    id: String(at),
    type: 'function',
    function: { name: 'add_todo', arguments: JSON.stringify({ text }) },
  }))
  // There are no words beside the tool calls, so a test has to script a further reply for what the
  // model says afterwards.
  return { body: { choices: [{ message: { content: null, tool_calls } }] } }
}

const rows = async () => (await conversation()).rows.map(({ role, content }) => `${role}: ${content}`)
/**
 * The text doubles as the key, so "One" and "Two" wait as separate messages. `changes` comes last
 * in the object and can override any default.
 */
const waiting = (text: string, changes = {}) =>
  queueOutbox({
    source: 'review',
    key: text,
    marker: '🌙 Yesterday',
    text,
    quotesOthers: true,
    quotesMail: false,
    chips: ['>>> [loop_done:aaaaaaaa] Done'],
    expiresAt: Date.now() + 72 * HOUR,
    ...changes,
  })

test('a check-in speaks once when something needs the user, and looks again only when something has changed', async () => {
  addTodo('Send the offer', 'manual')
  play('The offer for Lena is due today.\n>>> Draft it', 'The offer for Lena is due today.', 'HEARTBEAT_OK')
  await playUntil('2026-12-01T10:00')
  // The unchanged to-do gives no reason for another look at 15:30 on Monday or before 10:00 on
  // Tuesday.
  expect(looks).toEqual(['Mon 10:30'])
  expect(banners).toMatchObject([
    { kind: 'reminder', title: 'Ombrel', text: 'The offer for Lena is due today.' },
  ])
  expect((await conversation()).rows).toMatchObject([
    { role: 'assistant', suggestions: ['Draft it'], quotesOthers: false },
  ])
  // A new to-do is the change that makes the look on Tuesday at 10:30 happen.
  addTodo('Book the train', 'manual')
  await playUntil('2026-12-01T20:00')
  // The model repeats itself, which nobody hears.
  expect([looks, await rows()]).toMatchObject([['Mon 10:30', 'Tue 10:30'], { length: 1 }])
  // Earlier words are quoted to the model with "> ", so it can tell what the user has already
  // heard.
  expect(requests.findLast(({ route }) => route === IN_HOUSE)!.body).toContain('> The offer for Lena is due')
})

test('a check-in looks at what is due before the next one, and does what the user wants each time', async () => {
  addTodo('Send the offer today at 16:00', 'manual')
  play('HEARTBEAT_OK')
  await playUntil('2026-12-01T09:00')
  // The second look has a reason although nothing has changed: at 15:30 the next look is on
  // Tuesday at 10:30, and the offer is due at 16:00, before that.
  expect(looks).toEqual(['Mon 10:30', 'Mon 15:30'])
  expect(requests.findLast(({ route }) => route === IN_HOUSE)!.body).toContain(
    'Your next look is Tue, Dec 1, 10:30.',
  )
  // With the to-dos done, the wish in `HEARTBEAT.md` is what remains to bring the assistant back
  // on Friday.
  listTodos().forEach(({ id }) => void setTodoDone(id, true))
  writeData('HEARTBEAT.md', '- Every Friday, ask me for my hours.')
  await playUntil('2026-12-05T09:00')
  // Only the last two looks count here, since others may have taken place earlier in the week.
  expect(looks.slice(-2)).toEqual(['Fri 10:30', 'Fri 15:30'])
})

// The look itself must still be recorded. Otherwise an empty conversation could simply mean that
// the model was never asked.
test.each(['HEARTBEAT_OK', 'SKIP', '**NONE**'])('a check-in that ends with %s says nothing', async (word) => {
  addTodo('Send the offer', 'manual')
  play(word)
  await playUntil('2026-11-30T11:00')
  expect([looks, await rows()]).toEqual([['Mon 10:30'], []])
})

test('what the user was told once, or does not want to hear, is not brought up again weeks later', async () => {
  // `startHeartbeat` is not called here, so the test itself passes sent messages on to the
  // check-ins.
  outboxSent.on(recordSentCheckIn)
  const { id: todoId } = addTodo('Send the offer today', 'manual')
  const loop = openLoop('2026-11-30T08:00', { what: 'Call the bank', links: { todoId } })
  changeLedger(({ loops }) => void loops.push(loop))
  // Dropping the loop is how the user says that they do not want to hear of it.
  answerFollowUps('drop', [loop.id])
  play('The offer for Lena is due today.')
  await playUntil('2026-11-30T11:00')
  const chat = await conversation()
  // With the conversation emptied, the model can learn what was said only from what the check-ins
  // have kept themselves.
  chat.empty()
  vi.setSystemTime(new Date('2026-12-21T10:00'))
  await playUntil('2026-12-21T12:00')
  // The two looks are three weeks apart, both on a Monday. The second one gets the same sentence
  // from the model, and nobody hears it.
  expect([looks, await rows()]).toEqual([['Mon 10:30', 'Mon 10:30'], []])
  const { body } = requests.findLast(({ route }) => route === IN_HOUSE)!
  expect(body).toContain('> The offer for Lena is due')
  expect(body).toContain('> Call the bank')
})

test('in a quiet world, the assistant looks only after three check-ins', async () => {
  play('HEARTBEAT_OK')
  await playUntil('2026-12-05T12:00')
  // Check-ins fall at 10:30 and 15:30. Those of Monday and the one on Tuesday morning are passed
  // over, then Tuesday 15:30 looks; the next three lead to Thursday 15:30. The two on Friday are
  // again too few.
  expect(looks).toEqual(['Tue 15:30', 'Thu 15:30'])
})

test('no check-in begins at the weekend, in a meeting, or while the user is away', async () => {
  addTodo('Send the offer', 'manual')
  play('HEARTBEAT_OK')
  user.isAway = true
  await playUntil('2026-11-30T11:00')
  Object.assign(user, { isAway: false })
  setRunningWork({ isRecording: true })
  await playUntil('2026-11-30T12:30')
  setRunningWork({ isRecording: false })
  await playUntil('2026-11-30T13:00')
  // The check-in of 10:30 is not lost while the user is away or in a meeting. It is made up for a
  // minute after the recording ends.
  expect(looks).toEqual(['Mon 12:31'])
  await playUntil('2026-12-04T23:00')
  // Added late on Friday, so a look at the weekend would have a reason. It has to wait until
  // Monday all the same.
  addTodo('Buy milk', 'manual')
  await playUntil('2026-12-07T12:00')
  // The looks on Wednesday and Friday are for to-dos that have been lying around.
  expect(looks).toEqual(['Mon 12:31', 'Wed 10:30', 'Fri 10:30', 'Mon 10:30'])
})

test('what waits is said at a good moment, and never more than the share of the day', async () => {
  // `leadOnly` is set through `changes`; the other fields keep the defaults of `waiting`.
  for (const text of ['One', 'Two', 'Three']) waiting(text, { leadOnly: true })
  await playUntil('2026-11-30T07:59')
  expect(await rows()).toEqual([])
  // `isCrowded` counts a task as near when it is less than ten minutes away. At 08:00 this one is
  // still 15 minutes off, which leaves room for "One".
  createSchedule({
    title: 'Call',
    instruction: 'Remind me: Call',
    spec: { kind: 'once', at: new Date('2026-11-30T08:15').getTime() },
    origin: 'user',
    quotesOthers: false,
  })
  await playUntil('2026-11-30T08:05')
  // At eight there is time; then the reminder comes too soon.
  expect(await rows()).toEqual(['system: 🌙 Yesterday', 'assistant: One'])
  await playUntil('2026-11-30T23:30')
  expect(await rows()).toHaveLength(4)
  await playUntil('2026-12-01T07:59')
  // Nothing is added overnight. "Three" has to wait for the share of the next day, and for the end
  // of the quiet hours.
  expect(await rows()).toHaveLength(4)
  await playUntil('2026-12-01T09:00')
  expect((await rows()).at(-1)).toBe('assistant: Three')
})

test('a message is said once, even while that can not be recorded', async () => {
  waiting('One')
  // The message goes out while nothing can be written. Once the disk has room again, it must not
  // go out a second time.
  setDiskFull(true)
  await playUntil('2026-11-30T08:30')
  setDiskFull(false)
  await playUntil('2026-11-30T12:00')
  // `toMatchObject` also compares the lengths of arrays, so a second banner would fail here.
  expect([await rows(), banners]).toMatchObject([
    ['system: 🌙 Yesterday', 'assistant: One'],
    [{ text: 'One' }],
  ])
})

test('a check-in gives way to the user at once, and comes back later', async () => {
  addTodo('Send the offer', 'manual')
  play('The offer is due today.')
  const answered = vi.fn()
  answer(IN_HOUSE, () => {
    answerWhenFree([{ role: 'user', content: 'Hello', ts: Date.now() }], answered)
    // The request never ends by itself. `answered` can be called only if the check-in is broken
    // off and frees the turn.
    return { neverEnds: true }
  })
  await playUntil('2026-11-30T10:31')
  expect([answered.mock.calls.length, await rows()]).toEqual([1, []])
  play('The offer is due today.')
  await playUntil('2026-11-30T11:00')
  // The check-in that was broken off is tried again at 10:40 and does not wait for the one at
  // 15:30.
  expect([looks, await rows()]).toEqual([['Mon 10:40'], ['assistant: The offer is due today.']])
})

test('an action that a check-in has prepared is shown on a card, and nothing is done yet', async () => {
  vi.stubEnv('OMBREL_APPROVALS', '1')
  addTodo('Send the offer', 'manual')
  // The model ends with `HEARTBEAT_OK`, yet the card must appear: staying silent does not discard
  // what was prepared.
  answer(IN_HOUSE, preparing('Book the train'), saying('HEARTBEAT_OK'))
  await playUntil('2026-11-30T11:00')
  const [marker, card] = (await conversation()).rows
  expect(marker!.content).toBe('✋ Needs your OK')
  // Cuts each chip at its first colon, because the id that follows differs from run to run.
  expect(card!.suggestions!.map((chip) => chip.replace(/:.*/, ''))).toEqual(['[act_ok', '[act_no'])
  // The only to-do is "Send the offer". "Book the train" is not added before the user agrees.
  expect(listTodos()).toHaveLength(1)
})

test.each([true, false])(
  'what a check-in says and prepares quotes mail if it has read some: %s',
  async (isRead) => {
    vi.stubEnv('OMBREL_APPROVALS', '1')
    addTodo('Book the train', 'manual')
    const content = [{ type: 'text', text: '{"text":"The train on Friday is full. Lena"}' }]
    answer('POST /mcp', { body: { result: { content } } })
    const mail = calling('gws__run', { service: 'gmail', helper: '+read', flags: { id: '1' } })
    // Reading mail comes first, so both the action and the words after it are produced by a model
    // that has seen the mail.
    const steps = [
      ...(isRead ? [mail] : []),
      preparing('Call the hotel'),
      saying('The train is still to book.'),
    ]
    answer(IN_HOUSE, ...steps)
    await playUntil('2026-11-30T11:00')
    const [{ id }] = pendingProposals() as [Proposal]
    // Approving the action shows that the mark survives the whole way, from the proposal to the
    // to-do it creates.
    await runApprovedActions([id])
    const { rows } = await conversation()
    // Rows may lack the field, which counts as not quoting mail.
    expect(rows.map(({ quotesMail = false }) => quotesMail)).toEqual([isRead, isRead])
    expect(listTodos().find(({ text }) => text === 'Call the hotel')).toMatchObject({ quotesOthers: isRead })
    expect(listTodos().some(({ quotesMail }) => quotesMail)).toBe(isRead)
  },
)

test('what has waited does not greet the user right after a start, or when the computer wakes up', async () => {
  // The test calls `beat` itself.
  vi.spyOn(globalThis, 'setInterval').mockReturnValue({ unref() {} } as never)
  startHeartbeat()
  expect(readData('HEARTBEAT.md')).toContain('Edit freely')
  const counts: number[] = []
  for (const day of ['2026-11-30', '2026-12-01']) {
    vi.setSystemTime(new Date(`${day}T08:30`))
    wakeUp()
    waiting(day)
    await playUntil(`${day}T08:32`)
    counts.push((await rows()).length)
    await playUntil(`${day}T08:33`)
    counts.push((await rows()).length)
  }
  // Two counts a day: still silent at 08:32, and at 08:33 the marker and the message have been
  // added.
  expect(counts).toEqual([0, 2, 2, 4])
})

test('nothing is said once the user has switched the heartbeat off, even if a check-in has just begun', async () => {
  addTodo('Send the offer', 'manual')
  answer(IN_HOUSE, () => {
    // The setting changes while the request is under way, and the reply still arrives. It has to
    // be thrown away then.
    changeSettings({ heartbeat: { enabled: false } })
    return saying('The offer is due today.')
  })
  await playUntil('2026-11-30T12:00')
  expect([requests.filter(({ route }) => route === IN_HOUSE).length, await rows()]).toEqual([1, []])
})

test('what waits when the heartbeat is switched off is said once it is on again', async () => {
  addTodo('Send the offer', 'manual')
  play('The offer is due.')
  waiting('One')
  changeSettings({ heartbeat: { enabled: false } })
  await playUntil('2026-11-30T18:00')
  expect([looks, requests, await rows()]).toEqual([[], [], []])
  changeSettings({ heartbeat: { enabled: true } })
  await playUntil('2026-11-30T23:00')
  // "The offer is due." is missing although the to-do is still open: only the waiting message is
  // made up for by 23:00.
  expect(await rows()).toEqual(['system: 🌙 Yesterday', 'assistant: One'])
})

test('after failures the check-in waits longer each time, and with a used-up allowance until the next day', async () => {
  // Other tests have left their rests on the usual day.
  vi.setSystemTime(new Date('2026-12-07T07:00'))
  addTodo('Send the offer', 'manual')
  let status = 500
  const tries: string[] = []
  answer(IN_HOUSE, () => {
    tries.push(new Date().toTimeString().slice(0, 5))
    return { status, body: status === 402 ? 'quota_exceeded' : '' }
  })
  await playUntil('2026-12-07T13:00')
  // The set folds repeated requests within one minute into one try. After the first failure the
  // rest ends by 11:30; after the second it lasts beyond 13:00.
  expect([...new Set(tries)]).toEqual(['10:30', '11:30'])
  tries.length = 0
  status = 402
  await playUntil('2026-12-07T18:00')
  // A used-up allowance allows no further try by 18:00.
  expect([...new Set(tries)]).toEqual(['15:30'])
})

test('what a check-in has found is not lost when the user leaves before it is said', async () => {
  addTodo('Send the offer', 'manual')
  play('The offer is due today.')
  answer(IN_HOUSE, () => {
    user.isAway = true
    return saying('The offer is due today.')
  })
  await playUntil('2026-11-30T14:00')
  expect(await rows()).toEqual([])
  user.isAway = false
  play('The offer is due today.')
  await playUntil('2026-11-30T20:00')
  // The model gives the same sentence before and after the absence, and one row is expected: the
  // matter is neither lost nor said twice.
  expect([looks, await rows()]).toEqual([['Mon 15:30'], ['assistant: The offer is due today.']])
})

test('what was settled or said while a check-in waited for the end of a meeting is not brought up', async () => {
  const { id } = addTodo('Send the offer', 'manual')
  // Stays open, so there is still something to look at once the offer is done.
  addTodo('Book the train', 'manual')
  answer(IN_HOUSE, () => {
    setRunningWork({ isRecording: true })
    return saying('The offer is due today.')
  })
  await playUntil('2026-11-30T10:50')
  setTodoDone(id, true)
  setRunningWork({ isRecording: false })
  play('HEARTBEAT_OK')
  await playUntil('2026-11-30T12:00')
  // The reply from before the meeting is not used. The assistant looks afresh at 10:51, when the
  // offer is already settled.
  expect([looks, await rows()]).toEqual([['Mon 10:51'], []])
})

test('a long conversation does not hide from a check-in what was said unasked', async () => {
  addTodo('Send the offer', 'manual')
  play('The offer is due today.')
  await playUntil('2026-11-30T11:00')
  const chat = await conversation()
  for (let at = 1; at <= 20; at++)
    await chat.add({ role: 'assistant', content: `Reply ${at}`, quotesOthers: false, answers: at })
  addTodo('Book the train', 'manual')
  await playUntil('2026-11-30T16:00')
  expect(looks).toEqual(['Mon 10:30', 'Mon 15:30'])
  expect(requests.findLast(({ route }) => route === IN_HOUSE)!.body).toContain('> The offer is due today.')
  // One message from the check-in and 20 replies. The sentence repeated at 15:30 adds no row.
  expect(await rows()).toHaveLength(21)
})

test.each([
  ['has waited for long', '2026-12-01T09:00', () => {}],
  [
    'tells of something deleted',
    '2026-11-30T10:40',
    () => forgetInCheckIns((text) => text.includes('train leaves')),
  ],
])('a prepared action that %s is shown without the words of the check-in', async (_, back, forget) => {
  vi.stubEnv('OMBREL_APPROVALS', '1')
  addTodo('Send the offer', 'manual')
  answer(IN_HOUSE, preparing('Book the train'), () => {
    user.isAway = true
    return saying('Your train leaves today.')
  })
  await playUntil(back)
  forget()
  user.isAway = false
  // Plays to the end of the same hour: 09:00 becomes 09:59, which is before the next check-in at
  // 10:30, and 10:40 becomes 10:59.
  await playUntil(back.replace(/:.*/, ':59'))
  const [marker, card] = await rows()
  expect(marker).toBe('system: ✋ Needs your OK')
  expect(card).toContain('Book the train')
  // "today" occurs in the words of the check-in but not in the action, so it shows whether they
  // came along.
  expect(card).not.toContain('today')
})

test('a message that was found while the computer was shut does not greet the user when it wakes up', async () => {
  vi.spyOn(globalThis, 'setInterval').mockReturnValue({ unref() {} } as never)
  startHeartbeat()
  addTodo('Send the offer', 'manual')
  answer(IN_HOUSE, () => {
    // The wake-up comes during the request, so the reply is ready just when the user should be
    // left in peace.
    wakeUp()
    return saying('The offer is due today.')
  })
  await playUntil('2026-11-30T10:32')
  expect(await rows()).toEqual([])
  await playUntil('2026-11-30T10:40')
  expect(await rows()).toHaveLength(1)
})

test('switching the heartbeat off ends a check-in that has begun', async () => {
  addTodo('Send the offer', 'manual')
  answer(IN_HOUSE, () => {
    changeHeartbeat({ enabled: false })
    // Unlike a reply that is thrown away, this request has to be broken off, or it would stay open
    // for good.
    return { neverEnds: true }
  })
  await playUntil('2026-11-30T11:00')
  expect([requests.filter(({ route }) => route === IN_HOUSE).length, await rows()]).toEqual([1, []])
})

test.each(['', '```memory\n{"items":[]}\n```', '>>> Draft it', '...'])(
  'the reply %j says nothing, so the user hears nothing, and the assistant looks again',
  async (reply) => {
    addTodo('Send the offer', 'manual')
    play(reply)
    await playUntil('2026-11-30T10:32')
    expect(await rows()).toEqual([])
    // The to-do has not changed, so this second look happens only because a reply without words
    // does not settle the check-in, as `HEARTBEAT_OK` would.
    play('The offer is due today.')
    // Each reply without words lengthens the rest.
    await playUntil('2026-11-30T18:00')
    expect(await rows()).toEqual(['assistant: The offer is due today.'])
  },
)

test('of two prepared actions that wait, the one that is still needed is offered', async () => {
  vi.stubEnv('OMBREL_APPROVALS', '1')
  addTodo('Send the offer', 'manual')
  answer(IN_HOUSE, preparing('Book the train', 'Water the plants'), () => {
    user.isAway = true
    return saying('HEARTBEAT_OK')
  })
  await playUntil('2026-11-30T10:40')
  // Name and arguments match the first action, so that one is no longer needed while the card
  // still waits for the user.
  supersedeProposals({ name: 'add_todo', args: { text: 'Book the train' } })
  user.isAway = false
  await playUntil('2026-11-30T11:00')
  const [, card] = await rows()
  expect(card).toContain('Water the plants')
  expect(card).not.toContain('Book the train')
})
