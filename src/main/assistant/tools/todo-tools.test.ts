import { beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { reminderOf } from '../../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { storeMeeting } from '../../../testing/stored-meeting.ts'
import { useTool } from '../../../testing/turn.ts'
import { getActionState } from '../../tasks/action-ticks.ts'
import { createSchedule, listSchedules } from '../../tasks/schedules/schedules.ts'
import { listTodos } from '../../tasks/todos.ts'
import type { Args, Tool } from '../tool.ts'
import { scheduleTask } from './schedules/set-tasks.ts'
import { addTodoTool, completeTodo, listTodosTool } from './todo-tools.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-11-15T10:00') }))

const textOf = async (tool: Tool, args: Args = {}) => (await useTool(tool, args)).text

test('to-dos are added once, found by their words, ticked off and removed', async () => {
  expect(await textOf(listTodosTool)).toBe('The pad is empty — no sticky notes.')
  const pinned = await textOf(addTodoTool, { text: '周五交报告' })
  const { id } = listTodos()[0]!
  expect(pinned).toBe(`Pinned to the Home pad: "周五交报告" (for 2026-11-20) (id: ${id})`)
  expect(await textOf(addTodoTool, { text: ' 周五交报告 ' })).toBe(pinned)
  await useTool(addTodoTool, { text: 'Update the résumé' })
  await expect(useTool(addTodoTool, { text: ' ' })).rejects.toThrow('Empty todo text.')

  // Only the boolean true deletes a to-do, not the text "true".
  expect(await textOf(completeTodo, { todo: '报告', remove: 'true' })).toBe('Ticked off "周五交报告" ✓')
  expect(await textOf(listTodosTool)).toMatch(
    /^- Update the résumé \(id: .+\)\n- ✓ 周五交报告 \(for 2026-11-20\) \(id: .+\)$/,
  )
  // Another to-do may only mention what the user means.
  expect(await useTool(completeTodo, { todo: 'résumé', remove: true })).toMatchObject({ done: false })
  expect(await textOf(completeTodo, { todo: 'update the RÉSUMÉ', remove: true })).toBe(
    'Removed "Update the résumé" from the pad.',
  )
  expect(await useTool(completeTodo, { todo: 'résumé' })).toEqual({
    text: expect.stringMatching(/^Nothing open matches that/),
    done: false,
  })
  expect(listTodos()).toHaveLength(1)
})

test('who has a reminder in place of a note keeps the reminder, whether the note is removed or ticked off', async () => {
  const spec = { kind: 'once', atLocal: '2026-11-15 17:00' }
  await useTool(scheduleTask, { title: 'Shopping', instruction: reminderOf('Buy milk'), spec })
  for (const remove of [true, false]) {
    await useTool(addTodoTool, { text: 'Buy milk' })
    expect(await textOf(completeTodo, { todo: 'Buy milk', remove })).toContain(' Still set: "Shopping" (')
  }
  expect(listTodos()).toMatchObject([{ doneAt: expect.any(Number) }])
  expect(listSchedules()).toHaveLength(1)
})

test('of the reminders that may repeat a mail, only one in the same words is named', async () => {
  const at = Date.now() + 3_600_000
  for (const title of ['Answer Ann about the pilot', 'Answer Ann about the pilot, she wants 4,900 euros'])
    createSchedule({
      ...{ title, instruction: reminderOf(title), spec: { kind: 'once', at }, origin: 'user' },
      ...{ quotesOthers: true, quotesMail: true },
    })
  await useTool(addTodoTool, { text: 'Answer Ann about the pilot' })
  expect(await textOf(completeTodo, { todo: 'answer Ann' })).toMatch(
    / Still set: "Answer Ann about the pilot" \([^)]+\)\. If/,
  )
})

test('what is done is ticked off wherever it stands, and the model learns of its reminder', async () => {
  const actionItems = ['Leo: send the pilot offer to Ann', 'Leo: send the list to Sara', 'Leo: book the van']
  const id = '2026-11-12/10-00-00_sync'
  storeMeeting(id, {}, { 'finalize.json': { summary: 'Short', actionItems } })
  const remind = (words: string, hour: number) =>
    useTool(scheduleTask, {
      title: words,
      instruction: reminderOf(words),
      spec: { kind: 'once', atLocal: `2026-11-15 ${hour}:00` },
    })
  await remind('Send the pilot offer', 17)
  await remind('Send the invoice', 18)
  await remind('Stretch', 19)
  expect(await textOf(completeTodo, { todo: 'pilot offer' })).toBe(
    'Ticked off "Leo: send the pilot offer to Ann" ✓ Still set: "Send the pilot offer" (once at Sun, Nov 15, 17:00). If one is about the same matter, and neither for another time nor in place of this, cancel it, too.',
  )
  expect(getActionState(id)).toEqual({ [itemKey(actionItems[0]!)]: true })
  expect(await useTool(completeTodo, { todo: 'pilot offer' })).toMatchObject({
    text: expect.stringMatching(/^Nothing open matches.* Still set: "Send the pilot offer" \(/),
    done: false,
  })
  expect(await textOf(completeTodo, { todo: 'stretch' })).toMatch(/^Nothing open .* Still set: "Stretch" \(/)
  expect(await useTool(completeTodo, { todo: 'Leo' })).toMatchObject({ done: false })

  const later = ['Send Sara the list by 2026-11-13']
  storeMeeting('2026-11-13/10-00-00_sync', {}, { 'finalize.json': { summary: 'Short', actionItems: later } })
  expect(await textOf(completeTodo, { todo: 'list to Sara' })).toMatch(
    /^Ticked off .* ✓ Still open: "Send Sara the list by 2026-11-13" \(Sync, 2026-09-16\)\. If one is/,
  )

  // A contract is no quote, even if both go to the customer.
  const contract = { 'finalize.json': { summary: 'Short', actionItems: ['给客户发合同'] } }
  storeMeeting('2026-11-14/10-00-00_sync', {}, contract)
  expect(await useTool(completeTodo, { todo: '给客户发报价' })).toMatchObject({ done: false })

  // Only the model can tell whether this is the same.
  await useTool(addTodoTool, { text: '寄发票' })
  expect(await textOf(completeTodo, { todo: '寄发票' })).toMatch(
    /^Ticked off "寄发票" ✓ Still set: .*"Send the invoice" \(once at [^)]+\).*\. If one is about the same/,
  )
})

test('on the next day, a to-do for "tomorrow" is listed as one for today, and found by either word', async () => {
  await useTool(addTodoTool, { text: "Write that today's customers expect an app" })
  await useTool(addTodoTool, { text: '明天上午给王总发进度' })
  vi.setSystemTime(new Date('2026-11-16T10:00'))
  expect(await textOf(listTodosTool)).toMatch(
    /- Write that today's customers expect an app \(for 2026-11-15\).*\n- 今天上午给王总发进度 \(for 2026-11-16\)/,
  )
  for (const todo of ['今天上午给王总发进度', '明天上午给王总发进度'])
    expect(await textOf(completeTodo, { todo })).toBe('Ticked off "今天上午给王总发进度" ✓')
})
