/*
 * Tests the requests for to-dos, scheduled tasks, meetings, the calendar and the vocabulary
 * through `ombrel`, the same interface that a page uses. Each test thus covers the way from the
 * bridge through the handler to the stored data. A fresh page is opened before each test, and the
 * tests build on their own earlier steps, so the order of the lines within one matters.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import type { Ombrel } from '../../../../bridge/ombrel.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { dataPath } from '../../foundation/data-folder.ts'

useFreshHome()

let ombrel: Ombrel
beforeEach(() => {
  ombrel = openAskingPage().ombrel
})

test('a page can add, change and delete to-dos', async () => {
  const { id } = await ombrel.todos.add('Call Ann tomorrow')
  // Null takes away the due date that "tomorrow" in the text may have set.
  expect((await ombrel.todos.setDue(id, null))?.dueDate).toBeUndefined()
  expect(await ombrel.todos.setDue(id, '2027-01-02')).toMatchObject({ dueDate: '2027-01-02' })
  expect(await ombrel.todos.update(id, 'Call Bo')).toMatchObject({ text: 'Call Bo' })
  await ombrel.todos.setDone(id, true)
  // `doneAt` is a time, not a flag, so the test accepts any number.
  expect(await ombrel.todos.list()).toMatchObject([{ id, doneAt: expect.any(Number) }])
  await ombrel.todos.delete(id)
  expect(await ombrel.todos.list()).toEqual([])
  // A text of nothing but spaces counts as empty and is refused, not stored as a blank to-do.
  await expect(ombrel.todos.add(' ')).rejects.toThrow('Empty todo text.')
})

test('a page can create, change and delete scheduled tasks', async () => {
  const { bot, todos } = ombrel
  const spec = { kind: 'daily', hh: 9, mm: 0 } as const
  // The title is trimmed, and the blank instruction is replaced by one made from the title: " Tea
  // " gives "Remind me: Tea".
  const tea = await bot.scheduleCreate({ title: ' Tea ', instruction: ' ', spec, runner: 'claude' })
  expect(tea).toMatchObject({ title: 'Tea', instruction: 'Remind me: Tea', runner: 'claude', origin: 'user' })
  // Without a title, the first line of the instruction becomes the title, while the instruction
  // keeps both lines.
  expect(await bot.scheduleCreate({ instruction: 'Sum up the day\nin three lines', spec })).toMatchObject({
    title: 'Sum up the day',
    instruction: 'Sum up the day\nin three lines',
  })
  // Null clears the runner. A field that the patch leaves out, such as the instruction, stays as
  // it was.
  const changed = await bot.scheduleUpdate(tea.id, { title: 'Green tea', runner: null })
  expect(changed).toEqual({ ...tea, title: 'Green tea', runner: undefined })
  expect(await bot.scheduleToggle(tea.id, false)).toMatchObject({ enabled: false })
  const deleted = await bot.scheduleDelete(tea.id)
  expect(await bot.schedules()).toHaveLength(1)
  // Restoring needs the whole task that `scheduleDelete` returned, not just its id. The task comes
  // back at the end of the list, after the one that stayed.
  await bot.scheduleRestore(deleted!)
  expect(await bot.schedules()).toMatchObject([{ title: 'Sum up the day' }, { title: 'Green tea' }])
  await expect(bot.scheduleRunNow('gone')).rejects.toThrow('Scheduled task not found')

  // Tomorrow at 23:59 is still ahead at whatever hour the test runs.
  const { id } = await todos.add('Call Ann tomorrow at 23:59')
  expect(await todos.remind(id)).toBeGreaterThan(Date.now())
  // The reminder takes the place of the to-do, which therefore leaves the list.
  expect(await todos.list()).toEqual([])
})

test('a page can rename speakers, pick action items and limit which knowledge a meeting uses', async () => {
  const id = '2026-10-01/10-00-00_sync'
  const folder = dataPath('data', 'note-taking', id)
  mkdirSync(folder, { recursive: true })
  // The meeting is written straight to disk as a closed one, with a transcript and a finished
  // summary, so no recording is needed.
  writeFileSync(`${folder}/session.json`, '{"started_at": "2026-10-01T10:00:00Z", "status": "closed"}')
  writeFileSync(`${folder}/transcript.md`, '## mic\n\nHi\n')
  writeFileSync(`${folder}/finalize.json`, '{"summary": "Marta pays.", "actionItems": ["Ask Marta"]}')

  // "Marta pays." in the summary contains the old name, hence `isInSummary`.
  expect(await ombrel.meetings.renameSpeaker(id, 'Marta', 'Martha')).toMatchObject({ isInSummary: true })
  // The key is made from the text of the item. Renaming has turned "Ask Marta" into "Ask Martha",
  // so the key must come from the new text.
  const key = itemKey('Ask Martha')
  const { id: todo } = (await ombrel.meetings.addActionTodo(id, key))!
  await ombrel.meetings.setActionChecked(id, key, true)
  expect(await ombrel.meetings.actionState(id)).toEqual({ [key]: true })
  // Checking the item has also marked the to-do made from it as done.
  expect(await ombrel.meetings.actionPicks(id)).toMatchObject({ todos: { [key]: { id: todo, done: true } } })
  await ombrel.meetings.removeActionTodo(id, key)
  expect(await ombrel.todos.list()).toEqual([])

  await ombrel.meetings.setKnowledgeScope(id, { tags: ['pricing'] })
  expect(await ombrel.meetings.knowledgeScope(id)).toEqual({ tags: ['pricing'] })
})

test('a page can choose a calendar and add words to the vocabulary', async () => {
  expect(await ombrel.calendar.setSource('apple')).toBe('apple')
  expect(await ombrel.calendar.getSource()).toBe('apple')
  expect(await ombrel.vocab.add('Grafana')).toBe(true)
  // An everyday word is refused, which the page sees as false and not as an error.
  expect(await ombrel.vocab.add('today')).toBe(false)
  expect(await ombrel.vocab.list()).toMatchObject([{ term: 'Grafana', manual: true, trusted: true }])
  // Removing ignores case: "grafana" finds "Grafana".
  expect(await ombrel.vocab.remove('grafana')).toBe(true)
})
