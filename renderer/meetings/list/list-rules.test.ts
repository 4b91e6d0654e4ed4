import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingListItem } from '../../../src/shared/contract/meetings.ts'
import { groupByDate } from './date-groups.ts'
import { filterMeetings, textMatches } from './find-meetings.ts'
import { badges, meetingDuration, notSharedYet } from './row-facts.ts'

const now = new Date(2026, 8, 29, 10, 0)
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

const meeting = (id: string, more: Partial<MeetingListItem> = {}): MeetingListItem => ({
  id,
  title: 'Design sync',
  startedAt: new Date(2026, 8, 29, 9, 0).toISOString(),
  status: 'closed',
  participants: [],
  folder: '',
  hasTranscript: true,
  summaryState: 'ready',
  ...more,
})

test('groups meetings by how long ago they were', () => {
  const on = (day: number, hour = 23) =>
    meeting(`${day}`, { startedAt: new Date(2026, 8, day, hour, 59).toISOString() })
  const groups = groupByDate(
    [on(30), on(29, 0), on(28), on(27), on(23, 0), on(22), on(-40), meeting('x', { startedAt: '' })],
    'en',
  )
  expect(groups.map(({ label, meetings }) => [label, meetings.length])).toEqual([
    ['Today', 2],
    ['Yesterday', 1],
    ['This week', 2],
    ['September 2026', 1],
    ['July 2026', 1],
    ['Earlier', 1],
  ])
})

test.each([
  ['2026-09-29T09:00:00Z', '2026-09-29T09:00:29Z', '<1 min'],
  ['2026-09-29T09:00:00Z', '2026-09-29T09:42:10Z', '42 min'],
  ['2026-09-29T09:00:00Z', '2026-09-29T10:01:00Z', '1h 01m'],
  ['2026-09-29T09:00:00Z', '2026-09-29T08:00:00Z', ''],
  ['2026-09-29T09:00:00Z', undefined, ''],
  ['', '2026-09-29T08:00:00Z', ''],
])('a meeting from %s to %s took "%s"', (start, end, expected) => {
  expect(meetingDuration(start, end, 'en')).toBe(expected)
})

test('says in Chinese, too, when a meeting was and how long it took', () => {
  const duration = (end: string) => meetingDuration('2026-09-29T09:00:00Z', end, 'zh')
  expect(['2026-09-29T09:42:10Z', '2026-09-29T10:01:00Z'].map(duration)).toEqual(['42 分钟', '1 小时 1 分'])
  const july = meeting('july', { startedAt: new Date(2026, 6, 1).toISOString() })
  expect(groupByDate([meeting('today'), july], 'zh').map(({ label }) => label)).toEqual(['今天', '2026年7月'])
})

test('offers to share the notes for two weeks, unless the user has shared them or declined', () => {
  const daysAgo = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString()
  const offered = meeting('a', { invited: 2, startedAt: daysAgo(13.9) })
  expect(notSharedYet(offered)).toBe(true)
  const others: Partial<MeetingListItem>[] = [
    { startedAt: daysAgo(14) },
    { startedAt: '' },
    { invited: undefined },
    { notesShared: true },
    { notesDismissed: true },
    { summaryState: 'draft' },
    { status: 'recording' },
  ]
  for (const other of others) expect(notSharedYet({ ...offered, ...other })).toBe(false)
})

test('says what is missing only once a meeting has ended', () => {
  const texts = (more: Partial<MeetingListItem>) => badges(meeting('a', more), 'en').map(({ text }) => text)
  expect(texts({ summaryState: 'writing' })).toEqual(['summarizing…'])
  expect(texts({ hasTranscript: false, summaryState: 'none' })).toEqual(['no transcript'])
  expect(texts({ hasTranscript: false, summaryState: 'none', status: 'starting' })).toEqual([])
  expect(texts({ kind: 'note', mode: 'ios', summaryState: 'draft' })).toEqual([
    'voice note',
    'from iPhone',
    'draft',
  ])
})

test('searches titles and participants, and adds meetings found in their transcripts', () => {
  const note = meeting('note', { title: 'Groceries', kind: 'note' })
  const call = meeting('call', { title: 'Call', participants: ['Priya Nair'] })
  const all = [note, call, meeting('sync')]

  expect(filterMeetings(all, 'all', 'PRIYA', 'en')).toEqual([call])
  for (const query of ['air', 'nair call']) expect(filterMeetings(all, 'all', query, 'en')).toEqual([call])
  expect(filterMeetings(all, 'all', 'nair groceries', 'en')).toEqual([])
  expect(filterMeetings(all, 'note', '', 'en')).toEqual([note])
  expect(filterMeetings([call], 'note', '', 'en')).toEqual([call])
  const untitled = meeting('untitled', { title: 'Untitled meeting' })
  const found = ['未命名', 'untitled'].map((query) => filterMeetings([call, untitled], 'all', query, 'zh'))
  expect(found).toEqual([[untitled], [untitled]])

  const hits = ['sync', 'call', 'deleted'].map((id) => ({ id, snippet: `…${id}…` }))
  expect(textMatches(hits, all, [call])).toEqual([{ meeting: all[2], snippet: '…sync…' }])
})
