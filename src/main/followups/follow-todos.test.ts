/*
 * Checks that a to-do, the action item of a meeting and the loop in the ledger stay in step,
 * whichever of them the user changes. The tests act through the functions for to-dos, action items
 * and answers, then read the ledger back. connectRooms() links these parts, so it runs before the
 * tests. To-do changes reach the ledger only after a delay, so the helpers `loops`, `states` and
 * `idOf` move the fake clock on before they read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { connectRooms } from '../app/connect-rooms.ts'
import { actionsReworded } from '../meetings/speakers/rename-speaker.ts'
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
import { syncTodos } from './follow-todos.ts'
import { changeLedger, readLedger } from './ledger.ts'
import { answerFollowUps } from './loop-answers.ts'
import { mergeMined } from './merge-loops.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
connectRooms()
// The clock starts on the day before Berlin's summer time ends, so "tomorrow" is 2026-10-25, a day
// of 25 hours.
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

/** The loops once they have followed the to-dos. */
function loops() {
  // Fake timers stand still until they are advanced. Each call moves the time on by a second, so
  // Date.now() differs before and after it.
  vi.advanceTimersByTime(1000)
  return readLedger().loops
}
const states = () => loops().map(({ what, status, closedWhy }) => [what, status, closedWhy])
const idOf = (what: string) => loops().find((loop) => loop.what === what)!.id

test('a to-do with a date is an open loop, and stays the same as it', () => {
  const { id } = addTodo('Send Lena the offer', { origin: 'Weekly sync', quotesOthers: true })
  // Without a date, a to-do makes no loop.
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
  // The date in the new words replaces the one set by hand: "tomorrow" turns 2026-10-30 into
  // 2026-10-25, and "9:05" is stored as "09:05".
  updateTodoText(id, 'Send Lena the new offer tomorrow at 9:05')
  expect(loops()).toMatchObject([
    { what: 'Send Lena the new offer tomorrow at 9:05', due: '2026-10-25', dueTime: '09:05' },
  ])
  setTodoDue(id, null)
  // Taking the date away keeps a loop that already exists. Its date fields must be gone
  // altogether, since a key holding undefined would still count as a property.
  expect(loops()).toHaveLength(1)
  for (const field of ['due', 'dueTime', 'dueSource']) expect(loops()[0]).not.toHaveProperty(field)
})

test('what the user takes back on the Home pad comes back', () => {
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
  // A drop that the user asked for outlasts later edits: the new wording neither reopens the loop
  // nor changes its text.
  answerFollowUps('drop', [idOf(what!)])
  updateTodoText(id, 'Call Ann on Friday')
  expect(states()).toEqual([[what, 'dropped', 'the user asked not to be reminded']])
})

test('what the user writes down is wanted, whatever became of the matter before', () => {
  const evidence = { key: 'meeting:m', label: 'the meeting "Bank"', at: 1 }
  const found = { kind: 'mine', origin: 'explicit', stakes: 2, confidence: 1, evidence } as const
  changeLedger(({ loops }) => {
    mergeMined(loops, [{ ...found, what: 'Call the bank', who: [] }], Date.now())
  })
  answerFollowUps('drop', [idOf('Call the bank')])
  const { id } = addTodo('Call the bank tomorrow', 'manual')
  // The to-do doesn't revive the dropped loop from the meeting but opens a second one beside it.
  expect(states().map(([, status]) => status)).toEqual(['dropped', 'open'])
  deleteTodo(id)
  addTodo('Call the bank tomorrow', 'manual')
  expect(states().map(([, status]) => status)).toEqual(['dropped', 'dropped', 'open'])
})

test('to-dos that can’t be read now were not removed', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  addTodo('Call Ann tomorrow', 'manual')
  expect(states()).toHaveLength(1)
  const whole = readData('bot/todos.json')
  // The first 40 characters are not complete JSON, so the list can't be read. Taking that for an
  // empty list would close the loop as "the to-do was removed".
  writeData('bot/todos.json', whole.slice(0, 40))
  syncTodos()
  expect(states()).toEqual([['Call Ann tomorrow', 'open', undefined]])
})

const MEETING = '2026-10-23/10-00-00_offer'
const ITEM = 'Send Lena the offer by Friday'

/** An action item of a meeting, its to-do, and the one loop that both of them are. */
async function linkedLoop(): Promise<{ todoId: string; loopId: string }> {
  const minutes = { source: 'deepseek', summary: 'We met.', actionItems: [ITEM] }
  storeMeeting(MEETING, { title: 'Offer' }, { 'transcript.md': 'x', 'finalize.json': minutes })
  changeLedger(({ loops }) => {
    const found = {
      what: 'Lena waits for our prices',
      kind: 'mine',
      who: ['Lena'],
      origin: 'explicit',
    } as const
    const evidence = { key: `meeting:${MEETING}`, label: 'the meeting "Offer"', at: 1 }
    const links = { meetingId: MEETING, actionKey: itemKey(ITEM) }
    mergeMined(loops, [{ ...found, who: ['Lena'], stakes: 2, confidence: 1, evidence, links }], Date.now())
  })
  // The loop and the action item are worded differently, so it is the shared action key that joins
  // them. The array must match in length too, which shows that the to-do added no second loop.
  const todo = await addActionTodo(MEETING, itemKey(ITEM))
  expect(loops()).toMatchObject([{ links: { todoId: todo!.id }, what: 'Lena waits for our prices' }])
  return { todoId: todo!.id, loopId: loops()[0]!.id }
}

// Ticking the to-do gives the meeting page's reason, not the Home pad's, because the loop is
// closed by way of the action item.
test.each([
  ['the to-do', ({ todoId }) => setTodoDone(todoId, true), 'ticked off on the meeting page'],
  ['the action item', () => tickActionItem(MEETING, itemKey(ITEM), true), 'ticked off on the meeting page'],
  ['the loop', ({ loopId }) => answerFollowUps('done', [loopId]), 'the user said it is done'],
] as [string, (ids: { todoId: string; loopId: string }) => unknown, string][])(
  'a tick at %s reaches the other two, and goes no further',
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

    // followTick reopens only loops closed with its own reason. In the third case the to-do and
    // the item become open again while the loop stays done.
    setTodoDone(ids.todoId, false)
    // What the user has said about the loop itself stays.
    expect(all()).toEqual([false, false, why === 'the user said it is done'])
  },
)

test('a tick still finds its loop after a person in the action item got another name', async () => {
  await linkedLoop()
  // The loop's link has to move to the new key, because followTick compares keys exactly and would
  // otherwise pass over the loop.
  actionsReworded.emit(MEETING, new Map([[itemKey(ITEM), 'new-key']]))
  tickActionItem(MEETING, 'new-key', true)
  expect(loops()).toMatchObject([{ status: 'done' }])
})

test('"later" brings a loop back at nine the next morning, also when the clocks change that night', () => {
  addTodo('Call Ann tomorrow', 'manual')
  const id = idOf('Call Ann tomorrow')
  changeLedger(
    ({ loops }) => void Object.assign(loops[0]!, { status: 'parked', closedAt: Date.now(), closedWhy: 'x' }),
  )
  // An id that no loop has is passed over, and a parked loop can be put off as well.
  expect(answerFollowUps('later', [id, 'unknown'])).toEqual(['Call Ann tomorrow'])
  const [loop] = loops()
  // From 10:00 at +02:00 to 09:00 at +01:00 is 24 hours. Adding the usual 23 would give eight
  // o'clock.
  expect(loop).toMatchObject({ status: 'open', snoozedUntil: Date.parse('2026-10-25T09:00:00+01:00') })
  expect(loop).not.toHaveProperty('closedWhy')

  expect(answerFollowUps('drop', [id])).toEqual(['Call Ann tomorrow'])
  // A dropped loop can't be marked done afterwards, so the ledger counts one drop. Its time equals
  // Date.now() because nothing has moved the clock since.
  expect(answerFollowUps('done', [id])).toEqual([])
  expect(readLedger().drops).toEqual([{ at: Date.now(), kind: 'mine', origin: 'explicit' }])
})
