import { expect, onTestFinished, test } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { actionsReworded } from '../meetings/rename-speaker.ts'
import { addActionTodo, getActionPicks, updateActionKeys } from '../tasks/action-items.ts'
import { addTodo, listTodos, setTodoDone, updateTodoText } from '../tasks/todos.ts'
import { carryOverActions } from './carry-over-actions.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

const ID = '2026-03-02/09-00-00_sync'

test('a promise that was pinned during the meeting is no second to-do when the summary lists it', async () => {
  onTestFinished(actionsReworded.on(updateActionKeys))
  const pinned = ['Send Ines the plan', 'Book a room for the workshop', '周五前把报价发给林总', 'Call Jonas']
  const [plan, room, , call] = pinned.map((text) =>
    addTodo(text, { quotesOthers: true, meetingId: ID, actionKey: itemKey(text) }),
  )
  updateTodoText(room!.id, 'Book a large room for the workshop')
  const summary = {
    actionItems: [
      'Send Ines the contract [@02:00]',
      'Send the revised plan to Ines by Friday [@03:10]',
      'Book the room for the workshop in May [@09:00]',
      '把报价发给林总 [@12:00]',
    ],
    waitingOn: [],
    followUps: [],
  }
  storeMeeting(ID, {}, { 'finalize.json': summary })
  setTodoDone(plan!.id, true)
  carryOverActions(ID, null, summary)

  const { checked, todos } = getActionPicks(ID)
  const [contract, ...same] = summary.actionItems.map(itemKey)
  expect(Object.keys(todos).sort()).toEqual([...same, itemKey('Call Jonas')].sort())
  expect(todos[same[0]!]).toEqual({ id: plan!.id, done: true })
  expect(checked).toEqual({ [same[0]!]: true })

  // The page adds all items at once, and only the contract is new.
  for (const key of [contract!, ...same]) await addActionTodo(ID, key)
  expect(listTodos()).toHaveLength(pinned.length + 1)

  // A later version of the summary has what the first one had left out.
  const complete = { ...summary, actionItems: [...summary.actionItems, 'Call Jonas about the invoice'] }
  carryOverActions(ID, summary, complete)
  expect(getActionPicks(ID).todos[itemKey('Call Jonas about the invoice')]?.id).toBe(call!.id)
})
