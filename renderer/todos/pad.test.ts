import { beforeEach, expect, test, vi } from 'vitest'
import type { Todo } from '../../src/shared/contract/tasks.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const note = (id: string, text: string, more: Partial<Todo> = {}): Todo => ({
  id,
  text,
  createdAt: 0,
  hue: 0,
  source: 'manual',
  ...more,
})
const rent = note('1', 'Pay the rent')
const flight = note('2', 'Book the flight', { dueDate: '2026-09-28', dueTime: '09:00' })

let core: ReturnType<typeof installFakeCore>
let pad: typeof import('./pad.ts')

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({ 'todos:list': () => [rent, flight] })
  pad = await import('./pad.ts')
  pad.followTodos()
  await vi.waitFor(() => expect(pad.usePad.getState().todos).toHaveLength(2))
})

const todos = () => pad.usePad.getState().todos!

test.each([
  ['an edit', () => pad.editNote(rent, ' Pay it '), { ...rent, text: 'Pay it' }],
  ['a tick', () => pad.toggleNote(rent), { ...rent, doneAt: expect.any(Number) }],
  ['a move to today', () => pad.moveNoteToToday(rent), { ...rent, dueDate: expect.any(String) }],
])('%s shows at once and goes back in its place when the core refuses', async (_, act, changed) => {
  act()
  expect(todos()).toEqual([changed, flight])
  await vi.waitFor(() => expect(todos()).toEqual([rent, flight]))
  expect(core.said).toHaveLength(1)
})

test('a removed note comes back at the end until the core tells its order', async () => {
  core.answers['todos:remind'] = () => {
    throw new Error("Error invoking remote method 'todos:remind': Error: That time has passed.")
  }
  pad.remindOfNote(rent)
  expect(todos()).toEqual([flight])
  await vi.waitFor(() => expect(todos()).toEqual([flight, rent]))
  expect(core.said).toEqual(['That time has passed.'])

  core.push('todos:changed')
  await vi.waitFor(() => expect(todos()).toEqual([rent, flight]))
})

test('a note that was removed can be brought back as the core had it', async () => {
  const kept = { ...flight, undated: true as const }
  core.answers['todos:delete'] = () => kept
  const restored = vi.fn()
  await pad.removeNote(flight)
  expect(todos()).toEqual([rent])
  expect(core.said).toEqual(['Note removed'])

  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(core.toasts[1]).toMatchObject({ tone: 'error', action: { label: 'Undo' } }))
  core.answers['todos:restore'] = restored
  core.toasts[1]!.action!.run()
  expect(restored).toHaveBeenCalledWith(kept)
})

test('blank and unchanged edits send nothing', () => {
  pad.editNote(rent, '  ')
  pad.editNote(rent, ' Pay the rent ')
  expect(core.asked).not.toContain('todos:update')
})

test('says whether a new note was taken', async () => {
  expect(await pad.addNote('Water the plants')).toBe(false)
  expect(core.said).toHaveLength(1)
  core.answers['todos:add'] = (text) => note('3', text)
  expect(await pad.addNote('Water the plants')).toBe(true)
})
