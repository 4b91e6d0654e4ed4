import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tokenOf } from '../../../stand-ins/testing.ts'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { openSpace } from '../../testing/open-space.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { activeSpace, openUserSpace } from '../account/account-space.ts'
import { accountWaits } from '../account/change-account.ts'
import { deleteAccount } from '../account/delete-account.ts'
import { logout } from '../account/sign-in.ts'
import { trackRunning } from '../assistant/unanswered-actions.ts'
import { clearCurrentDictation, newDictation } from '../dictation/current-dictation.ts'
import { saveOutcome } from '../dictation/endings.ts'
import { ingestDocument } from '../documents/ingest.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { delay } from '../foundation/delay.ts'
import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { getJwt } from '../gateway/gateway.ts'
import { checkTasksSoon, startScheduleRunner } from '../heartbeat/schedule-runner.ts'
import { getIdentity } from '../service/local-service.ts'
import { share } from '../sharing/share.ts'
import { whileWriting } from '../summaries/being-written.ts'
import { createSchedule } from '../tasks/schedules/schedules.ts'
import { takeTurn } from '../turns/turn-slot.ts'
import { getBannerPayload } from '../windows/banner-window.ts'
import { connectRooms } from './connect-rooms.ts'

/** Lets a test skip the waits of the core. Requests to the local service still take their real time. */
const clock = vi.hoisted(() => ({ wait: null as ((ms: number) => Promise<void>) | null }))
vi.mock('../foundation/delay.ts', async (original) => {
  const { delay } = await original<typeof import('../foundation/delay.ts')>()
  return {
    async delay(ms: number) {
      if (!clock.wait) return delay(ms)
      await clock.wait(ms)
      // Other work must still run meanwhile, or a loop that waits for it would never end.
      await new Promise(setImmediate)
    },
  }
})

useFreshHome()
useLocalPrograms()
connectRooms()

const said: string[] = []
accountWaits.on((sentence) => said.push(sentence))

const me = (user_id: string) => ({ body: { signed_in: true, user_id } })
let desk: Desk
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  desk = createDesk()
  useDesktop(desk)
  openSpace('kim')
  vi.stubEnv('OMBREL_DAEMON_BIN', dataPath('no-daemon'))
  answer('GET /health', {})
  answer('GET /v1/me', me('kim'))
  answer('POST /v1/auth/logout', { body: { accounts: 0 } })
  said.length = 0
})
afterEach(async () => {
  // The restart comes a moment later, and would otherwise happen to the next test.
  if (runningWork.isRelaunching) await vi.waitUntil(() => desk.seat.ending())
  setRunningWork({ isAccountChanging: false, isAccountUnclear: false, isRelaunching: false })
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const signOuts = () => requests.filter(({ route }) => route === 'POST /v1/auth/logout')

/** Kinds of work that end when the test says so, each with the file that contains its result. */
const WORK: Record<string, { begin(ends: Promise<void>): Promise<unknown>; leaves: string; says: RegExp }> = {
  'a share': {
    begin(ends) {
      writeData('wiki/default/wiki/plan.md', '# Plan')
      answer('POST /v1/share', async () => {
        await ends
        return { body: { id: 's1', kind: 'page', title: 'Plan', recipients: ['ann@a.example'] } }
      })
      return share({ kind: 'page', wiki: 'default', relPath: 'wiki/plan.md' }, ['ann@a.example'])
    },
    leaves: 'data/shares.json',
    says: /sharing/,
  },
  'a document': {
    begin: (ends) =>
      ingestDocument(
        { source: { kind: 'text', text: 'The harbour opens at six.' }, wiki: 'default' },
        { chat: () => ends.then(() => '{"title": "Harbour"}') },
      ),
    leaves: 'wiki/default/raw/doc/harbour.md',
    says: /document/,
  },
  'a dictation': {
    async begin(ends) {
      const dictation = newDictation('fix', null)
      await ends
      saveOutcome(dictation, { mode: 'fix', raw: 'See you', result: 'See you', status: 'ok' })
      clearCurrentDictation(dictation)
    },
    leaves: 'data/dictation-history.json',
    says: /dictation/,
  },
  'an answer': {
    begin: (ends) =>
      takeTurn('Note the milk', async () => {
        await ends
        writeData('bot/todos.json', [{ text: 'Milk' }])
      }),
    leaves: 'bot/todos.json',
    says: /assistant/,
  },
}

test.each(Object.entries(WORK))('signing out waits for %s, which stays with its owner', async (_, work) => {
  const { promise: ends, resolve: end } = Promise.withResolvers<void>()
  const done = work.begin(ends)
  const leaving = logout()
  await vi.waitFor(() => expect(said).toEqual([expect.stringMatching(work.says)]))
  expect(signOuts()).toEqual([])
  end()
  expect(await leaving).toEqual({ ok: true, relaunching: true })
  await done
  expect(await takeTurn('Something new', async () => 'done')).toBe('busy')
  openUserSpace()
  expect(activeSpace()).toBe('kim+signed-out')
  expect(existsSync(dataPath('users', 'kim', work.leaves))).toBe(true)
  expect(existsSync(dataPath(work.leaves))).toBe(false)
})

test('signing out waits for a summary that takes nine minutes, and for a dictation that runs meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const begun = Date.now()
  const ends = Promise.withResolvers<void>()
  const work = [whileWriting('a-long-meeting', () => ends.promise), WORK['a dictation']!.begin(ends.promise)]
  clock.wait = async () => {
    expect(signOuts()).toEqual([])
    vi.setSystemTime(Date.now() + 30_000)
    if (Date.now() - begun >= 9 * 60_000) ends.resolve()
  }
  expect(await logout()).toEqual({ ok: true, relaunching: true })
  clock.wait = null
  vi.useRealTimers()
  await Promise.all(work)
  expect(said[0]).toMatch(/summary/)
})

test('the account stays when running work makes no progress, and the user reads which work it is', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const begun = Date.now()
  const minutes = () => (Date.now() - begun) / 60_000
  const { promise: ends, resolve: end } = Promise.withResolvers<void>()
  const turn = takeTurn('Long', ({ setStatus }) => {
    clock.wait = async (ms) => {
      vi.setSystemTime(Date.now() + 4 * ms)
      if (minutes() <= 4) setStatus(`still at it after ${minutes()}`)
    }
    return ends
  })
  const leaving = logout()
  expect(await leaving).toEqual({
    ok: false,
    busy: true,
    reason: expect.stringMatching(/assistant.*try again/),
  })
  expect(Math.round(minutes())).toBe(9)
  clock.wait = null
  vi.useRealTimers()
  expect([signOuts(), activeSpace()]).toEqual([[], 'kim'])
  end()
  await turn
  expect(await takeTurn('Something new', async () => 'done')).toBe('done')
})

test('when the data of an account cannot be opened, nobody goes on with the data of another', async () => {
  writeFileSync(dataPath('users', 'lee'), 'a file where the folder belongs')
  answer('GET /v1/me', me('lee'))
  await getIdentity()
  await vi.waitUntil(() => desk.seat.ending())
  // The next start tries once more, and then asks the user.
  openUserSpace()
  setRunningWork({ isAccountChanging: false, isRelaunching: false })
  desk = createDesk()
  useDesktop(desk)
  expect(activeSpace()).toBe('kim')
  await getIdentity()
  const question = await vi.waitUntil(() => desk.seat.dialogs()[0])
  expect([question.kind, desk.seat.ending()]).toEqual(['question', null])
  if (question.kind === 'question') question.answer(0)
  await vi.waitUntil(() => desk.seat.ending())
  expect(desk.seat.ending()).toEqual({ exitCode: 0, startsAgain: true })
})

test.each([
  {
    how: 'the local service answers late',
    async happens() {
      setRunningWork({ isAccountUnclear: true })
      answer('GET /v1/me', { status: 503 }, me('lee'))
      await getIdentity()
    },
    next: 'lee',
  },
  {
    how: 'another program signs somebody in',
    async happens() {
      answer('GET /v1/me', me('lee'))
      answer('GET /v1/auth/jwt', { body: { jwt: tokenOf({ name: 'Lee', email: 'lee@northpine.example' }) } })
      expect(await deleteAccount()).toMatchObject({ ok: false })
      expect(requests.filter(({ route }) => route.startsWith('DELETE'))).toEqual([])
    },
    next: 'lee',
  },
  {
    how: 'the answer to a sign-out is lost',
    async happens() {
      answer('POST /v1/auth/logout', { cuts: true })
      answer('GET /v1/me', { status: 503 }, { status: 401 })
      expect(await logout()).toEqual({ ok: false })
    },
    next: 'kim+signed-out',
  },
  {
    how: 'the account is deleted, and the answer to the sign-out is lost',
    async happens() {
      answer('DELETE /v1/account', {})
      answer('POST /v1/auth/logout', { cuts: true })
      answer('GET /v1/me', { status: 503 }, { status: 401 })
      expect(await deleteAccount()).toEqual({ ok: true })
    },
    next: 'kim+deleted',
  },
])('when $how, nobody works with the data of another', async ({ happens, next }) => {
  await happens()
  await expect(getJwt()).rejects.toThrow('changing accounts')
  expect(await takeTurn('Write to Ann', async () => 'written')).toBe('busy')
  await vi.waitUntil(() => desk.seat.ending())
  expect(desk.seat.ending()).toEqual({ exitCode: 0, startsAgain: true })
  openUserSpace()
  expect(activeSpace()).toBe(next)
  expect(readdirSync(dataPath('users'))).toContain('kim')
})

test('an account that another program signs in interrupts no running work, and nothing is done in its name', async () => {
  const { promise: ends, resolve: end } = Promise.withResolvers<void>()
  const done = WORK['a document']!.begin(ends)
  answer('GET /v1/me', me('lee'))
  const mail = vi.fn()
  await expect(trackRunning({ name: 'call_skill', args: {} }, mail)).rejects.toThrow('changing accounts')
  expect(mail).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(said).toEqual([expect.stringMatching(/document/)]))
  expect(await logout()).toMatchObject({ ok: false, reason: expect.stringMatching(/document/) })
  answer('GET /v1/me', me('kim'))
  await getIdentity()
  expect(await getJwt()).toBe('gateway-token')

  answer('GET /v1/me', me('lee'))
  await getIdentity()
  end()
  await done
  await getIdentity()
  await vi.waitUntil(() => desk.seat.ending())
  openUserSpace()
  expect(activeSpace()).toBe('lee')
  expect(existsSync(dataPath('users', 'kim', WORK['a document']!.leaves))).toBe(true)
})

test('a reminder that is due while the account is unclear rings as soon as that is settled', async () => {
  startScheduleRunner()
  setRunningWork({ isAccountChanging: true, isAccountUnclear: true })
  const spec = { kind: 'once' as const, at: Date.now() + 60_000 }
  createSchedule({ title: 'Tea', instruction: 'Remind me: Tea', spec, origin: 'user', quotesOthers: false })
  vi.useFakeTimers({ now: spec.at, toFake: ['Date'] })
  checkTasksSoon()
  await delay(100)
  expect(getBannerPayload()).not.toHaveProperty('title')
  await getIdentity()
  // By itself, Ombrel looks only twice a minute, which is later than this waits.
  await vi.waitFor(() => expect(getBannerPayload()).toMatchObject({ title: 'Tea' }))
})
