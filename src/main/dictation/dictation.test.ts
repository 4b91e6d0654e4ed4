// Tests dictation with the complete stand-in of the local service. The tests say what is spoken, press the keys and
// control the clock.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startLocalService, type TestLocalService, testGateway } from '../../../stand-ins/testing.ts'
import type { DictationMode } from '../../shared/contract/dictation.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeProgram } from '../../testing/mac.ts'
import { openMainWindow } from '../../testing/main-window.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { NO_ANSWER } from './messages.ts'

/**
 * One gateway serves all the tests here, and afterEach resets it between them. Its environment has
 * to be in `process.env` before openOmbrel loads the application's modules.
 */
const gateway = await testGateway()
Object.assign(process.env, gateway.environment)
afterAll(() => gateway.close())

useFreshHome()

/**
 * Keeps the real setTimeout, taken before beforeEach installs the fake one. Without it, realTime
 * would wait on a clock that moves only when a test moves it.
 */
const startTimer = setTimeout
const realTime = (ms: number) => new Promise((resume) => startTimer(resume, ms))

let ombrel: Awaited<ReturnType<typeof openOmbrel>>
let localService: TestLocalService
let keys: FileHandle | undefined

beforeEach(async () => {
  // Only the date and these four timer functions are faked, so sockets, files and child processes
  // go on in real time. Months count from zero: the clock starts on 5 March 2026 at 09:07, which
  // the first test finds again in the name and text of the journal.
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    now: new Date(2026, 2, 5, 9, 7),
  })
  writeData('desktop-settings.json', { onboarded: true })
  localService = await startLocalService({ conversation: 'none', gatewayUrl: gateway.url })
  await localService.signIn()
  ombrel = await openOmbrel()
})
afterEach(async () => {
  // Read before the cancel, because stopListening needs the dictation that was current until then.
  const dictation = ombrel.currentDictation()
  ombrel.cancelDictation()
  // A request to stop that is still on its way would reach the local service of the next test.
  if (dictation) await ombrel.stopListening(dictation)
  ombrel.stopKeyMonitor()
  // Tests that don't call startWithKeys have no handle. Clearing the variable keeps them from
  // closing the one of an earlier test again.
  await keys?.close()
  keys = undefined
  await localService.stop()
  await gateway.reset()
  // Only now: a request to stop that has just failed is repeated after a second, which the clock of this test never reaches.
  vi.useRealTimers()
})

async function openOmbrel() {
  // Gives each test new copies of the application's modules, and with them fresh module state,
  // such as the flags in dictation.ts that remember a permission message or a quit. The imports
  // below must therefore be dynamic and come after this call: a static import would give an
  // instance that the opened window doesn't share.
  vi.resetModules()
  const { desk, page } = await openMainWindow({ resourcesFolder: join(homedir(), 'resources') })
  const { watchQuit } = await import('../app/quit.ts')
  watchQuit()
  return {
    desk,
    main: page,
    ...(await import('./current-dictation.ts')),
    ...(await import('./dictation.ts')),
    ...(await import('./endings.ts')),
    ...(await import('./gestures.ts')),
    ...(await import('./dictation-history.ts')),
    ...(await import('./key-monitor.ts')),
    ...(await import('./overlay-state.ts')),
    ...(await import('./service-calls.ts')),
  }
}

/**
 * Starts dictation with a helper program that reports the keys that the test presses, and records the commands that it
 * gets.
 */
async function startWithKeys(): Promise<void> {
  const pipe = join(homedir(), 'keys')
  // What the test writes to this pipe reaches the helper's standard output through the second
  // `cat`. The script first copies its standard input to descriptor 3, because a shell without job
  // control gives a background command an empty input, and the first `cat` would record nothing.
  execFileSync('mkfifo', [pipe])
  // Ombrel kills the program that reads the keys, and the other one ends with its input. So neither is left waiting.
  installHelper(`exec 3<&0; cat <&3 >> '${homedir()}/orders' & exec cat '${pipe}'`)
  // Has to come before the pipe is opened: opening a named pipe for writing waits until somebody
  // opens it for reading, and here that is the helper which this call starts.
  ombrel.startDictation()
  keys = await open(pipe, 'w')
}

/**
 * Must run before startDictation, which starts the program. The folder is the one that openOmbrel
 * passes as `resourcesFolder`.
 */
const installHelper = (script: string) =>
  writeProgram(join(homedir(), 'resources', 'OmbrelInputMonitor'), script)

/**
 * Events are JSON objects, one to a line, so the line break completes the event: `press('fn_up')`
 * writes `{"event":"fn_up"}`. The names are the keys of the KEYS table in dictation.ts. Works only
 * after startWithKeys has opened the pipe.
 */
const press = (event: string) => keys!.write(`${JSON.stringify({ event })}\n`)
/**
 * The commands add up over a whole test. Waiting for `orders()` therefore shows that a first
 * command has come, but says nothing about a second one.
 */
const orders = () => (existsSync(`${homedir()}/orders`) ? readFileSync(`${homedir()}/orders`, 'utf8') : '')
const shown = () => ombrel.getDictationOverlayState()
const clipboard = () => ombrel.desk.clipboard.readText()

/** Waits in real time for other programs, while the clock of the application stands still. */
async function until(isSo: () => unknown): Promise<void> {
  // There is no limit here, so a condition that doesn't come true ends with the time limit of the
  // test runner. The result is awaited, which lets conditions be asynchronous.
  while (!(await isSo())) await realTime(5)
}
const untilShown = (phase: string) => until(() => shown().phase === phase)

/** Lets the timers run until Ombrel notices that the local service has stopped, without moving the time of day. */
async function untilServiceIsMissed(): Promise<void> {
  const now = Date.now()
  while (shown().phase === 'listening') {
    vi.advanceTimersByTime(100)
    vi.setSystemTime(now)
    // The timers merely set off work. Requests to the dead process fail in real time, so each step
    // of 100 ms is followed by a short real pause.
    await realTime(20)
  }
}

/**
 * Begins without a held key, so no release ends the dictation. It returns once the overlay shows
 * exactly these words, and the caller can then end the dictation knowing that they have arrived.
 */
async function speak(words: string, mode: DictationMode = 'fix'): Promise<void> {
  ombrel.triggerDictation(mode)
  await untilShown('listening')
  await localService.dictate(words)
  await until(() => shown().text === words)
}

/**
 * Cuts off `/v1/dictation/`, which is 14 characters long, and adds the body: a request to
 * `/v1/dictation/arm` becomes `arm {"enabled":false}`.
 */
const asked = async () =>
  (await localService.asked('/v1/dictation')).map(({ path, body }) => `${path.slice(14)} ${body}`)

test('words that are spoken while a key is held are inserted, and the clipboard is restored', async () => {
  await startWithKeys()
  await ombrel.desk.clipboard.writeText('copied before')
  await press('fn_down')
  await untilShown('listening')
  await localService.dictate('See you', false)
  await until(() => shown().text === 'See you')
  // Makes the press a long one, so that the release ends the dictation at once. Without this
  // second it would count as a short press, after which a second one is awaited. setSystemTime
  // moves the date but fires no timers.
  vi.setSystemTime(Date.now() + 1000)
  await press('fn_up')
  await until(() => orders().includes('{"cmd":"paste"}\n'))
  expect(await clipboard()).toBe('See you')

  // The words must stay on the clipboard until the other application has had time to paste them.
  // The old content comes back only when this time has run out.
  await vi.advanceTimersByTimeAsync(400)
  await untilShown('success')
  expect(await clipboard()).toBe('copied before')
  expect(ombrel.listHistory()).toMatchObject([
    { mode: 'fix', raw: 'See you', result: 'See you', status: 'ok' },
  ])
  expect(readData('wiki/default/raw/journal/2026-03-05.md')).toContain('\n- **09:07** — See you\n')
  vi.advanceTimersByTime(900)
  expect(shown().phase).toBe('hidden')
})

test('after a double press the dictation continues until the next press, and a tap doesn’t end it', async () => {
  await startWithKeys()
  await press('fn_down')
  await untilShown('listening')
  // The clock stands still between these events, so the two presses follow each other at once and
  // count as a double press.
  await press('fn_up')
  await press('fn_down')
  await until(() => shown().locked)
  await press('fn_up')
  await press('ctrl_tap')
  // Long enough for the wait for a second press to run out, which would end the dictation here if
  // it weren't locked.
  vi.advanceTimersByTime(1000)
  await localService.dictate('Locked')
  await until(() => shown().text === 'Locked')
  expect(shown()).toEqual({ phase: 'listening', mode: 'fix', locked: true, text: 'Locked' })
  await press('fn_down')
  await until(() => orders())
  await vi.advanceTimersByTimeAsync(400)
  await untilShown('success')

  // After a single short press, the dictation waits for a second one and then ends.
  await press('ropt_down')
  await untilShown('listening')
  expect(shown().mode).toBe('ask')
  await press('ropt_up')
  await press('ctrl_shift_tap')
  // That nothing happens can't be waited for. The real pause gives the tap time to get through the
  // pipe before the phase is checked.
  await realTime(50)
  expect(shown().phase).toBe('listening')
  await vi.advanceTimersByTimeAsync(400)
  await until(() => shown().message === "Didn't catch that")
  // The newest entry comes first: the question without words, then the locked dictation.
  expect(ombrel.listHistory().map(({ status }) => status)).toEqual(['empty', 'ok'])
})

test('if the helper program fails while a key is held, the dictation ends after a silence', async () => {
  await startWithKeys()
  await press('fn_down')
  await untilShown('listening')
  await localService.dictate('Call Lena back')
  await until(() => shown().text)
  // A line of 20,000 characters without an end is no event, and the application gives up the
  // helper. The release of the key can then no longer be reported, so the dictation becomes locked
  // and is left to end by silence.
  await keys!.write('x'.repeat(20_000))
  await until(() => shown().locked)
  vi.advanceTimersByTime(22_000)
  await until(() => shown().message === COPIED)
  expect(await clipboard()).toBe('Call Lena back')
})

const PASTE = process.platform === 'darwin' ? '⌘V' : 'Ctrl+V'
/**
 * The test above uses this constant before its declaration. That works because test bodies run
 * after the whole module has been evaluated.
 */
const COPIED = `Copied to clipboard — press ${PASTE} to insert`
const PASTE_IT = `Copied to clipboard — paste with ${PASTE}`

// Each row gives the name of an ending, the message expected in the overlay, and the action that
// causes it. The action may return a promise or nothing, as the test awaits it either way.
test.each<[string, string, () => unknown]>([
  ['twenty seconds of silence', COPIED, () => vi.advanceTimersByTime(22_000)],
  [
    'a stop of the local service because of a silence',
    COPIED,
    () => {
      // Only the date moves, by 11 seconds, and no timer fires. So the local service ends this
      // dictation, not the twenty seconds of the first row.
      vi.setSystemTime(Date.now() + 11_000)
      return localService.endDictation()
    },
  ],
  ['an error of the local service', COPIED, () => localService.endDictation('The microphone is gone')],
  [
    'a crash of the local service',
    PASTE_IT,
    () => {
      // SIGKILL can't be handled, so the local service has no chance to report its end. Ombrel has
      // to notice by itself.
      process.kill(localService.pid, 'SIGKILL')
      return untilServiceIsMissed()
    },
  ],
  [
    'a stop of the local service without a message',
    PASTE_IT,
    async () => {
      // Ends the session directly with its id, past the running dictation, whose overlay goes on
      // listening until the timers show that the session is gone.
      await ombrel.endSession(ombrel.currentDictation()!.sessionId!)
      await untilServiceIsMissed()
    },
  ],
  ['the beginning of a meeting', PASTE_IT, () => localService.startMeeting()],
  [
    'a request to stop for a session that the local service doesn’t know',
    PASTE_IT,
    async () => {
      // The answer is set up before confirmDictation, because that call sends the request.
      await localService.next({ path: '/v1/dictation/stop', status: 404 })
      ombrel.confirmDictation()
    },
  ],
  [
    'a request to stop without an answer',
    PASTE_IT,
    async () => {
      // Two resets, so that a single repetition doesn't get an answer either.
      await localService.next({ path: '/v1/dictation/stop', does: 'reset', times: 2 })
      ombrel.confirmDictation()
    },
  ],
  ['turning dictation off', 'Dictation turned off', () => ombrel.applyDictationSettings({ enabled: false })],
])('the words are saved in the history and on the clipboard after %s', async (_, message, end) => {
  await speak('Call Lena back')
  await end()
  await until(() => shown().message)
  expect(shown()).toMatchObject({ phase: 'error', message })
  expect(await clipboard()).toBe('Call Lena back')
  expect(ombrel.listHistory()).toMatchObject([
    { raw: 'Call Lena back', result: 'Call Lena back', status: 'ok' },
  ])
})

test('words that only arrive after an error of the local service are saved too', async () => {
  ombrel.triggerDictation('fix')
  await untilShown('listening')
  // This waits until Ombrel reads the stream of words, although no word has been recognised yet.
  await localService.dictate('', false)
  // The answer to the stop request is the only place where these words appear, since the stream
  // has brought none. It must be ready before the error, which sets off that request.
  await localService.next({ path: '/v1/dictation/stop', json: { full_text: 'Call Lena back' } })
  await localService.endDictation('The microphone is gone')
  await until(() => ombrel.listHistory().length)
  expect(shown()).toMatchObject({ phase: 'error', message: 'The microphone is gone' })
  expect(await clipboard()).toBe('Call Lena back')
})

test('words that can’t be saved in the history stay on the clipboard', async () => {
  await startWithKeys()
  // A folder in the place of the history file makes it impossible to write the file. The old
  // clipboard is then not restored, unlike in the first test, because the words would exist
  // nowhere else.
  mkdirSync(join(homedir(), '.ombrel/data/dictation-history.json'), { recursive: true })
  await speak('Call Lena back')
  ombrel.confirmDictation()
  await until(orders)
  await vi.advanceTimersByTimeAsync(400)
  await untilShown('success')
  expect(await clipboard()).toBe('Call Lena back')

  // Lets the success message disappear, as after the 900 ms in the first test, before the next
  // dictation begins.
  await vi.advanceTimersByTimeAsync(900)
  // Both requests for the translation fail, so the spoken words themselves have to remain on the
  // clipboard.
  await gateway.next({ path: '/v1/', having: 'transcribed from one language', status: 500, times: 2 })
  await speak('See you at noon', 'translate')
  ombrel.confirmDictation()
  await untilShown('error')
  expect(await clipboard()).toBe('See you at noon')
})

test('if the local service starts too late, that session is stopped and the next dictation works', async () => {
  await localService.next({ path: '/v1/dictation/start', does: 'pass', delayMs: 600 })
  ombrel.triggerDictation('fix')
  // The real 50 ms let the request leave. The ten seconds after it pass on the fake clock alone,
  // so Ombrel gives up while the answer, delayed by 600 real milliseconds, is still on its way.
  await realTime(50)
  vi.advanceTimersByTime(10_000)
  expect(shown()).toMatchObject({ phase: 'error', message: NO_ANSWER.en })
  ombrel.triggerDictation('fix')
  ombrel.cancelDictation()
  ombrel.triggerDictation('fix')
  await untilShown('listening')
  const steps = (await asked()).map((request) => request.split(' ')[0])
  // Three dictations were triggered but two starts are expected: the late one and the last. The
  // one cancelled at once must not reach the local service. The order is start, stop, start, so
  // the last start (2) comes after the stop (1).
  expect(steps.filter((step) => step === 'start')).toHaveLength(2)
  expect(steps.lastIndexOf('start')).toBeGreaterThan(steps.indexOf('stop'))
})

test('the request to close the microphone is repeated until it works', async () => {
  await speak('Call Lena back')
  await localService.next({ path: '/v1/dictation/stop', status: 500, times: 2 })
  ombrel.confirmDictation()
  await untilShown('error')
  // Two requests fail and the third works. The clock moves in steps of 500 ms because a failed
  // request is repeated only after a while, and the real pause lets each one arrive.
  while ((await asked()).filter((request) => request.startsWith('stop')).length < 3) {
    vi.advanceTimersByTime(500)
    await realTime(5)
  }
  ombrel.triggerDictation('fix')
  await untilShown('listening')
})

test('quitting during a dictation waits for the last words', async () => {
  await startWithKeys()
  await speak('Call Lena', 'translate')
  // The test doesn't wait until this word is shown, so it can still be on its way when the quit
  // begins.
  await localService.dictate('back')
  ombrel.desk.application.quit()
  // Checked without any wait: an entry is stored at the moment of the quit, in case the rest
  // doesn't succeed. It is completed below when the last words have come.
  expect(ombrel.listHistory()).toMatchObject([{ mode: 'translate', status: 'error', result: '' }])
  // The quit is held back while the words are being saved. saveWordsForQuit limits that wait to
  // two seconds.
  expect(ombrel.desk.seat.ending()).toBeNull()
  await until(() => ombrel.desk.seat.ending())
  expect(ombrel.listHistory()).toMatchObject([{ raw: 'Call Lena back', status: 'error' }])
  expect(await clipboard()).toBe('Call Lena back')
  expect(ombrel.isKeyMonitorRunning()).toBe(false)
  expect(await asked()).toContainEqual(expect.stringContaining('stop'))
  // The quit doesn't wait for this request, so it may arrive a little later.
  await until(async () => (await asked()).includes('arm {"enabled":false}'))

  // The user cancels the quit, as after a question about something else.
  const { resetQuitting } = await import('../windows/quitting.ts')
  resetQuitting()
  // Starts the keys again only because stopDictationForQuit noted that they were in use.
  // isQuitting must be false by then, or startDictation would return without doing anything.
  ombrel.resumeDictation()
  expect(ombrel.isKeyMonitorRunning()).toBe(true)
})

test('a question is answered where the user types, and can be tried again from the history if that fails', async () => {
  await startWithKeys()
  const ask = async (question: string) => {
    await press('ropt_down')
    await untilShown('listening')
    await localService.dictate(question)
    await until(() => shown().text === question)
    vi.setSystemTime(Date.now() + 1000)
    await press('ropt_up')
  }
  // Two errors are needed, since the model is first asked before all words are confirmed.
  await gateway.next({ path: '/v1/', having: 'spoken question', status: 500, times: 2 })
  await ask('When is the launch?')
  await untilShown('error')
  expect(shown().message).toBe("Couldn't get an answer — try again")
  const [failed] = ombrel.listHistory()
  expect(failed).toMatchObject({
    raw: 'When is the launch?',
    result: '',
    status: 'error',
    error: shown().message,
  })

  await gateway.say('On 4 May.', 'spoken question')
  const retried = await ombrel.retryDictation(failed!.id)
  // The exact time can be compared because the fake clock stands still between the retry and this
  // line.
  expect(retried).toMatchObject({ id: failed!.id, result: 'On 4 May.', status: 'ok', retriedAt: Date.now() })
  // Covers both the `error` field and the status of that name, so neither may be left in the
  // stored file after the retry.
  expect(readData('data/dictation-history.json')).not.toContain('"error"')

  await gateway.say('Lena does.', 'spoken question')
  await ask('Who pays?')
  await until(() => orders())
  expect(await clipboard()).toBe('Lena does.')
  await vi.advanceTimersByTimeAsync(400)
  await untilShown('success')

  // A global shortcut rather than an event of the helper. startDictation registers it for
  // `controlTapped('ask')`, so the same keys begin and end the question, which goes to the chat
  // instead of being answered in place.
  ombrel.desk.seat.press('Control+Space')
  await untilShown('listening')
  await localService.dictate('And who signs?')
  ombrel.desk.seat.press('Control+Space')
  await until(() => shown().message === 'Asked Ombrel')
  expect(ombrel.main.received).toContainEqual(['snap:ask', 'And who signs?'])
  expect(ombrel.listHistory()[0]).toMatchObject({ mode: 'ask', result: '→ Ombrel Chat' })
})

test('Escape and Cancel end a dictation without saving it, even while the model is answering', async () => {
  await speak('Never mind')
  ombrel.desk.seat.press('Escape')
  expect(shown()).toMatchObject({ phase: 'error', message: 'Cancelled' })
  // With no dictation left to cancel, Ombrel must not hold on to Escape, which other applications
  // need.
  expect(ombrel.desk.seat.press('Escape')).toBe(false)

  await gateway.say('Macht nichts', 'transcribed from one language', { held: true })
  await speak('Never mind', 'translate')
  ombrel.confirmDictation()
  // Cancelling is of interest only once the model has been asked. Its answer is held back until
  // the reset below, after which the pause shows that the ended request doesn't bring the overlay
  // back.
  await until(async () => (await gateway.asked()).length)
  ombrel.cancelDictation()
  expect(shown().phase).toBe('hidden')
  await gateway.reset()
  await realTime(50)
  expect(shown().phase).toBe('hidden')

  // A question for the chat first waits until it is known whether somebody is signed in.
  await localService.reset()
  await localService.next({ path: '/v1/me', json: { signed_in: true }, held: true })
  await speak('Never mind', 'ask')
  ombrel.confirmDictation()
  await until(async () => (await localService.asked('/v1/me')).length)
  ombrel.cancelDictation()
  await localService.reset()
  await realTime(50)
  expect(shown().phase).toBe('hidden')
  expect(ombrel.main.received).not.toContainEqual(['snap:ask', 'Never mind'])

  expect(ombrel.listHistory()).toEqual([])
  expect(await clipboard()).toBe('')
})

test('while dictation is switched off, no key or request starts it', async () => {
  writeData('desktop-settings.json', { dictation: { enabled: false } })
  // This helper would keep running if it were started, so the check at the end can't pass just
  // because the program has ended by itself.
  installHelper('exec cat')
  ombrel.startDictation()
  ombrel.triggerDictation('fix')
  ombrel.keyDown('fn')
  ombrel.rearmService()
  // Changes another setting while dictation is off. As it wasn't on before either,
  // applyDictationSettings neither starts nor stops anything, and not even an `arm` request may be
  // sent.
  ombrel.applyDictationSettings({ language: 'en' })
  ombrel.desk.application.quit()
  await realTime(100)
  expect(await asked()).toEqual([])
  expect(ombrel.isKeyMonitorRunning()).toBe(false)
})

test('turning dictation off while the user speaks closes the microphone, and no words are sent to a model', async () => {
  await startWithKeys()
  await speak('Call Lena back')
  // Off, on and off again without a pause. With the start in startWithKeys that makes four `arm`
  // requests: true, false, true, false. The last to arrive must be false, or the local service
  // would stay ready for dictations.
  for (const enabled of [false, true, false]) ombrel.applyDictationSettings({ enabled })
  // Stands for something the user copies after the words were saved. The late end of the dictation
  // must not overwrite it.
  await ombrel.desk.clipboard.writeText('copied since')
  const arms = async () => (await asked()).filter((request) => request.startsWith('arm'))
  await until(async () => (await arms()).length === 4)
  expect((await arms()).at(-1)).toBe('arm {"enabled":false}')
  await until(async () => (await asked()).some((request) => request.startsWith('stop')))

  const before = await asked()
  ombrel.triggerDictation('ask')
  ombrel.keyDown('fn')
  // A minute of timers gives any repetition or delayed start a chance to run before the requests
  // are compared.
  vi.advanceTimersByTime(60_000)
  await realTime(50)
  expect(await asked()).toEqual(before)
  expect(await gateway.asked('/v1/deepseek')).toEqual([])
  expect(await clipboard()).toBe('copied since')
})

test('without the Accessibility permission the words stay on the clipboard, and the user is told why', async () => {
  await startWithKeys()
  await press('permission_missing')
  await until(() => shown().message)
  expect(shown().message).toMatch(/^Voice dictation is off — grant accessibility in/)
  await speak('Call Lena back')
  ombrel.confirmDictation()
  await untilShown('error')
  expect(shown().message?.startsWith(`${PASTE_IT}. Grant Accessibility in`)).toBe(true)
  expect(await clipboard()).toBe('Call Lena back')
  // No paste command may be sent, since the helper has reported that it lacks the permission.
  expect(orders()).toBe('')
  expect(ombrel.main.received).toContainEqual(['permissions:nudge', expect.stringContaining('Accessibility')])

  // A key event shows that the program has got the permission.
  await press('ctrl_tap')
  await untilShown('listening')
  await localService.dictate('Thanks')
  await press('ctrl_tap')
  await until(() => orders())
})

test.each([
  ['ends at once', 'exit 1'],
  ['writes nonsense without end', 'exec yes nonsense'],
  ['writes without ever ending a line', `exec tr '\\0' x < /dev/zero`],
])(
  'with a helper program that %s only the keys stop working, and the user is told once',
  async (_, script) => {
    installHelper(script)
    ombrel.startDictation()
    const nudges = () => ombrel.main.received.filter(([event]) => event === 'permissions:nudge')
    // Several rounds of failure and restart, with two seconds on the clock for the next attempt.
    // The single message expected below shows that the restarts don't repeat it.
    for (let restart = 0; restart < 5; restart++) {
      await until(() => !ombrel.isKeyMonitorRunning())
      vi.advanceTimersByTime(2000)
    }
    expect(nudges()).toEqual([['permissions:nudge', expect.stringContaining('Dictate from Home')]])
    await speak('Call Lena back')
    // Waits until the helper is gone, so that the words are not handed to a program that is just
    // being tried again.
    await until(() => !ombrel.isKeyMonitorRunning())
    ombrel.confirmDictation()
    await until(() => shown().message === PASTE_IT)
    expect(await clipboard()).toBe('Call Lena back')
  },
)

test('with a helper program that hangs no words are lost, and it ends with the application', async () => {
  const pidFile = join(homedir(), 'pid')
  // Ignores the polite signal to end and doesn't read its input, so a paste command gets no
  // reaction. It writes down its process id, by which the test later checks that it is gone.
  installHelper(`trap '' TERM; echo $$ > '${pidFile}'; while :; do sleep 0.05; done`)
  ombrel.startDictation()
  // The shell creates the file before it fills it, so the content is awaited too.
  await until(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8').trim())
  const pid = Number(readFileSync(pidFile, 'utf8'))
  await speak('Call Lena back')
  ombrel.confirmDictation()
  await until(async () => {
    await vi.advanceTimersByTimeAsync(100)
    return ombrel.listHistory().length
  })
  expect(ombrel.listHistory()).toMatchObject([{ result: 'Call Lena back', status: 'ok' }])
  ombrel.desk.application.quit()
  await until(() => !isAlive(pid))
})

function isAlive(pid: number): boolean {
  try {
    // Signal 0 sends nothing and only checks whether the process exists. The call throws if there
    // is none.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
