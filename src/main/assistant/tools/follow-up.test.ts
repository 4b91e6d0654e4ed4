import { beforeEach, expect, test, vi } from 'vitest'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { useTool } from '../../../testing/turn.ts'
import { readLedger } from '../../followups/ledger.ts'
import type { FollowUpLoop } from '../../followups/loop.ts'
import { createSchedule, listSchedules } from '../../tasks/schedules/schedules.ts'
import type { Args } from '../tool.ts'
import { followUp } from './follow-up.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-11-10T10:00') })
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
})

const use = (args: Args) => useTool(followUp, args)
const textOf = async (args: Args) => (await use(args)).text
const withLoops = (...loops: FollowUpLoop[]) => writeData('bot/follow-ups.json', { loops })

test.each([
  ['live', true],
  ['shadow', false],
  ['off', false],
])('while follow-ups are "%s", the tool is offered: %s', (mode, isOffered) => {
  vi.stubEnv('OMBREL_FOLLOWUPS', mode)
  expect(followUp.isOffered!()).toBe(isOffered)
})

test('a follow-up is added once, and listed', async () => {
  expect(await textOf({ action: 'list' })).toBe('No open follow-ups.')
  const waiting = {
    action: 'Add',
    what: '李娜答应\n周五前给报价',
    kind: 'waiting',
    who: ['李娜'],
    due: '2026-11-13',
  }
  const added = await textOf(waiting)
  const [loop] = readLedger().loops
  expect(added).toBe(
    `Tracking it [${loop!.id}] — due 2026-11-13. It will come up when it is due or goes quiet; no need to schedule anything.`,
  )
  expect(loop).toMatchObject({
    what: '李娜答应 周五前给报价',
    kind: 'waiting',
    who: ['李娜'],
    origin: 'explicit',
    evidence: [{ key: 'chat:2026-11-10', label: 'what you told Ombrel on Nov 10' }],
  })
  expect(await textOf(waiting)).toBe(`Already being tracked [${loop!.id}] — updated.`)
  expect(await textOf({})).toContain(`- [${loop!.id}] waiting on 李娜`)
  expect([
    await use({ action: 'add', what: ' a ' }),
    await use({ action: 'add', what: 'x'.repeat(200) }),
  ]).toMatchObject([{ done: false }, { done: false }])
  expect(followUp.writes).toSatisfy(
    (writes: (args: Args) => boolean) => writes({ action: 'add' }) && !writes({}),
  )
})

test('a follow-up that begins like another one is tracked besides it, with its own date', async () => {
  const rent = { action: 'add', what: 'Pay the rent', due: '2026-12-05' }
  await use(rent)
  const [first] = readLedger().loops
  expect(await textOf({ ...rent, what: 'Pay the rent for the garage', due: '2026-12-15' })).toMatch(
    new RegExp(`^Tracking it .* Others like it: \\[${first!.id}\\] "Pay the rent" \\(open\\)\\. If`),
  )
  await use({ ...rent, what: 'pay the rent.', due: '2026-12-06' })
  expect(readLedger().loops.map(({ what, due }) => [what, due])).toEqual([
    ['Pay the rent', '2026-12-06'],
    ['Pay the rent for the garage', '2026-12-15'],
  ])
})

const contract = openLoop('2026-11-09T10:00', { id: 'contract' })
const invoice = openLoop('2026-11-09T10:00', { id: 'invoicex', what: 'Send Lena the invoice of the agency' })
const rent = openLoop('2026-11-09T10:00', { id: 'rentrent', what: '给房东交房租' })

test.each<[Args, string]>([
  [{ action: 'done', id: '[contract]' }, 'Marked done: Send Lena the contract'],
  [
    { action: 'later', ids: ['contract', 'rentrent'] },
    'Will come back tomorrow morning: Send Lena the contract; 给房东交房租',
  ],
  // The follow-up about the invoice shares some words, but means something else.
  [{ action: 'done', what: 'Email Lena the contract' }, 'Marked done: Send Lena the contract'],
  [{ action: 'drop', what: '房租我已经交给房东了，别再提' }, 'Will not be raised again: 给房东交房租'],
  [{ action: 'done', what: 'Send Lena' }, 'Which one? Pass its id from the open follow-ups list.'],
  [{ action: 'done', what: 'the garden' }, 'Which one? Pass its id from the open follow-ups list.'],
  [{ action: 'drop' }, 'Which one? Pass its id from the open follow-ups list.'],
  [{ action: 'done', id: 'gonegone' }, 'No open follow-up with that id.'],
  [{ action: 'constructor' }, 'Unknown action. Use list, add, done, later or drop.'],
])('%j gets the answer "%s"', async (args, text) => {
  withLoops(invoice, contract, rent)
  expect(await textOf(args)).toBe(text)
})

test.each<Args>([{ what: 'Email Lena the contract' }, { id: 'contract' }])(
  'who has done or dropped %j keeps its reminder until the model cancels it',
  async (named) => {
    const title = contract.what
    const spec = { kind: 'once', at: Date.now() + 3_600_000 } as const
    createSchedule({ title, instruction: reminderOf(title), spec, origin: 'user', quotesOthers: false })
    for (const action of ['done', 'drop']) {
      withLoops(contract)
      expect(await textOf({ action, ...named })).toContain(`. Still set: "${title}" (once at `)
    }
    expect(listSchedules()).toHaveLength(1)
  },
)

test('a dropped follow-up is only added again when the user insists', async () => {
  withLoops(contract)
  await use({ action: 'drop', id: 'contract' })
  const again = { action: 'add', what: 'Send Lena the contract' }
  expect(await use(again)).toMatchObject({
    done: false,
    text: expect.stringContaining('asked not to be reminded'),
  })
  expect(readLedger().loops).toMatchObject([{ status: 'dropped' }])
  expect(await textOf({ ...again, again: true })).toBe('Already being tracked [contract] — updated.')
  expect(readLedger().loops).toMatchObject([{ status: 'open' }])
})
