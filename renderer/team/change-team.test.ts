/*
 * Runs the real team stores against a faked core and checks which answer ends up in the known
 * team, and what a running change lays over it. Each test imports the modules after the setup and
 * reads the stores directly, without rendering a screen. Where the order of answers matters,
 * requests are held open and released by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { TeamMember, TeamResult, TeamView } from '../../src/shared/contract/team.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const person = (name: string): TeamMember => ({
  user_id: name,
  email: `${name}@pine.example`,
  role: 'member',
})
const teamOf = (name: string, members = ['ann', 'ben']): TeamView => ({
  team: { name, members_count: members.length },
  me: { role: 'admin' },
  members: members.map(person),
})
const ok = <T>(value: T): TeamResult<T> => ({ ok: true, value })

let core: ReturnType<typeof installFakeCore>

beforeEach(() => {
  // The stores and the order of requests live in module variables, so without this a test would
  // start with the team of the one before.
  vi.resetModules()
  vi.useFakeTimers()
  installFakeStorage()
  // `team:members` needs no answer here: for the first page without a search, `readMembers`
  // returns before it asks the core.
  core = installFakeCore({ 'team:get': () => ok(teamOf('Pine')) })
})

/** Requests that stay open until the test answers them, in any order. */
function held<T>() {
  const waiting: ((answer: TeamResult<T>) => void)[] = []
  return { waiting, ask: () => new Promise<TeamResult<T>>((resolve) => waiting.push(resolve)) }
}

test('an answer about the team is ignored only when a later request was answered before it', async () => {
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  const { waiting, ask } = held<TeamView>()
  core.answers['team:get'] = ask
  const requests = [readTeam(), readTeam(), readTeam()]
  // The second request is answered first and shown. The first then comes too late, but the third
  // is newer than what is shown and replaces it.
  for (const [place, answer, shown] of [
    [1, 'Pine and Fir', 'Pine and Fir'],
    [0, 'Pine', 'Pine and Fir'],
    [2, 'Fir', 'Fir'],
  ] as const) {
    waiting[place]!(ok(teamOf(answer)))
    await requests[place]
    expect(useKnownTeam.getState().view?.team?.name).toBe(shown)
  }
})

test('after a change of the account, the team of the previous one is never shown', async () => {
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  const { useApp } = await import('../app/store.ts')
  await readTeam()
  const { waiting, ask } = held<TeamView>()
  core.answers['team:get'] = ask
  const late = readTeam()
  // Zustand calls subscribers within `setState`, so the view is already null on the next line,
  // while the request is still open.
  useApp.setState({ identity: { signedIn: true, userId: 'somebody else' } })
  expect(useKnownTeam.getState().view).toBeNull()
  waiting[0]!(ok(teamOf('Pine')))
  await late
  expect(useKnownTeam.getState().view).toBeNull()
})

test('the team stays on the screen without a connection, but not after the user was signed out', async () => {
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  await readTeam()
  core.answers['team:get'] = () => ({ ok: false, error: 'No connection.' })
  await readTeam()
  expect(useKnownTeam.getState()).toMatchObject({
    problem: 'No connection.',
    view: { team: { name: 'Pine' } },
  })
  core.answers['team:get'] = () => ({ ok: false, error: 'Sign in.', code: 'unauthorized' })
  await readTeam()
  expect(useKnownTeam.getState()).toEqual({ problem: 'Sign in again to see your team.', view: null })
})

test('a change shows at once, and is taken back with a message when it is refused', async () => {
  const { changeOrShowError, membersWithChange, useChange, withChange } = await import('./change-team.ts')
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  await readTeam()
  const shown = () => {
    const { expected } = useChange.getState()
    const view = withChange(useKnownTeam.getState().view!, expected)
    return [view.team?.name, ...membersWithChange(view.members!, expected).map((one) => one.role)]
  }
  const { waiting, ask } = held<object>()
  // `changeTeam` stores the expected result before its first await, so it can be checked without
  // waiting for the promise.
  const promoting = changeOrShowError(ask(), { role: { userId: 'ben', role: 'admin' } })
  expect(shown()).toEqual(['Pine', 'member', 'admin'])
  // A refusal without a code loads nothing. Ben's role goes back because the change was only laid
  // over the view, never written into it.
  waiting[0]!({ ok: false, error: 'Only a team admin can do that.' })
  expect(await promoting).toBeNull()
  expect(shown()).toEqual(['Pine', 'member', 'member'])
  expect(core.said).toEqual(['Only a team admin can do that.'])

  const renaming = changeOrShowError(ask(), { team: { name: 'Fir' } })
  expect(shown()).toEqual(['Fir', 'member', 'member'])
  // The reload brings a team without Ben, so the last check can tell the loaded team from the
  // expected one, which would still list two members.
  core.answers['team:get'] = () => ok(teamOf('Fir', ['ann']))
  waiting[1]!(ok({}))
  await renaming
  expect([shown(), useChange.getState().isBusy]).toEqual([['Fir', 'member'], false])
})

test('when a change is refused because the team has changed meanwhile, the team is loaded again', async () => {
  const { changeTeam } = await import('./change-team.ts')
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  await readTeam()
  core.answers['team:get'] = () => ok(teamOf('Pine', ['ann']))
  // The code is what makes a refused change load the team again. Without it, Ben would still be
  // listed.
  await changeTeam(Promise.resolve({ ok: false, error: "They're no longer in the team.", code: 'no_member' }))
  expect(useKnownTeam.getState().view?.members).toEqual([person('ann')])
})

test('after a change, the old state of the team disappears if the new one could not be loaded', async () => {
  const { changeTeam } = await import('./change-team.ts')
  const { readTeam, useKnownTeam } = await import('./known-team.ts')
  await readTeam()
  // A failed reload alone would keep the old view. `changeTeam` finds the problem after a
  // successful change and calls `forgetTeam`, which leaves the message in place.
  core.answers['team:get'] = () => ({ ok: false, error: 'No connection.' })
  await changeTeam(Promise.resolve(ok({})))
  expect(useKnownTeam.getState()).toEqual({ problem: 'No connection.', view: null })
})
