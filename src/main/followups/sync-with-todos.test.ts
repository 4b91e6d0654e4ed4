import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { connectRooms } from '../app/connect-rooms.ts'
import { actionsReworded } from '../meetings/rename-speaker.ts'
import { addActionTodo, tickActionItem } from '../tasks/action-items.ts'
import { getActionState } from '../tasks/action-ticks.ts'
import {
  addTodo,
  deleteTodo,
  listTodos,
  restoreTodo,
  setTodoDone,
  setTodoDue,
  updateTodoText,
} from '../tasks/todos.ts'
import { changeLedger, readLedger } from './ledger.ts'
import { answerFollowUps } from './loop-answers.ts'
import { mergeLoops } from './merge-loops.ts'
import { syncLoopsWithTodos } from './sync-with-todos.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
connectRooms()
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  vi.useFakeTimers({ now: new Date('2026-10-24T10:00:00+02:00') })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** Returns the loops after they were updated from the to-dos. */
function loops() {
  vi.advanceTimersByTime(1000)
  return readLedger().loops
}
const states = () => loops().map(({ what, status, closedWhy }) => [what, status, closedWhy])
const idOf = (what: string) => loops().find((loop) => loop.what === what)!.id

test('a to-do with a date becomes an open loop, which follows its changes', () => {
  const { id } = addTodo('Send Lena the offer', { origin: 'Weekly sync', quotesOthers: true })
  expect(loops()).toEqual([])
  setTodoDue(id, '2026-10-30')
  expect(loops()).toMatchObject([
    {
      what: 'Send Lena the offer',
      kind: 'mine',
      due: '2026-10-30',
      dueSource: 'stated',
      stakes: 2,
      confidence: 1,
      evidence: [{ key: `todo:${id}`, label: 'your to-do from "Weekly sync"' }],
      links: { todoId: id },
    },
  ])
  updateTodoText(id, 'Send Lena the new offer tomorrow at 9:05')
  expect(loops()).toMatchObject([
    { what: 'Send Lena the new offer tomorrow at 9:05', due: '2026-10-25', dueTime: '09:05' },
  ])
  setTodoDue(id, null)
  expect(loops()).toHaveLength(1)
  for (const field of ['due', 'dueTime', 'dueSource']) expect(loops()[0]).not.toHaveProperty(field)
})

test('what the user also wants kept an eye on stays open without its to-do', () => {
  const { id } = addTodo('Send Lena the offer by Friday', 'manual')
  const evidence = { key: 'chat:2026-10-24', label: 'what you told Ombrel', at: Date.now() }
  const [{ what, kind }] = loops() as [ReturnType<typeof loops>[0]]
  changeLedger((ledger) => mergeLoops(ledger.loops, [{ what, kind, who: [], evidence } as never], Date.now()))
  deleteTodo(id)
  expect(states()).toEqual([[what, 'open', undefined]])
})

test('a loop is closed and opened again with its to-do, but not after the user has dropped the loop', () => {
  const { id } = addTodo('Call Ann tomorrow', 'manual')
  const [what] = states()[0]!
  setTodoDone(id, true)
  expect(states()).toEqual([[what, 'done', 'ticked off on the Home pad']])
  setTodoDone(id, false)
  expect(states()).toEqual([[what, 'open', undefined]])
  const deleted = deleteTodo(id)
  expect(states()).toEqual([[what, 'dropped', 'the to-do was removed']])
  restoreTodo(deleted)
  expect(states()).toEqual([[what, 'open', undefined]])
  answerFollowUps('drop', [idOf(what!)])
  updateTodoText(id, 'Call Ann on Friday')
  expect(states()).toEqual([[what, 'dropped', 'the user asked not to be reminded']])
})

test('a new to-do opens a loop, even if the same matter was dropped before', () => {
  const evidence = { key: 'meeting:m', label: 'the meeting "Bank"', at: 1 }
  const found = { kind: 'mine', origin: 'explicit', stakes: 2, confidence: 1, evidence } as const
  changeLedger(({ loops }) => {
    mergeLoops(loops, [{ ...found, what: 'Call the bank', who: [] }], Date.now())
  })
  answerFollowUps('drop', [idOf('Call the bank')])
  const { id } = addTodo('Call the bank tomorrow', 'manual')
  expect(states().map(([, status]) => status)).toEqual(['dropped', 'open'])
  deleteTodo(id)
  addTodo('Call the bank tomorrow', 'manual')
  expect(states().map(([, status]) => status)).toEqual(['dropped', 'dropped', 'open'])
})

test('a to-do that only begins like a loop neither changes its date nor closes it', () => {
  const evidence = { key: 'chat:2026-10-24', label: 'what you told Ombrel', at: Date.now() }
  const found = { kind: 'mine', origin: 'explicit', stakes: 2, confidence: 1, evidence } as const
  changeLedger(({ loops }) => {
    mergeLoops(loops, [{ ...found, what: 'Pay the rent', who: [], due: '2026-11-05' }], Date.now())
  })
  const { id } = addTodo('Pay the rent for the garage by 2026-12-05', 'manual')
  expect(loops()).toMatchObject([{ due: '2026-11-05' }, { due: '2026-12-05' }])
  deleteTodo(id)
  expect(states().map(([, status]) => status)).toEqual(['open', 'dropped'])
})

test('loops stay open when the to-dos cannot be read', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  addTodo('Call Ann tomorrow', 'manual')
  expect(states()).toHaveLength(1)
  const whole = readData('bot/todos.json')
  writeData('bot/todos.json', whole.slice(0, 40))
  syncLoopsWithTodos()
  expect(states()).toEqual([['Call Ann tomorrow', 'open', undefined]])
})

const MEETING = '2026-10-23/10-00-00_offer'
const ITEM = 'Send Lena the offer by Friday'

/** Stores an action item of a meeting, a to-do that was made of it, and the one loop that belongs to both. */
async function linkedLoop(): Promise<{ todoId: string; loopId: string }> {
  const summaryFile = { source: 'deepseek', summary: 'We met.', actionItems: [ITEM] }
  storeMeeting(MEETING, { title: 'Offer' }, { 'transcript.md': 'x', 'finalize.json': summaryFile })
  changeLedger(({ loops }) => {
    const found = {
      what: 'Lena waits for our prices',
      kind: 'mine',
      who: ['Lena'],
      origin: 'explicit',
    } as const
    const evidence = { key: `meeting:${MEETING}`, label: 'the meeting "Offer"', at: 1 }
    const links = { meetingId: MEETING, actionKey: itemKey(ITEM) }
    mergeLoops(loops, [{ ...found, who: ['Lena'], stakes: 2, confidence: 1, evidence, links }], Date.now())
  })
  const todo = await addActionTodo(MEETING, itemKey(ITEM))
  expect(loops()).toMatchObject([{ links: { todoId: todo!.id }, what: 'Lena waits for our prices' }])
  return { todoId: todo!.id, loopId: loops()[0]!.id }
}

test.each([
  ['the to-do', ({ todoId }) => setTodoDone(todoId, true), 'ticked off on the meeting page'],
  ['the action item', () => tickActionItem(MEETING, itemKey(ITEM), true), 'ticked off on the meeting page'],
  ['the loop', ({ loopId }) => answerFollowUps('done', [loopId]), 'the user said it is done'],
] as [string, (ids: { todoId: string; loopId: string }) => unknown, string][])(
  'ticking %s also ticks the other two',
  async (_, tick, why) => {
    const ids = await linkedLoop()
    tick(ids)
    const all = () => [
      Boolean(listTodos()[0]!.doneAt),
      getActionState(MEETING)[itemKey(ITEM)] === true,
      loops()[0]!.status === 'done',
    ]
    expect(all()).toEqual([true, true, true])
    expect(loops()).toMatchObject([{ closedWhy: why }])

    setTodoDone(ids.todoId, false)
    // A loop that the user has called done stays closed.
    expect(all()).toEqual([false, false, why === 'the user said it is done'])
  },
)

test('ticking an action item closes its loop even after the item was reworded', async () => {
  await linkedLoop()
  actionsReworded.emit(MEETING, new Map([[itemKey(ITEM), 'new-key']]))
  tickActionItem(MEETING, 'new-key', true)
  expect(loops()).toMatchObject([{ status: 'done' }])
})

test('"later" postpones a loop until nine the next morning, even if the clocks change that night', () => {
  addTodo('Call Ann tomorrow', 'manual')
  const id = idOf('Call Ann tomorrow')
  changeLedger(
    ({ loops }) => void Object.assign(loops[0]!, { status: 'parked', closedAt: Date.now(), closedWhy: 'x' }),
  )
  expect(answerFollowUps('later', [id, 'unknown'])).toEqual(['Call Ann tomorrow'])
  const [loop] = loops()
  expect(loop).toMatchObject({ status: 'open', snoozedUntil: Date.parse('2026-10-25T09:00:00+01:00') })
  expect(loop).not.toHaveProperty('closedWhy')

  expect(answerFollowUps('drop', [id])).toEqual(['Call Ann tomorrow'])
  expect(answerFollowUps('done', [id])).toEqual([])
  expect(readLedger().drops).toEqual([{ at: Date.now(), kind: 'mine', origin: 'explicit' }])
})
