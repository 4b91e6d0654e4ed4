import { beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { actionsReworded, renameSpeaker } from '../meetings/rename-speaker.ts'
import {
  actionPickSince,
  addActionTodo,
  getActionPicks,
  listActionItems,
  listOpenActions,
  removeActionTodo,
  tickActionItem,
  updateActionKeys,
} from './action-items.ts'
import { actionTicked, getActionState, setActionChecked } from './action-ticks.ts'
import { listTodos, setTodoDone } from './todos.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

const OLD = '2026-11-30/23-00-00_budget'
const NEW = '2026-12-01/10-00-00_pricing'

function storeSummarisedMeeting(
  id: string,
  startedAt: string | undefined,
  lists: Record<string, string[]>,
): void {
  const summaryFile = { source: 'deepseek', summary: 'We met.', ...lists }
  const files = { 'transcript.md': 'x', 'finalize.json': summaryFile }
  storeMeeting(id, { title: id.slice(20), started_at: startedAt }, files)
}

beforeEach(() => {
  writeData('desktop-settings.json', { actionPickSince: Date.parse('2026-12-01T00:00:00Z') })
  storeSummarisedMeeting(OLD, '2026-11-30T23:00:00Z', {
    actionItems: ['Send the budget [@00:02]', 'Call Ann'],
  })
  storeSummarisedMeeting(NEW, '2026-12-01T10:00:00Z', {
    actionItems: ['Draft the price list', 'Ask Bo [@01:10]'],
    waitingOn: ['Bo: the quote [@02:00]'],
  })
})

const open = async (...args: Parameters<typeof listOpenActions>) =>
  (await listOpenActions(...args)).map(({ text }) => text)

test('all items that are not ticked are open, but Home lists only those of old meetings', async () => {
  expect(await open()).toEqual(['Draft the price list', 'Ask Bo', 'Send the budget', 'Call Ann'])
  expect(await listOpenActions(12, 1)).toEqual([
    {
      meetingId: NEW,
      meetingTitle: 'pricing',
      startedAt: '2026-12-01T10:00:00Z',
      text: 'Draft the price list',
      key: itemKey('Draft the price list'),
    },
  ])
  const todo = await addActionTodo(NEW, itemKey('Ask Bo'))
  await addActionTodo(OLD, itemKey('Call Ann'))
  expect(await open()).toHaveLength(4)
  expect(await open(12, 10, { picked: false })).toEqual(['Send the budget'])

  setTodoDone(todo!.id, true)
  expect(await open()).toEqual(['Draft the price list', 'Send the budget', 'Call Ann'])
  setActionChecked(OLD, itemKey('Send the budget'), true)
  expect(await open()).toEqual(['Draft the price list', 'Call Ann'])

  const rows = (await listActionItems()).map(({ text, done, legacy, todoId }) => [
    text,
    done,
    legacy,
    !!todoId,
  ])
  expect(rows).toEqual([
    ['Draft the price list', false, false, false],
    ['Ask Bo', true, false, true],
    ['Send the budget', true, true, false],
    ['Call Ann', false, true, true],
  ])
})

test('the items of a running meeting are left out, and a meeting without a start is not an old one', async () => {
  storeSummarisedMeeting('2026-12-02/10-00-00_live', undefined, { actionItems: ['Later'] })
  expect(getActionPicks('2026-12-02/10-00-00_live').legacy).toBe(false)
  storeMeeting(OLD, { status: 'recording', started_at: new Date().toISOString() })
  expect((await listActionItems()).map(({ text }) => text)).not.toContain('Call Ann')
})

test('any line of a summary can become a to-do, but only one even if it is picked several times', async () => {
  const key = itemKey('Bo: the quote')
  const [one, two] = await Promise.all([addActionTodo(NEW, key), addActionTodo(NEW, key)])
  expect(one).toEqual(two)
  expect(one).toMatchObject({ text: 'Bo: the quote', origin: 'pricing', meetingId: NEW, actionKey: key })
  expect(getActionPicks(NEW)).toEqual({
    checked: {},
    todos: { [key]: { id: one!.id, done: false } },
    legacy: false,
  })
  expect(getActionPicks(NEW.slice(0, -1)).todos).toEqual({})

  await Promise.all([removeActionTodo(NEW, key), removeActionTodo(NEW, key)])
  expect(listTodos()).toEqual([])
  await expect(addActionTodo(NEW, 'unknown')).rejects.toThrow('Action item not found')
  const fallback = { text: 'Old words', title: 'iPhone' }
  expect(await addActionTodo(NEW, 'unknown', { fallback, todoId: '0000-0001', at: 5 })).toMatchObject({
    id: '0000-0001',
    text: 'Old words',
    origin: 'pricing',
    createdAt: 5,
  })
})

test('"tomorrow" in an action item is the day after the meeting', async () => {
  const items = ['Send the plan by tomorrow at 12:00']
  storeSummarisedMeeting(NEW, '2026-12-01T10:00:00', { actionItems: items })
  expect(await addActionTodo(NEW, itemKey(items[0]!))).toMatchObject({
    dueDate: '2026-12-02',
    dueTime: '12:00',
  })
})

test('ticking an action item ticks its to-do, and removing the tick reopens it', async () => {
  const key = itemKey('Ask Bo')
  const told = vi.fn()
  const stop = actionTicked.on(told)
  tickActionItem(NEW, key, true)
  const todo = await addActionTodo(NEW, key)
  tickActionItem(NEW, key, true)
  expect(listTodos()[0]?.doneAt).toBeTruthy()
  tickActionItem(NEW, key, false)
  expect(listTodos()).toMatchObject([{ id: todo!.id }])
  expect(listTodos()[0]?.doneAt).toBeUndefined()
  expect(JSON.parse(readData(`data/note-taking/${NEW}/action-items.json`))).toMatchObject({ checked: {} })
  stop()
  expect(told.mock.calls).toEqual([true, true, false].map((checked) => [NEW, key, checked]))
})

test('an item stays ticked and keeps its to-do when a person in it is renamed', async () => {
  setActionChecked(NEW, itemKey('Ask Bo'), true)
  setActionChecked(NEW, itemKey('Draft the price list'), true)
  await addActionTodo(NEW, itemKey('Bo: the quote'))

  const stop = actionsReworded.on(updateActionKeys)
  await renameSpeaker(NEW, 'Bo', 'Sandra')
  stop()
  const { checked, todos } = getActionPicks(NEW)
  expect(checked).toEqual({ [itemKey('Ask Sandra')]: true, [itemKey('Draft the price list')]: true })
  expect(Object.keys(todos)).toEqual([itemKey('Sandra: the quote')])
})

test('ticking fails for an invalid key or a meeting that does not exist', () => {
  for (const key of [' ', 'k'.repeat(65)])
    expect(() => setActionChecked(NEW, key, true)).toThrow('invalid action item key')
  expect(() => setActionChecked('2026-12-01/gone', 'k', true)).toThrow('Meeting not found')
  expect(() => setActionChecked('../..', 'k', true)).toThrow('unsafe session id rejected')
  expect(getActionState('2026-12-01/gone')).toEqual({})
})

test('the user picks action items since this was first asked', () => {
  writeData('desktop-settings.json', {})
  const since = actionPickSince()
  expect(Math.abs(since - Date.now())).toBeLessThan(5000)
  expect(JSON.parse(readData('desktop-settings.json'))).toEqual({ actionPickSince: since })
})
