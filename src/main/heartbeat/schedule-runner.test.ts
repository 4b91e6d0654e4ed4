/*
 * Runs the real scheduler and its store with a fake clock, a fresh home folder and a model that
 * the tests answer by hand. The tests check that reminders ring on time and that assistant tasks
 * run one after the other, through restarts, clock changes, sleep and a full disk. `start` plays a
 * restart: it replaces the modules in memory, so what Ombrel still knows comes from its files. A
 * test adds schedules, moves the clock with `pass` and reads from the conversation, with `rung`,
 * what has run. Questions to the model stay open until answered, so a task can be cut off in the
 * middle.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import type { Schedule, ScheduleSpec } from '../../shared/contract/bot-schedules.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { setDiskFull } from '../../testing/full-disk.ts'

useFreshHome()

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE

/** The modules of the running application. Each `start` loads them again, as a restart does. */
let ombrel: Awaited<ReturnType<typeof start>>
/**
 * Belongs to the latest `start`. Events such as `suspend` must be emitted on this one, since the
 * modules now loaded know no other.
 */
let desk: Desk

/** The questions that the assistant's model has not answered yet. */
const model = { waiting: [] as { asked: string; answer(reply: string): void }[] }

/**
 * Stands in for the network. A chat request hangs until a test calls its `answer`, and any other
 * request gets a token at once.
 */
async function askModel(url: string, init?: RequestInit): Promise<Response> {
  if (!url.includes('/chat/completions')) return Response.json({ jwt: 'token' })
  const asked = JSON.parse(init?.body as string).messages.at(-2).content
  const content = await new Promise((answer) => model.waiting.push({ asked, answer }))
  return Response.json({ choices: [{ message: { content } }] })
}

/**
 * Ends the old run by clearing its timers, then loads everything afresh. The result must be
 * assigned to `ombrel`, or a test goes on talking to the modules of the run before.
 */
async function start() {
  const now = Date.now()
  vi.clearAllTimers()
  // Clearing the timers has reset the fake clock.
  vi.setSystemTime(now)
  // Makes the imports below create new modules with empty memory. They have to be dynamic, because
  // a static import would keep the first copy and its state.
  vi.resetModules()
  desk = createDesk()
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(desk)
  const runner = await import('./schedule-runner.ts')
  const store = await import('../tasks/schedules/schedule-store.ts')
  const started = {
    ...runner,
    ...store,
    ...(await import('../tasks/schedules/schedules.ts')),
    ...(await import('../tasks/schedules/schedule-changes.ts')),
    ...(await import('../foundation/running-work.ts')),
    ...(await import('../windows/banner-window.ts')),
    ...(await import('../chat/conversation.ts')),
    ...(await import('../turns/turn-slot.ts')),
  }
  // Lets the runner look again whenever a schedule is added or changed. It is connected before the
  // runner starts, so changes made during the start count too.
  store.schedulesChanged.on(runner.checkTasksSoon)
  runner.startScheduleRunner()
  return started
}

beforeEach(async () => {
  // Times such as "09:01" in the expected texts and the nights on which summer time begins and
  // ends depend on the time zone.
  vi.stubEnv('TZ', 'Europe/Berlin')
  // `setImmediate` stays real on purpose: the loops below use it to let files and promises get on
  // while the fake clock stands still. The month counts from 0, so the tests begin on October 1 at
  // nine.
  vi.useFakeTimers({
    now: new Date(2026, 9, 1, 9),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  // This list lives in the test and not in the reloaded modules, so neither a new test nor a
  // restart empties it.
  model.waiting = []
  vi.stubGlobal('fetch', askModel)
  ombrel = await start()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
})

/**
 * The wording of the instruction decides who acts: "Remind me: …" rings without the model, while
 * others, such as "Look into …", become a task for the assistant.
 */
function add(title: string, spec: ScheduleSpec, instruction = `Remind me: ${title}`): Schedule {
  return ombrel.createSchedule({ title, instruction, spec, origin: 'user', quotesOthers: false })
}

const once = (title: string, wait: number) => add(title, { kind: 'once', at: Date.now() + wait })
const stored = ({ id }: Schedule) => ombrel.readSchedules().find((schedule) => schedule.id === id)!

/** The titles of all tasks that have run, as they stand in the conversation. */
async function rung(): Promise<string[]> {
  const { rows } = await ombrel.conversation()
  return rows.filter(({ role }) => role === 'system').map(({ content }) => content.replace('⏰ ', ''))
}

/** Lets time pass, and waits until everything is stored. */
async function pass(ms: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(ms)
  await (await ombrel.conversation()).store()
  // Storing may have let further work become ready, so whatever is due by now gets its turn
  // without moving the clock.
  await vi.advanceTimersByTimeAsync(0)
}

test('a reminder rings exactly on time, and only once', async () => {
  const tea = once('Tea', 40 * SECOND)
  await pass(39 * SECOND)
  expect(await rung()).toEqual([])
  await pass(2 * SECOND)
  expect(ombrel.getBannerPayload()).toMatchObject({ kind: 'reminder', title: 'Tea', text: 'Reminder: Tea' })
  expect(stored(tea)).toMatchObject({ enabled: false, lastRunAt: expect.any(Number) })
  expect(stored(tea)).not.toHaveProperty('retryAt')
  await pass(HOUR)
  // The new run knows only what was stored, so a reminder not stored as done would ring a second
  // time here.
  ombrel = await start()
  await pass(MINUTE)
  expect(await rung()).toEqual(['Tea'])
})

test('a reminder that becomes due while Ombrel looks which ones are due is not left for the next look', async () => {
  const clock = Date.now
  // The clock moves on by 1 ms with each reading, so a reminder can become due between two
  // readings within a single look.
  let passed = 0
  // Each look at the clock takes a moment.
  vi.spyOn(Date, 'now').mockImplementation(() => clock() + passed++)
  // Which reading falls just before the due moment depends on the wait, so 27 different waits are
  // tried.
  for (let wait = 3; wait < 30; wait++) {
    ombrel.storeSchedules([])
    once(`Tea in ${wait} ms`, wait)
    await pass(3 * SECOND)
    expect((await rung()).at(-1)).toBe(`Tea in ${wait} ms`)
  }
})

test('two reminders at the same time are both shown, and each keeps its title and text together in the chat', async () => {
  once('Tea', MINUTE)
  once('给妈妈打电话', MINUTE)
  await pass(MINUTE)
  const { rows } = await ombrel.conversation()
  // Both are due at the same millisecond, yet their rows must not mix: a title is followed by its
  // own text, in the language of the note.
  expect(rows.map(({ content }) => content)).toEqual([
    '⏰ Tea',
    'Reminder: Tea',
    '⏰ 给妈妈打电话',
    '提醒你：给妈妈打电话',
  ])
  // The later reminder covers the earlier one, which shows again once the later is closed.
  expect(ombrel.getBannerPayload()).toMatchObject({ title: '给妈妈打电话' })
  ombrel.closeBanner()
  expect(ombrel.getBannerPayload()).toMatchObject({ title: 'Tea' })
})

test('a reminder shows the whole text of a long note', async () => {
  const note =
    'Ask Lena whether the migration of the billing system can wait until after the release of the new version'
  once(note, MINUTE)
  await pass(MINUTE)
  expect(ombrel.getBannerPayload()).toMatchObject({ text: `Reminder: ${note}` })
})

test('a reminder is worded for the moment when it rings, and says just that', async () => {
  once('Your flight leaves tomorrow', 24 * HOUR)
  add('Plan tomorrow', { kind: 'daily', hh: 9, mm: 30 })
  await pass(25 * HOUR)
  // A punctual reminder keeps "tomorrow" as it was written, although it rings a day after it was
  // added. The 25 hours end at ten the next day, so the daily one for 9:30 has rung twice.
  expect(await rung()).toEqual(['Plan tomorrow', 'Your flight leaves tomorrow', 'Plan tomorrow'])
})

describe('a task for the assistant', () => {
  const ask = (title: string, minutes: number) =>
    add(title, { kind: 'once', at: Date.now() + minutes * MINUTE }, `Look into ${title}`)

  async function isAsked(): Promise<void> {
    // Waits in real time without moving the fake clock. If the model is never asked, this doesn't
    // end and the test times out.
    while (model.waiting.length === 0) await new Promise(setImmediate)
  }

  /** Waits until the model is asked about a task, answers, and returns the title of the task. */
  async function answerNext(): Promise<string> {
    await isAsked()
    const { asked, answer } = model.waiting.shift()!
    answer('Nothing new.')
    // The turn ends a little after the answer. The label is compared, rather than waiting for no
    // turn at all, because the next task may start right away.
    while (ombrel.runningTurn()?.label === titleIn(asked)) await new Promise(setImmediate)
    return titleIn(asked)
  }
  const titleIn = (asked: string) => /"(.+?)"/.exec(asked)![1]!

  beforeEach(() => {
    // Fails if the folder already exists, so the start in the outer `beforeEach` must not have
    // created it.
    mkdirSync(`${process.env.HOME}/.ombrel`)
    const http = { url: 'http://127.0.0.1:1/mcp', token: 'token' }
    writeFileSync(`${process.env.HOME}/.ombrel/daemon.endpoint.json`, JSON.stringify({ pid: 42, http }))
  })

  test('waits until the one before it is done, while reminders ring on time', async () => {
    const news = ask('news', 2)
    const mail = ask('mail', 1)
    once('Tea', 3 * MINUTE)
    await pass(4 * MINUTE)
    // `mail` has been waiting for its answer since minute 1, and its title is added to the
    // conversation only when it is done. `Tea` rings at minute 3 regardless.
    expect(await rung()).toEqual(['Tea'])
    // The task that waits is still due in the file, so neither a quit nor a crash loses it.
    expect([stored(mail).enabled, stored(news).enabled]).toEqual([false, true])
    const brief = ask('brief', 24 * 60)
    // `news` is already waiting and `brief` is asked for twice, yet each runs once, after `mail`.
    for (const { id } of [brief, news, brief]) ombrel.runNow(id)
    expect([await answerNext(), await answerNext(), await answerNext()]).toEqual(['mail', 'news', 'brief'])
    await pass(10 * MINUTE)
    expect([await rung(), ombrel.runningTurn()]).toEqual([['Tea', 'mail', 'news', 'brief'], null])
    // Running it by hand doesn't use up the planned run in 24 hours.
    expect(stored(brief).enabled).toBe(true)
  })

  test('runs again after the next start when Ombrel was closed in the middle of it', async () => {
    ask('mail', 1)
    ask('news', 2)
    await pass(3 * MINUTE)
    await isAsked()
    // The question of the closed run would otherwise be taken for one of the new run.
    model.waiting = []
    ombrel = await start()
    // Tasks for the assistant also wait for a recording to end, so the interrupted one must not
    // start in the next minute.
    ombrel.setRunningWork({ isRecording: true })
    await pass(MINUTE)
    expect(ombrel.runningTurn()).toBeNull()
    ombrel.setRunningWork({ isRecording: false })
    await pass(MINUTE)
    expect([await answerNext(), await answerNext()]).toEqual(['mail', 'news'])
    ombrel = await start()
    await pass(HOUR)
    expect([await rung(), model.waiting]).toEqual([['mail', 'news'], []])
  })

  test('is given up, and the user is told, when Ombrel was closed in the middle of it three times', async () => {
    const mail = ask('mail', 1)
    // The first round is the planned run, and the other two are repeats after a restart. After the
    // third cut, the model isn't asked again.
    for (let ends = 0; ends < 3; ends++) {
      await pass(2 * MINUTE)
      await isAsked()
      model.waiting = []
      ombrel = await start()
    }
    await pass(MINUTE)
    while (ombrel.runningTurn()) await new Promise(setImmediate)
    const { rows } = await ombrel.conversation()
    expect(rows.at(-1)?.content).toContain('"mail" didn\'t go through this time')
    expect(model.waiting).toEqual([])
    expect(stored(mail)).not.toHaveProperty('retryAt')
  })

  test('that was missed while the computer was off is told when it was due', async () => {
    ask('mail', 1)
    // Moves the clock without firing any timer, and the restart then clears the timers, as if the
    // computer had been off at 09:01.
    vi.setSystemTime(Date.now() + 2 * HOUR)
    ombrel = await start()
    await pass(MINUTE)
    await isAsked()
    expect(model.waiting[0]!.asked).toContain('This task was due today 09:01 and comes only now')
    await answerNext()
  })

  test.each([
    ['is not repeated much later that day', 16, 0],
    ['runs only once the next day, when it is due again', 24, 1],
  ])('that is a routine and was cut off %s', async (_, hours, runs) => {
    add('brief', { kind: 'daily', hh: 9, mm: 30 }, 'Write a brief')
    await pass(HOUR)
    await isAsked()
    model.waiting = []
    // The new start is at 01:40 the next day with 16 hours, and at 09:40 with 24. In the second
    // case the run cut off yesterday and the one due at 9:30 become a single run, which isn't
    // announced as late.
    vi.setSystemTime(new Date(2026, 9, 1, 9, 40).getTime() + hours * HOUR)
    ombrel = await start()
    await pass(MINUTE)
    for (let run = 0; run < runs; run++) {
      await isAsked()
      expect(model.waiting[0]!.asked).not.toContain('comes only now')
      await answerNext()
    }
    // Gives a second run the time to show up, if there were one.
    await pass(10 * MINUTE)
    expect([await rung(), model.waiting]).toMatchObject([{ length: runs }, []])
  })
})

test('a reminder rings with its new title at its new time, and not at all once it is deleted', async () => {
  const tea = once('Tea', MINUTE)
  const call = once('Call Lena', MINUTE)
  const { BY_USER, updateSchedule } = await import('../tasks/schedules/schedule-changes.ts')
  updateSchedule(tea.id, { title: 'Coffee', spec: { kind: 'once', at: Date.now() + 10 * MINUTE } }, BY_USER)
  ombrel.deleteSchedule(call.id)
  await pass(5 * MINUTE)
  expect(await rung()).toEqual([])
  await pass(5 * MINUTE)
  // A new time that it gets while its card is still shown makes it ring again.
  updateSchedule(tea.id, { spec: { kind: 'once', at: Date.now() + MINUTE } }, BY_USER)
  // The new time has been set but hasn't come yet, so the change alone must not ring.
  expect(await rung()).toEqual(['Coffee'])
  await pass(MINUTE)
  expect(await rung()).toEqual(['Coffee', 'Coffee'])
})

describe('when Ombrel was not running', () => {
  // Each reminder was written on October 1 and due at 09:01. Once it is late, words such as
  // "tomorrow" would mislead, so they are turned into what they mean now: "today" after 24 hours
  // and "Oct 2" after 72. With 0 hours, the few seconds until the start has finished don't count
  // as late.
  test.each([
    [0, 'Leave in 10 minutes', 'Reminder: Leave in 10 minutes'],
    [2, 'Leave in 10 minutes', 'Late reminder, due today 09:01: Leave in 10 minutes'],
    [24, '给妈妈打电话', '迟到的提醒，原定昨天 09:01：给妈妈打电话'],
    [24, 'Call Lena tomorrow', 'Late reminder, due yesterday 09:01: Call Lena today'],
    [72, 'Call Lena tomorrow at 3pm', 'Late reminder, due Thu, Oct 1, 09:01: Call Lena Oct 2 at 3pm'],
    [24, '今晚吃药', '迟到的提醒，原定昨天 09:01：10月1日晚吃药'],
  ])('a reminder that is %i hours late says when it was due: %s', async (hours, note, expected) => {
    const reminder = once(note, MINUTE)
    vi.setSystemTime(Date.now() + MINUTE + hours * HOUR)
    ombrel = await start()
    await pass(10 * SECOND)
    expect(ombrel.getBannerPayload()).toMatchObject({ text: expected })
    expect(stored(reminder).enabled).toBe(false)
  })

  test('a reminder that was about to ring when Ombrel crashed rings once after the next start', async () => {
    const folder = `${process.env.HOME}/.ombrel/bot`
    once('Tea', MINUTE)
    // Keeps the schedules as they stood at the first change during the ringing, since a promise
    // ignores later calls of `crash`. `Tea` was added before the listener, so adding it isn't that
    // change.
    const atTheCrash = new Promise<string>((crash) =>
      ombrel.schedulesChanged.on(() => crash(readFileSync(`${folder}/schedules.json`, 'utf8'))),
    )
    await pass(MINUTE)
    writeFileSync(`${folder}/schedules.json`, await atTheCrash)
    // Together with the restored schedules, this is the state of a crash before the conversation
    // was stored. Two starts follow, to show that the first one settles it.
    rmSync(`${folder}/conversation.json`)
    for (let starts = 0; starts < 2; starts++) {
      ombrel = await start()
      await pass(10 * MINUTE)
    }
    expect(await rung()).toEqual(['Tea'])
  })
})

test('reminders still ring on time after the clock was a day ahead for a minute', async () => {
  const HOURS = [2, 20, 26]
  for (const hours of HOURS) once(`In ${hours} hours`, hours * HOUR)
  // Its time also passes twice, by the wrong clock and by the right one, but a reminder that the
  // user switched off must not come back when the clock is corrected.
  const gone = once('Switched off', 5 * HOUR)
  ombrel.setScheduleEnabled(gone.id, false)
  vi.setSystemTime(Date.now() + 24 * HOUR)
  await pass(MINUTE)
  // By the wrong clock, these two are late.
  const early = ['In 2 hours', 'In 20 hours']
  expect(await rung()).toEqual(early)
  vi.setSystemTime(Date.now() - 24 * HOUR)
  await pass(19 * HOUR)
  // It is now 04:01 of the next day by the right clock. The first reminder has rung again at 11:00
  // as planned, and the one for 05:00 is still to come.
  expect((await rung()).sort()).toEqual(['In 2 hours', ...early])
  await pass(8 * HOUR)
  expect((await rung()).sort()).toEqual([
    'In 2 hours',
    'In 2 hours',
    'In 20 hours',
    'In 20 hours',
    'In 26 hours',
  ])
})

describe('a routine', () => {
  const daily = (hh: number, mm: number) => add('Stretch', { kind: 'daily', hh, mm })

  test('runs once a day when summer time begins and ends', async () => {
    vi.setSystemTime(new Date(2026, 9, 24, 12))
    daily(2, 30)
    // Counts only what rings within these days, so earlier runs don't matter.
    const days = async (count: number) => {
      const before = (await rung()).length
      await pass(count * 24 * HOUR)
      return (await rung()).length - before
    }
    // The night of the 25th has half past two twice.
    expect(await days(2)).toBe(2)
    vi.setSystemTime(new Date(2027, 2, 27, 12))
    // Whatever the jump over five months sets off falls into this minute and stays out of the
    // count below.
    await pass(MINUTE)
    // The night of the 28th has none.
    expect(await days(2)).toBe(2)
  })

  test('runs once, and then daily as before, when the clock is set back or forward', async () => {
    const { id } = daily(10, 0)
    await pass(HOUR)
    vi.setSystemTime(new Date(2026, 9, 1, 9, 30))
    await pass(HOUR)
    // It ran at ten, and the hour from 9:30 passes ten again without a second run on the same day.
    expect(await rung()).toEqual(['Stretch'])
    vi.setSystemTime(new Date(2030, 9, 1, 9, 59))
    await pass(HOUR)
    vi.setSystemTime(new Date(2026, 9, 1, 11))
    await pass(MINUTE)
    // The visit to 2030 must not leave the next run there, or the routine would be silent for
    // years.
    expect(stored({ id } as Schedule).nextRunAt).toBe(new Date(2026, 9, 2, 10).getTime())
  })

  test('for half past nine runs at noon when the computer wakes up then', async () => {
    daily(9, 30)
    desk.seat.emit('suspend')
    // A sleeping computer may wake up for a moment, with nobody there.
    await pass(HOUR)
    vi.setSystemTime(new Date(2026, 9, 1, 12))
    desk.seat.emit('resume')
    await pass(11 * SECOND)
    // After waking up, the missed run is held back for more than 11 seconds, and comes before 13
    // have passed.
    expect(await rung()).toEqual([])
    await pass(2 * SECOND)
    expect(await rung()).toEqual(['Stretch'])
  })
})

test('a reminder comes on time during a recording', async () => {
  ombrel.setRunningWork({ isRecording: true })
  once('Leave for the train', MINUTE)
  await pass(MINUTE)
  expect(ombrel.getBannerPayload()).toMatchObject({ text: 'Reminder: Leave for the train' })
})

test('on a full disk reminders still ring, and each only once', async () => {
  const missed = add('News', { kind: 'once', at: Date.now() + MINUTE }, 'Look for news')
  const tea = once('Tea', 8 * HOUR)
  add('Pills', { kind: 'daily', hh: 18, mm: 0 })
  setDiskFull(true)
  // It is now 16:01, and the 26 hours that follow end at 18:01 the next day: `Tea` is due once at
  // 17:00 and `Pills` twice at 18:00. `News`, seven hours late, isn't made up for.
  vi.setSystemTime(missed.nextRunAt + 7 * HOUR)
  await pass(26 * HOUR)
  expect(await rung()).toEqual(['Tea', 'Pills', 'Pills'])
  setDiskFull(false)
  // With room on the disk again, nothing that rang in the meantime may ring once more.
  await pass(10 * MINUTE)
  expect(await rung()).toEqual(['Tea', 'Pills', 'Pills'])
  expect([stored(tea).enabled, stored(missed).enabled]).toEqual([false, false])
})

test('while a change of account waits for running work, reminders ring on time and other tasks wait', async () => {
  once('Tea', MINUTE)
  add('News', { kind: 'once', at: Date.now() + MINUTE }, 'Look into the news')
  ombrel.setRunningWork({ isWindingDown: true })
  await pass(MINUTE)
  expect([await rung(), ombrel.runningTurn()]).toEqual([['Tea'], null])
  ombrel.setRunningWork({ isWindingDown: false })
  // The end of the waiting is followed by a look at once, so `News` starts without any time
  // passing. Its question stays unanswered, which keeps the turn running for the check.
  ombrel.checkTasksSoon()
  await pass(0)
  expect(ombrel.runningTurn()).toMatchObject({ label: 'News' })
})

test('no reminder rings when Ombrel is about to restart for another account', async () => {
  once('Tea', MINUTE)
  ombrel.setRunningWork({ isRelaunching: true })
  // Moves the clock directly, since `pass` would also wait for the conversation to be stored.
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect(await rung()).toEqual([])
})
