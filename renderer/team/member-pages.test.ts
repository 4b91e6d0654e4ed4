/*
 * Drives the member list through its store, as the search field and the page buttons would, and
 * checks the page and the count that result. The timers are fake, so the pause before a search
 * passes only when a test advances it. The first page comes from a fixed view, later pages and
 * searches from the faked core.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { TeamMember, TeamMembersPage, TeamResult } from '../../src/shared/contract/team.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const person = (name: string): TeamMember => ({
  user_id: name,
  email: `${name}@pine.example`,
  role: 'member',
})

let core: ReturnType<typeof installFakeCore>

beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
  installFakeStorage()
  core = installFakeCore({})
})

async function openMembers() {
  const pages = await import('./member-pages.ts')
  const { memberCount } = await import('./admin/member-count.ts')
  const members = Array.from({ length: 20 }, (_, index) => person(`m${index}`))
  const view = { team: { name: 'Pine', members_count: 45 }, members, members_more: true }
  const shown = () => pages.pageOf(view, pages.useMemberSearch.getState())
  return { ...pages, shown, count: () => memberCount(shown(), 'en') }
}

const found = (names: string[], total = names.length, more = false): TeamResult<TeamMembersPage> => ({
  ok: true,
  value: { items: names.map(person), total, more },
})

test('a search begins when the user stops typing, and only the answer to the newest text is shown', async () => {
  const { searchMembers, shown, count } = await openMembers()
  const sought: string[] = []
  const waiting: ((answer: TeamResult<TeamMembersPage>) => void)[] = []
  core.answers['team:members'] = ({ q }) => {
    sought.push(q)
    return new Promise((resolve) => waiting.push(resolve))
  }
  searchMembers('k')
  searchMembers('ki')
  // One millisecond short of the pause, nothing has been asked, and the timer for "k" was cleared
  // by "ki". The count already says loading, because the typed text differs from the search on the
  // screen.
  await vi.advanceTimersByTimeAsync(219)
  expect([sought, count()]).toEqual([[], 'Loading…'])
  await vi.advanceTimersByTimeAsync(1)
  searchMembers('kim ')
  await vi.advanceTimersByTimeAsync(220)
  expect(sought).toEqual(['ki', 'kim'])

  // The answers arrive in reverse. The one for "ki" is dropped because the field now asks for
  // "kim".
  waiting[1]!(found(['kim']))
  waiting[0]!(found(['kim', 'kiran']))
  await vi.advanceTimersByTimeAsync(0)
  expect([count(), shown().members]).toEqual(['1 match', [person('kim')]])

  // An empty field needs neither the pause nor a request: the first page is taken from the view
  // again, so `sought` stays at two.
  searchMembers('')
  expect([count(), shown().members.length]).toEqual(['1–20 of 45', 20])
  await vi.advanceTimersByTimeAsync(1000)
  expect(sought).toHaveLength(2)
})

test('a large team is shown page by page, and when the last page becomes empty, the page before it is shown', async () => {
  const { turnPage, readMembers, count, shown } = await openMembers()
  const everybody = Array.from({ length: 41 }, (_, index) => `m${index}`)
  // The core counts 41 members where the view says 45, which shows that the total comes from the
  // answer once a page has been loaded.
  core.answers['team:members'] = ({ offset }) =>
    found(everybody.slice(offset, offset + 20), everybody.length, everybody.length > offset + 20)
  const seen = [count()]
  for (const by of [1, 1] as const) {
    turnPage(by)
    await vi.advanceTimersByTimeAsync(0)
    seen.push(count())
  }
  expect([seen, shown().hasMore]).toEqual([['1–20 of 45', '21–40 of 41', '41–41 of 41'], false])
  // Now offset 40 is empty with a total of 40. The last page starts at floor(39 / 20) * 20 = 20,
  // so `readMembers` moves there and asks again.
  everybody.pop()
  await readMembers()
  expect(count()).toBe('21–40 of 40')
})

test('a failed search is reported, since the members on the screen would look like its result', async () => {
  const { searchMembers, useMemberSearch, readMembers, count } = await openMembers()
  core.answers['team:members'] = () => ({ ok: false, error: 'No connection.' })
  searchMembers('kim')
  await vi.advanceTimersByTimeAsync(220)
  expect(useMemberSearch.getState().hasFailed).toBe(true)
  core.answers['team:members'] = () => found([])
  await readMembers()
  expect([useMemberSearch.getState().hasFailed, count()]).toEqual([false, 'No matches'])
})
