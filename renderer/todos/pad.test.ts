/*
 * Tests the list of notes and the actions on it against a fake core that serves the list from
 * `stored`. An action changes the list at once and sends a request, so the tests look at the list
 * right after the call and again when the core has answered. A request without an answer set for
 * it fails, which is how many of the refusals come about. Where a request succeeds and the list is
 * checked afterwards, `stored` changes too, because the list is loaded from there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Todo } from '../../src/shared/contract/todos.ts'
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
/**
 * Has a due time as well, which the reminder test builds on.
 */
const flight = note('2', 'Book the flight', { dueDate: '2026-09-28', dueTime: '09:00' })

/** The notes that the core has stored. */
let stored: Todo[]
let core: ReturnType<typeof installFakeCore>
let pad: typeof import('./pad.ts')

beforeEach(async () => {
  vi.resetModules()
  stored = [rent, flight]
  core = installFakeCore({ 'todos:list': () => stored })
  pad = await import('./pad.ts')
  pad.followTodos()
  // Until the first list has arrived, `items` is null and the actions would have nothing to
  // change.
  await vi.waitFor(() => expect(pad.usePad.getState().items).toHaveLength(2))
})

const todos = () => pad.usePad.getState().items!

test.each([
  [
    'an edit',
    () => pad.editNote(rent, { original: rent.text, text: ' Pay it ' }),
    { ...rent, text: 'Pay it' },
  ],
  ['a tick', () => pad.toggleNote(rent), { ...rent, doneAt: expect.any(Number) }],
  ['a move to today', () => pad.moveNoteToToday(rent), { ...rent, dueDate: expect.any(String) }],
])('%s shows at once, and is taken back when the core refuses it', async (_, act, changed) => {
  // Not awaited: the check below has to run before the refusal can arrive.
  act()
  expect(todos()).toEqual([changed, flight])
  await vi.waitFor(() => expect(todos()).toEqual([rent, flight]))
  expect(core.said).toHaveLength(1)
})

test.each([
  ['keeps that change if the user has typed nothing', 'Pay the rent', null],
  [
    'gets both texts if the user has changed it too',
    'Pay the rent today',
    'Pay the rent today\nPay the rent of May',
  ],
])('a note that was changed elsewhere while its editor was open %s', async (_, text, stored) => {
  // The to-do holds the current text, and `original` the text from when the editor was opened. If
  // the typed text equals `original`, the merge gives the current text and nothing is sent, so the
  // list stays as it was. If both differ, the two texts end up on separate lines.
  pad.editNote({ ...rent, text: 'Pay the rent of May' }, { original: rent.text, text })
  expect(todos()[0]!.text).toBe(stored ?? rent.text)
})

test('a note with a time becomes a reminder, unless the core refuses', async () => {
  core.answers['todos:remind'] = () => {
    // Electron wraps errors from the main process like this. The toast must show only the last
    // sentence.
    throw new Error("Error invoking remote method 'todos:remind': Error: That time has passed.")
  }
  // Not awaited, so that the note can be seen to leave the list before the refusal brings it back.
  void pad.remindOfNote(flight)
  expect(todos()).toEqual([rent])
  await vi.waitFor(() => expect(todos()).toEqual([rent, flight]))
  expect(core.said).toEqual(['That time has passed.'])

  core.answers['todos:remind'] = () => {
    stored = [rent]
    // Differs from the due day of the note, which shows that the toast names the time the core
    // returned.
    return new Date(2020, 8, 28, 9, 0).getTime()
  }
  await pad.remindOfNote(flight)
  expect(todos()).toEqual([rent])
  expect(core.said[1]).toBe('Reminder set for Mon, Sep 28, 2020, 09:00')
})

test('a removed note can be restored exactly as the core had it', async () => {
  // Only the core's copy has `undated`, so the last check fails if the note from the screen is
  // restored instead.
  const kept = { ...flight, undated: true as const }
  core.answers['todos:delete'] = () => {
    stored = [rent]
    return kept
  }
  const restored = vi.fn()
  await pad.removeNote(flight)
  expect(todos()).toEqual([rent])
  expect(core.said).toEqual(['Note removed'])

  // Restoring has no answer yet, so this undo fails, and the error toast must offer it once more.
  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(core.toasts[1]).toMatchObject({ tone: 'error', action: { label: 'Undo' } }))
  core.answers['todos:restore'] = restored
  core.toasts[1]!.action!.run()
  expect(restored).toHaveBeenCalledWith(kept)
})

test('where only open notes are shown, ticking off a note can be undone', async () => {
  // The core refuses this one, so the single toast is the failure and no undo is offered.
  await pad.tickOffNote(rent)
  expect(core.said).toHaveLength(1)

  const setDone = vi.fn()
  core.answers['todos:setDone'] = setDone
  await pad.tickOffNote(rent)
  expect(core.said[1]).toBe('Marked done')
  // The undo starts from the done copy of the note, which is why it sends false.
  core.toasts[1]!.action!.run()
  expect(setDone).toHaveBeenLastCalledWith({ id: '1', done: false })
})

test('a list that was requested before a change does not undo the change on the screen', async () => {
  let answer = (_: Todo[]) => {}
  core.answers['todos:list'] = () => new Promise<Todo[]>((resolve) => (answer = resolve))
  // Makes the pad request the list, and that request stays open until `answer` is called. Later
  // requests get `stored` at once.
  core.push('todos:changed')
  core.answers['todos:list'] = () => stored
  core.answers['todos:setDone'] = () => {}
  const early = vi.fn()
  pad.usePad.subscribe(early)
  pad.toggleNote(rent)
  stored = [{ ...rent, doneAt: 5 }, flight]
  // The early list arrives after the tick and doesn't contain it. It must be dropped, and the list
  // with `doneAt` 5 comes from a newer request.
  answer([rent, flight])
  await vi.waitFor(() => expect(todos()).toEqual(stored))
  expect(early).not.toHaveBeenCalledWith(
    expect.objectContaining({ items: [rent, flight] }),
    expect.anything(),
  )
})

test('when the list fails to load, the known notes stay; without any, the failure is reported', async () => {
  core.answers['todos:list'] = () => Promise.reject(new Error('no disk'))
  await pad.loadTodos()
  expect(todos()).toEqual([rent, flight])

  // A fresh module knows no notes, and `followTodos` is not called on it, so its list can only
  // come from the calls of `loadTodos` below.
  vi.resetModules()
  pad = await import('./pad.ts')
  await pad.loadTodos()
  expect(pad.usePad.getState()).toEqual({ items: null, hasFailed: true })
  core.answers['todos:list'] = () => stored
  await pad.loadTodos()
  expect(pad.usePad.getState()).toEqual({ items: stored, hasFailed: false })
})

test('empty and unchanged edits are not sent to the core', () => {
  // Trimmed, this text is empty and the next equals the current one. In both cases `editNote`
  // returns before it calls the core.
  pad.editNote(rent, { original: rent.text, text: '  ' })
  pad.editNote(rent, { original: rent.text, text: ' Pay the rent ' })
  expect(core.asked).not.toContain('todos:update')
})

test('returns whether the core has stored a new note', async () => {
  expect(await pad.addNote('Water the plants')).toBe(false)
  expect(core.said).toHaveLength(1)
  core.answers['todos:add'] = (text) => note('3', text)
  expect(await pad.addNote('Water the plants')).toBe(true)
})
