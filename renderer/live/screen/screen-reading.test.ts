/*
 * Tests the screen-reading store together with the functions that turn its state into words,
 * against a fake core. Each test loads the modules afresh, starts a meeting by writing to the
 * recording store, and then pushes states, answers requests or sets the state directly. The checks
 * read the resulting store or the hint derived from it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { LiveSharing } from '../../../src/shared/contract/live.ts'
import type { ScreenTextState } from '../../../src/shared/contract/screen-text.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

/**
 * The session must be 'pilot', the meeting most tests start: states of another session are dropped
 * when they arrive.
 */
const off: ScreenTextState = { sessionId: 'pilot', on: false, frames: 0, lines: 0 }
const on = { ...off, on: true }
/**
 * Off and without permission is the one combination in which `hintOf` can return an offer or the
 * permission hint.
 */
const locked = { ...off, needsPermission: true }
const shared: LiveSharing = { sessionId: 'pilot', on: true, who: 'Priya', axAvailable: true }

/**
 * These name only the types. Loading the modules here would create their stores before the fakes
 * are in place.
 */
let core: ReturnType<typeof installFakeCore>
let recording: typeof import('../recording.ts')
let reading: typeof import('./screen-reading.ts')
let words: typeof import('./screen-words.ts')

beforeEach(async () => {
  // The stores live at module level, so without this reset a meeting or a count would carry over
  // into the next test. The fake storage has to come before the imports, because the screen store
  // reads its counts while it is created.
  vi.resetModules()
  installFakeStorage()
  // The default state repeats the session that was asked for, so it is accepted for whichever
  // meeting is running. A null sharing answer is ignored.
  core = installFakeCore({
    'screenText:state': (sessionId) => ({ ...off, sessionId }),
    'live:sharing': () => null,
  })
  // The screen module imports this same instance, as the modules are reset only once per test.
  // That is why writing to this store starts a meeting for it.
  recording = await import('../recording.ts')
  reading = await import('./screen-reading.ts')
  words = await import('./screen-words.ts')
  reading.followScreenText()
})

/**
 * A timer runs after the promise callbacks that are already due, so answers that have resolved are
 * in the store afterwards.
 */
const settle = () => new Promise((resume) => setTimeout(resume, 0))

/**
 * Setting the state notifies `followScreenText` at once, which clears the old meeting's state and
 * asks for the new one. The wait lets those answers arrive.
 */
async function meet(id: string, heard = 10): Promise<void> {
  const segments = Array.from({ length: heard }, () => ({ channel: 'mic', text: 'Hello' }))
  recording.useLive.setState({ live: { state: { recording: true, session: { id, title: id } }, segments } })
  await settle()
}
/**
 * `heard` is passed in directly and need not match the segments that `meet` created.
 */
const hint = (heard = 10) => {
  const shown = words.hintOf(reading.useScreenText.getState(), heard, 'en')
  return shown && ('text' in shown ? `${shown.kind}: ${shown.text}` : shown.kind)
}
const state = () => reading.useScreenText.getState()

test('only the state of the running meeting counts, and a second click is ignored while the first is answered', async () => {
  await meet('pilot')
  expect(state().screen).toEqual(off)
  core.push('screenText:state', { ...on, sessionId: 'review' })
  expect(state().screen).toEqual(off)

  const asked: boolean[] = []
  // Stays open until the test resolves it, so the meeting can change while the request is under
  // way.
  const setting = Promise.withResolvers<ScreenTextState>()
  core.answers['screenText:set'] = (_, wanted) => {
    asked.push(wanted)
    return setting.promise
  }
  // The first call sets `isBusy` before it waits, so the second returns without asking the core.
  void reading.toggleScreen()
  void reading.toggleScreen()
  await meet('review')
  setting.resolve(on)
  await settle()
  // The answer came too late for its meeting.
  expect(state()).toMatchObject({ screen: { ...off, sessionId: 'review' }, isBusy: false })
  expect(asked).toEqual([true])
})

test('an answer that comes after a pushed state does not replace it', async () => {
  // Both requests are held back so that the pushed states arrive first. The late answers then say
  // the opposite, which would show if they replaced anything.
  const [screen, sharing] = [Promise.withResolvers<ScreenTextState>(), Promise.withResolvers<LiveSharing>()]
  core.answers['screenText:state'] = () => screen.promise
  core.answers['live:sharing'] = () => sharing.promise
  await meet('pilot')
  core.push('screenText:state', on)
  core.push('live:sharing', shared)
  screen.resolve(off)
  sharing.resolve({ ...shared, on: false })
  await settle()
  expect(state()).toMatchObject({ screen: on, sharing: shared })
})

// The columns are the situation, the screen state, the sharing state, the lines heard and the
// beginning of the expected hint, or null for none.
test.each<[string, ScreenTextState, LiveSharing | null, number, string | null]>([
  ['the switch is off', off, shared, 10, null],
  [
    'a screen is shared that may not be read',
    locked,
    shared,
    0,
    'offer: Priya is sharing a screen. Read the slides',
  ],
  [
    'a screen is shared by an unknown person',
    locked,
    { ...shared, who: '' },
    0,
    'offer: A screen is being shared. Read',
  ],
  [
    'Ombrel can’t see whether a screen is shared, and the meeting has just begun',
    locked,
    { ...shared, on: false, axAvailable: false },
    5,
    'permission',
  ],
  [
    'Ombrel can’t see whether a screen is shared, and people have talked for a while',
    locked,
    { ...shared, on: false, axAvailable: false },
    6,
    'offer: Read the slides',
  ],
  ['no screen is shared', locked, { ...shared, on: false }, 10, 'permission'],
  [
    'something is missing',
    { ...on, error: 'Screen Recording permission is off' },
    null,
    0,
    'error: Screen Recording permission is off',
  ],
  [
    'no more text can be stored for this meeting',
    { ...off, error: 'Screen text is full' },
    null,
    10,
    'error: Screen text is full',
  ],
  ['there is no meeting window', { ...on, idle: true }, null, 0, 'front'],
  [
    'the user allows the window in front to be read',
    { ...on, idle: true, allowFront: true },
    null,
    10,
    'privacy: ',
  ],
])('the hint when %s', async (_, screen, sharing, heard, expected) => {
  // Starting the meeting raises `hintSeen` to 1, which is below `MOST_HINTS`. So the last case
  // gets the privacy hint even after 10 lines.
  await meet('pilot')
  // This has to follow `meet`, which clears both values when the meeting changes.
  reading.useScreenText.setState({ screen, sharing })
  if (expected === null) expect(hint(heard)).toBeNull()
  else expect(hint(heard)).toMatch(new RegExp(`^${expected}`))
})

test('the hint about privacy and the offer to read the screen stop after two meetings', async () => {
  // `hintSeen` becomes 1, 2, 3 and then stays 3, so the privacy hint gives way to the purpose from
  // meeting 'c' on.
  for (const [meeting, expected] of [
    ['a', 'privacy'],
    ['b', 'privacy'],
    ['c', 'purpose'],
    ['d', 'purpose'],
  ] as const) {
    await meet(meeting)
    reading.useScreenText.setState({ screen: on })
    expect(hint(0)).toMatch(new RegExp(`^${expected}`))
  }
  // Three lines reach `FIRST_LINES`, which ends the purpose hint.
  expect(hint(3)).toBeNull()
  for (const [meeting, isOffered] of [
    ['e', true],
    ['f', true],
    ['g', false],
  ] as const) {
    // A new meeting clears `isOfferHidden`, but the count of dismissals goes on: 0 at 'e', 1 at
    // 'f' and 2 at 'g', where the offer is no longer made.
    await meet(meeting)
    reading.useScreenText.setState({ screen: locked, sharing: shared })
    expect(hint()?.startsWith('offer')).toBe(isOffered)
    reading.dismissOffer()
    expect(hint()).toBe('permission')
  }
})

test('the status beside the switch is short, and its tooltip tells everything', () => {
  // Longer than the status allows: the expected text has 23 characters and an ellipsis, which just
  // fills `WINDOW_LENGTH`.
  const window = 'Quarterly review of all customer pilots'
  const long = { ...on, window, lines: 1 }
  expect(words.statusOf(long, 'en')).toBe('Quarterly review of all… · 1')
  expect(words.explain(long, 'en')).toMatch(
    /^Every 6 s Ombrel reads the text on "Quarterly review of all customer pilots" — 1 line so far\. /,
  )
  // One case for each branch of `statusOf`. The first still has a window and a line, which shows
  // that the error wins over them.
  expect(
    [{ ...long, error: 'x' }, { ...on, warming: true }, { ...on, idle: true }, on, off].map((screen) =>
      words.statusOf(screen, 'en'),
    ),
  ).toEqual(['not reading', 'starting…', '', '0', ''])
})
