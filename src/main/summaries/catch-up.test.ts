import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { type Asked, answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { answerInHouse, IN_HOUSE, PREMIUM, SECTIONS, saying, talk } from '../../testing/models.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { changeSettings } from '../foundation/settings.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { markRecordedHere } from '../meetings/recorded-here.ts'
import { resumePendingSummaries, rewriteShortSummaries } from './catch-up.ts'
import { clearSummaryPending, markSummaryPending, readPending, saveFailure } from './pending.ts'
import { setMeetingSummary } from './summary-edit.ts'

const pushed: unknown[] = []
const page = { send: (_: string, payload: unknown) => pushed.push(payload) }

useFreshHome()
useLocalPrograms()
useBareDesktop({
  application: { version: '1.2.3', locale: () => 'en-US' },
  windows: { all: () => [page] as never },
})

const NOW = new Date('2026-12-05T12:00:00.000Z')
const DAY_MS = 24 * 3_600_000
const PENDING = 'data/pending-summaries.json'

beforeEach(() => {
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '1')
  vi.useFakeTimers({ toFake: ['Date'], now: NOW })
  pushed.length = 0
  changeSettings({ errorReports: false })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * Stores a meeting of this week. Its name is also the last word of its transcript, so that the requests to the models
 * can be told apart.
 */
function addMeeting(
  name: string,
  summary?: object,
  { talks = 24, ...session }: Record<string, unknown> = {},
): string {
  const id = `2026-12-0${Math.min(4, name.length)}/10-00-00_${name}`
  const files = {
    'transcript.md': `${talk(Number(talks))}\n## mic  _(59:00 – 59:10)_\n\n${name}\n`,
    ...(summary && { 'finalize.json': summary }),
  }
  storeMeeting(id, { title: name, ended_at: '2026-12-02T10:00:00.000Z', ...session }, files)
  return id
}

const summaryOf = (id: string) => JSON.parse(readData(`data/note-taking/${id}/finalize.json`))
const models = () => requests.filter(({ route }) => route === PREMIUM || route === IN_HOUSE)
const wordIn = ({ body }: Asked) => /\\n\\n(\w+)\\n"/.exec(body)?.[1]

const told = () =>
  pushed.flatMap((payload) => (payload as { message?: { content: string } }).message?.content ?? [])

test('a meeting waits from the first time that it is marked, and the user is told once why it has no summary yet', async () => {
  const id = addMeeting('budget')
  markSummaryPending(id)
  vi.setSystemTime(NOW.getTime() + 5000)
  markSummaryPending(id)
  for (const reason of ['error', 'auth', 'auth'] as const) saveFailure(id, reason)
  expect(readPending()[id]).toEqual({ since: NOW.getTime(), notified: 'auth' })
  await vi.waitFor(() => expect(told()).toHaveLength(2))
  expect(told()).toContain(
    "I couldn't write the summary for “budget” because you're signed out. Sign in and I'll finish it.",
  )
  clearSummaryPending(id)
  expect(readPending()).toEqual({})
})

test('the next start writes the summaries that are still missing, the oldest first, and gives up those that waited too long', async () => {
  const entries: [string, number, object][] = [
    [addMeeting('fresh'), 1, {}],
    [addMeeting('forgotten'), 3, { notified: 'error' }],
    [addMeeting('unsigned'), 10, { notified: 'auth' }],
    // This is how an earlier version stored a refusal.
    [addMeeting('refused'), 400, { notified: 'quota', quotaFailedAt: 1 }],
    ['2026-12-01/deleted', 1, {}],
  ]
  const stored = entries.map(([id, days, rest]) => [id, { since: NOW.getTime() - days * DAY_MS, ...rest }])
  writeData(PENDING, Object.fromEntries(stored))
  answer(PREMIUM, saying({ summary: SECTIONS }))
  await resumePendingSummaries()
  expect(models().map(wordIn)).toEqual(['refused', 'unsigned', 'fresh'])
  // A meeting that was given up stays in the list. Otherwise it would be taken for one that ended while Ombrel was
  // closed.
  expect(Object.keys(readPending())).toEqual([addMeeting('forgotten')])
})

test('missing summaries wait, without a word to the user, until a change of the account is over', async () => {
  markSummaryPending(addMeeting('budget'))
  answer(PREMIUM, saying({ summary: SECTIONS }))
  setRunningWork({ isRelaunching: true })
  await resumePendingSummaries()
  expect([models(), told()]).toEqual([[], []])
  setRunningWork({ isRelaunching: false })
  await resumePendingSummaries()
  expect(models()).toHaveLength(1)
})

test('while nobody can tell whether meetings are still being recorded, there is one next look at them, not one for each', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: NOW })
  for (const name of ['sales', 'hiring']) {
    const id = addMeeting(name, undefined, { status: 'recording', ended_at: undefined })
    markRecordedHere(folderForId(id))
  }
  await resumePendingSummaries()
  await resumePendingSummaries()
  // Node itself closes the idle connections of earlier requests within seconds, and has timers for that.
  vi.advanceTimersByTime(30_000)
  expect(vi.getTimerCount()).toBe(1)
})

test.each([
  ['a used-up allowance', { status: 402, body: 'allowance' }, 0],
  ['an unpaid bill', { status: 402 }, 0],
  // This refusal is over long before the next start.
  ['too many requests', { status: 429 }, 1],
])(
  'whether the next start tries again within six hours after a refusal for %s',
  async (_, refusal, written) => {
    const id = addMeeting('budget')
    markSummaryPending(id)
    answer(PREMIUM, refusal)
    answer(IN_HOUSE, refusal)
    await resumePendingSummaries()
    answer(PREMIUM, saying({ summary: SECTIONS }))
    requests.length = 0
    vi.setSystemTime(NOW.getTime() + 6 * 3_600_000 - 1)
    await resumePendingSummaries()
    expect(models()).toHaveLength(written)
    vi.setSystemTime(NOW.getTime() + 6 * 3_600_000)
    await resumePendingSummaries()
    expect(models()).toHaveLength(1)
  },
)

test('when no summary can be written for one reason, the user is told only once', async () => {
  for (const name of ['budget', 'launch', 'pilot']) addMeeting(name)
  answer(PREMIUM, { status: 401 })
  answer(IN_HOUSE, { status: 401 })
  await resumePendingSummaries()
  await vi.waitFor(() => expect(told()).toHaveLength(1))
  expect(Object.values(readPending()).map(({ notified }) => notified)).toEqual(['auth', undefined, undefined])
})

test('a damaged list of waiting meetings is kept aside, and a new one begins', async () => {
  writeData(PENDING, '{"2026-12-01/sync": {"sin')
  await resumePendingSummaries()
  markSummaryPending('2026-12-02/next')
  expect(Object.keys(readPending())).toEqual(['2026-12-02/next'])
  expect(readData(`${PENDING}.bad-${NOW.getTime()}`)).toContain('2026-12-01/sync')
})

const DRAFT = {
  summary: 'Draft',
  actionItems: ['Send Lena the contract'],
  draft: true,
  draftEngine: 'deepseek-pro-draft',
  source: 'deepseek',
  generatedAt: NOW.toISOString(),
}

test.each<[string, object | undefined, Record<string, unknown>, isWritten: boolean]>([
  ['a meeting that ended while Ombrel was closed', undefined, {}, true],
  ['a draft that a quit left behind', DRAFT, {}, true],
  ['a meeting that is still running', undefined, { status: 'recording', ended_at: undefined }, false],
  ['a meeting of last month', undefined, { ended_at: '2026-11-02T10:00:00.000Z' }, false],
  ['a meeting without a word', undefined, { talks: 0 }, false],
])(
  'whether the next start writes a summary that nobody marked as missing: %s',
  async (_, summary, session, isWritten) => {
    const id = addMeeting('budget', summary, session)
    if ('talks' in session) writeData(`data/note-taking/${id}/transcript.md`, '')
    answerInHouse({ full: saying({ summary: SECTIONS, title: 'The budget' }) })
    await resumePendingSummaries()
    if (!isWritten) return expect([models(), readPending()]).toEqual([[], {}])
    await vi.waitFor(() => expect(summaryOf(id)).toMatchObject({ summary: SECTIONS }))
    await vi.waitFor(() => expect(readPending()).toEqual({}))
    expect(summaryOf(id)).not.toHaveProperty('draft')
  },
)

const RECAP = {
  summary: 'Only a recap.',
  actionItems: ['Tell sales'],
  source: 'deepseek',
  generatedAt: '2026-12-02T11:00:00.000Z',
}

test('a recent summary without sections is written again once, and its lists stay', async () => {
  const id = addMeeting('short', RECAP)
  const others = [
    addMeeting('edited', { ...RECAP, userEdited: true }),
    addMeeting('checked', { ...RECAP, lengthRule: 'total' }),
    addMeeting('early', { ...RECAP, generatedAt: '2026-11-29T15:59:59.000Z' }),
    addMeeting('phone', RECAP, { mode: 'ios' }),
    addMeeting('brief', RECAP, { talks: 5 }),
    addMeeting('sectioned', { ...RECAP, summary: SECTIONS }),
    addMeeting('murmured', RECAP),
  ]
  const murmurs = '## mic  _(00:01 – 00:02)_\n\nO\n\n'.repeat(70)
  writeData(`data/note-taking/${others.at(-1)}/transcript.md`, murmurs)
  const before = others.map(summaryOf)
  answer(PREMIUM, saying({ summary: SECTIONS, action_items: ['Another task'], title: 'New title' }))
  await rewriteShortSummaries()
  expect(summaryOf(id)).toEqual({
    ...RECAP,
    summary: SECTIONS,
    lengthRule: 'total',
    summaryRewriteTriedAt: NOW.toISOString(),
  })
  expect((await getMeeting(id))?.title).toBe('short')
  expect(pushed).toEqual([{ id }, { id }])
  await rewriteShortSummaries()
  expect(models()).toHaveLength(1)
  expect(others.map(summaryOf)).toEqual(before)
})

test('a new version that is no better is not tried again, and one that fails stops the repair until the next start', async () => {
  const first = addMeeting('aaaa', RECAP)
  const second = addMeeting('bb', RECAP)
  answerInHouse({ full: { status: 503 } })
  await rewriteShortSummaries()
  expect(new Set(models().map(wordIn))).toEqual(new Set(['aaaa']))
  answer(PREMIUM, saying({ summary: 'Again a recap.' }))
  await rewriteShortSummaries()
  for (const id of [first, second]) expect(summaryOf(id)).toMatchObject({ ...RECAP, lengthRule: 'total' })
})

test('a summary that the user writes during the repair stays', async () => {
  const id = addMeeting('short', RECAP)
  answer(PREMIUM, async () => {
    await setMeetingSummary(id, 'My own words')
    return saying({ summary: SECTIONS })
  })
  await rewriteShortSummaries()
  expect(summaryOf(id)).toMatchObject({ summary: 'My own words', userEdited: true })
})
