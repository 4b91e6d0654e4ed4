/*
 * Checks the suggestion cards from the transcript to the action, with the real recording store and
 * a fake core. A test puts lines into useLive, the subscription made by followTranscript scans
 * them, and each question to the core waits in `asked` until the test answers it. This way a test
 * decides when and in which order answers arrive. The clock is fake as well, so lifetimes pass at
 * once. What the page reports back is collected as text in `feedback`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { LiveActionInput, LiveActionSuggestion } from '../../../src/shared/contract/live-actions.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

/**
 * Months count from 0, so this is 9 October, 14:00 local time. The default reminder on 12 October
 * lies ahead, 13:00 today has passed, and the next morning is 10 October.
 */
const NOW = new Date(2026, 9, 9, 14, 0)

let core: ReturnType<typeof installFakeCore>
let actions: typeof import('./suggested-actions.ts')
let live: typeof import('../recording.ts')
/** The lines that the page has asked the core about, each with a function that sends the answer. */
let asked: { line: LiveActionInput; answer: (s: LiveActionSuggestion | null) => void }[]
let feedback: string[]

beforeEach(async () => {
  vi.useFakeTimers({ now: NOW })
  // The module keeps the meeting, its counters and the dismissed titles in variables of its own.
  // Without a fresh copy they would leak into the next test.
  vi.resetModules()
  asked = []
  feedback = []
  core = installFakeCore({
    'liveActions:detect': (line) => new Promise((answer) => asked.push({ line, answer })),
    'liveActions:feedback': ({ feedback: reaction, s, finalTitle }) =>
      void feedback.push(`${reaction}: ${s.title}${finalTitle === s.title ? '' : ` → ${finalTitle ?? ''}`}`),
    'liveActions:run': () => ({ ok: true, message: 'Reminder set' }),
  })
  // Both imports must follow the reset, so that `live` is the same store to which the actions
  // module subscribes.
  live = await import('../recording.ts')
  actions = await import('./suggested-actions.ts')
  actions.followTranscript()
})

let lines: string[] = []

/** Adds lines to the transcript of the running meeting. */
async function say(...more: string[]): Promise<void> {
  lines.push(...more)
  showMeeting('sync')
  await settle()
}

/** The page hears that this meeting is running with `lines` as its transcript, or that none is. */
function showMeeting(id: string | null): void {
  const segments = lines.map((text, at) => ({ channel: ['mic', 'system', 'Tom'][at % 3]!, text }))
  const session = id === null ? undefined : { id, title: 'Sync' }
  live.useLive.setState({ live: { state: { recording: id !== null, session }, segments } })
}

beforeEach(() => {
  lines = []
})

/**
 * Moving the clock by 0 ms lets pending promises finish without bringing any lifetime nearer its
 * end.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
const cards = () => actions.useActions.getState().cards
const shown = () =>
  cards().map(({ suggestion, status, message }) => [suggestion.title, status, ...(message ? [message] : [])])

/**
 * The key equals the title, so different cards need different titles.
 */
const suggest = (title: string, changes: Partial<LiveActionSuggestion> = {}): LiveActionSuggestion => ({
  key: title,
  type: 'remind',
  title,
  whenISO: '2026-10-12T09:00',
  missing: [],
  sourceText: title,
  owner: 'me',
  forMe: true,
  confidence: 0.9,
  uncertainTerms: [],
  speaker: 'You',
  ...changes,
})

/** Somebody promises something in the meeting, and the core answers with a suggestion. */
async function promise(title: string, changes?: Partial<LiveActionSuggestion>): Promise<void> {
  // The line has to pass mayHoldAction and find fewer than two questions pending. Otherwise the
  // last entry of `asked` would be an older question.
  await say(`Tomorrow: ${title}`)
  asked.at(-1)!.answer(suggest(title, changes))
  await settle()
}

test('the core is asked only about lines that may contain a promise, once each and two at a time', async () => {
  await say('Good morning.', "I'll send it tomorrow.", 'Can you do it tomorrow?', '明天发给我好吗。')
  await say('Remind me of the plan.', 'Book a room.', 'Invite Ann.')
  // Two lines end like questions and are skipped. "Book a room." finds two answers pending, so the
  // scan stops there and resumes at that line.
  expect(asked.map(({ line }) => line.text)).toEqual(["I'll send it tomorrow.", 'Remind me of the plan.'])
  expect(asked[1]!.line.prev).toBe(
    "You: Good morning. / Them: I'll send it tomorrow. / Tom: Can you do it tomorrow? / You: 明天发给我好吗。",
  )
  // The later question is answered first. Each answer frees one place, whatever the order.
  asked[1]!.answer(null)
  await settle()
  asked[0]!.answer(null)
  await settle()
  await say('Thanks.')
  expect(asked.slice(2).map(({ line }) => line.text)).toEqual(['Book a room.', 'Invite Ann.'])
})

test('when Ombrel starts during a meeting, it suggests nothing from lines that are long past', async () => {
  const segments = ['00:02', '05:00', '08:59'].map((time) => ({
    channel: 'mic',
    time: `${time} – 09:09`,
    text: `At ${time} I said: tomorrow.`,
  }))
  const state = { recording: true, session: { id: 'sync', title: 'Sync' } }
  live.useLive.setState({ live: { state, segments } })
  // The last line is at 539 s. 05:00 is 239 s before it, just within the 240 s a card lives; 00:02
  // is 537 s before it and is skipped.
  expect(asked.map(({ line }) => line.text.slice(3, 8))).toEqual(['05:00', '08:59'])
})

test('nothing is done before the user accepts a card, and the result then stays visible for a while', async () => {
  await promise('Send Ann the plan')
  expect(core.asked).not.toContain('liveActions:run')
  actions.onActionClick(cards()[0]!.suggestion)
  expect(shown()).toEqual([['Send Ann the plan', 'running']])
  await settle()
  expect(shown()).toEqual([['Send Ann the plan', 'done', 'Reminder set']])
  await vi.advanceTimersByTimeAsync(8000)
  expect([shown(), feedback]).toEqual([[], ['accepted: Send Ann the plan']])
})

test('a card whose action has failed says so, stays, and can be tried again', async () => {
  core.answers['liveActions:run'] = () => ({ ok: false, message: 'Try again?' })
  await promise('Send Ann the plan')
  actions.onActionClick(cards()[0]!.suggestion)
  // Well past the lifetime of a card, which applies only to those still "ready".
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(shown()).toEqual([['Send Ann the plan', 'error', 'Try again?']])
  // With no answer set, the call fails instead of returning a result, so the card gets the general
  // text "Failed".
  delete core.answers['liveActions:run']
  actions.openActionDialog(cards()[0]!.suggestion)
  actions.confirmActionDialog('', '2026-10-12T09:00')
  await settle()
  expect(shown()).toEqual([['Send Ann the plan', 'error', 'Failed']])
})

test('a card that is dismissed while its action runs comes back only if the action fails', async () => {
  for (const ok of [true, false]) {
    core.answers['liveActions:run'] = () => ({ ok, message: 'Done or not' })
    // The second round needs another title, because dismissing puts the first among the unwanted
    // ones.
    await promise(ok ? 'Send Ann the plan' : 'Call Tom')
    actions.onActionClick(cards()[0]!.suggestion)
    actions.dismiss(cards()[0]!)
    await settle()
    expect(shown()).toEqual(ok ? [] : [['Call Tom', 'error', 'Done or not']])
  }
})

test('there are at most three cards, only one of them about a promise of others, and none twice', async () => {
  const theirs = { owner: 'other', speaker: 'Ann' } as const
  await promise('Offer from Ann', theirs)
  await promise('Slides of the keynote', theirs)
  expect(shown()).toEqual([['Slides of the keynote', 'ready']])
  // "Call Tom!" counts as the same matter as "Call Tom". "Write agenda" would be the fourth card,
  // so the oldest, the one about the slides, drops out.
  for (const title of ['Call Tom', 'Book rooms', 'Call Tom!', 'Write agenda']) await promise(title)
  expect(cards().map(({ suggestion }) => suggestion.title)).toEqual([
    'Call Tom',
    'Book rooms',
    'Write agenda',
  ])
})

test('a dismissed suggestion does not come back in the same meeting', async () => {
  await promise('Send Ann the plan')
  actions.dismiss(cards()[0]!)
  // Similar enough to the dismissed title to be reported as dismissed without being shown.
  await promise('Send Ann our plan')
  expect(shown()).toEqual([])
  expect(feedback).toEqual(['dismissed: Send Ann the plan → ', 'dismissed: Send Ann our plan → '])
  lines = ["I'll send Ann the plan tomorrow."]
  // A new session id clears the unwanted titles and starts the scan at the first line.
  showMeeting('next')
  asked.at(-1)!.answer(suggest('Send Ann the plan'))
  await settle()
  expect(shown()).toEqual([['Send Ann the plan', 'ready']])
})

test('an unused card disappears after four minutes, but not while the user edits it in the dialog', async () => {
  await promise('Send Ann the plan')
  await promise('Call Tom')
  actions.openActionDialog(cards()[1]!.suggestion)
  // Cards are swept every 15 s and must be older than four minutes. At 4:00 they are exactly that
  // old and stay; the sweep at 4:15 removes them.
  await vi.advanceTimersByTimeAsync(4 * 60_000 + 15_000)
  expect(shown()).toEqual([['Call Tom', 'ready']])
  expect(feedback).toEqual(['expired: Send Ann the plan → '])
})

test('when a meeting ends, its cards disappear, and late suggestions show no new ones', async () => {
  await promise('Send Ann the plan')
  await say('Book a room.')
  showMeeting(null)
  expect(shown()).toEqual([])
  // The question was asked during "sync", which is no longer the meeting when the answer comes, so
  // it is dropped.
  asked.at(-1)!.answer(suggest('Book a room'))
  await settle()
  expect(shown()).toEqual([])
})

test('lines of a new meeting are checked even if the core is still busy with lines of the last one', async () => {
  // These two lines take up both places, so the line of the next meeting has to wait for an answer
  // to one of them.
  await say('Book a room.', 'Invite Ann.')
  lines = ['Remind me of the plan.']
  showMeeting('next')
  asked[0]!.answer(null)
  await settle()
  expect(asked.map(({ line }) => line.text)).toContain('Remind me of the plan.')
})

// Each row gives the changes to a clear reminder, whether it needs a check, and the proposed time.
// A promise of others needs none even without a time, and gets the next morning.
test.each<[string, Partial<LiveActionSuggestion>, boolean, string]>([
  ['a clear reminder', {}, false, '2026-10-12T09:00'],
  ['a missing time', { whenISO: null, missing: ['when'] }, true, '2026-10-10T09:00'],
  ['a time that has passed', { whenISO: '2026-10-09T13:00' }, true, '2026-10-10T09:00'],
  ['a doubtful name', { uncertainTerms: ['Ann'] }, true, '2026-10-12T09:00'],
  ['an unclear owner', { owner: 'unclear' }, true, '2026-10-12T09:00'],
  ['a to-do', { type: 'todo', whenISO: null }, false, ''],
  ['a promise of others', { owner: 'other', whenISO: null, missing: ['when'] }, false, '2026-10-10T09:00'],
])(
  'the dialog opens first only for suggestions with something to check, and proposes a time: %s',
  (_, changes, isLookedAt, when) => {
    const s = suggest('Send Ann the plan', changes)
    expect([actions.needsReview(s), actions.proposedWhen(s)]).toEqual([isLookedAt, when])
  },
)

test('a suggestion is carried out as the user has changed it in the dialog', async () => {
  const run = vi.fn((_: LiveActionSuggestion) => ({ ok: true, message: '' }))
  core.answers['liveActions:run'] = run
  await promise('Send An the plan', { type: 'todo', owner: 'unclear', whenISO: null, uncertainTerms: ['An'] })
  actions.onActionClick(cards()[0]!.suggestion)
  expect(run).not.toHaveBeenCalled()
  actions.confirmActionDialog(' Send Ann the plan ', '2026-10-12T11:00')
  // No settling is needed, because execute reports and calls the core before it first waits. The
  // added time turns the to-do into a reminder, and confirming makes the unclear owner "me".
  expect(run.mock.lastCall![0]).toMatchObject({
    title: 'Send Ann the plan',
    type: 'remind',
    owner: 'me',
    whenISO: '2026-10-12T11:00',
    uncertainTerms: [],
  })
  expect(feedback).toEqual(['edited: Send An the plan → Send Ann the plan'])
})
