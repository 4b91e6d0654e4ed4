/*
 * Tests how picks change on the page while the core is slow, refuses, or answers after the user
 * has moved on. A fake core keeps its to-dos in a variable, and the functions under test talk to
 * it through named channels. The tests look at the page store, and some also at what the core was
 * asked or has kept. Promises that a test settles by hand hold a request open, so that the state
 * in between can be checked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ActionPicks } from '../../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let kept: ActionPicks
let picks: typeof import('./picks.ts')
let usePage: typeof import('../page-state.ts').usePage

beforeEach(async () => {
  // Gives each test a fresh page store and a fresh request order. Both modules are imported after
  // this, so that the test and picks.ts share one store.
  vi.resetModules()
  kept = { checked: {}, todos: {}, legacy: false }
  core = installFakeCore({
    'meetings:actionPicks': () => structuredClone(kept),
    'meetings:addActionTodo': ({ key }) => {
      kept.todos[key] = { id: `todo-${key}`, done: false }
      return null
    },
    'meetings:removeActionTodo': ({ key }) => void delete kept.todos[key],
  })
  picks = await import('./picks.ts')
  ;({ usePage } = await import('../page-state.ts'))
  // Without an id, the functions of picks.ts return before they ask the core.
  usePage.setState({ id: 'a' })
})

const isPicked = (key: string) => picks.isPicked(usePage.getState(), key)

test('shows a new to-do at once, adds it only once, and removes it again', async () => {
  // Not awaited: the wanted pick is set before the first await, so the row has to change already.
  const first = picks.togglePick('x')
  expect(isPicked('x')).toBe(true)
  // Returns at once, since 'x' is still among the wanted picks. That is why the core is asked
  // once.
  await picks.togglePick('x')
  await first
  expect(core.asked.filter((channel) => channel === 'meetings:addActionTodo')).toHaveLength(1)
  expect(usePage.getState().picks).toEqual({ x: { id: 'todo-x', done: false } })

  const second = picks.togglePick('x')
  // The stored pick is still there, but the wanted value false outranks it.
  expect(isPicked('x')).toBe(false)
  await second
  expect(isPicked('x')).toBe(false)
})

test('removes an item that the core refuses, but not another one that is being added', async () => {
  const slow = Promise.withResolvers<null>()
  core.answers['meetings:addActionTodo'] = ({ key }) => {
    if (key === 'bad') throw new Error('Action item not found')
    return slow.promise
  }
  const other = picks.togglePick('slow')
  await picks.togglePick('bad')
  // The failed call takes its own key out of the wanted picks and leaves 'slow' as it was.
  expect([isPicked('bad'), isPicked('slow')]).toEqual([false, true])
  expect(usePage.getState().saveError).toBe("Couldn't add that to To-dos — try again.")
  slow.resolve(null)
  await other
})

test('ignores a late answer when another meeting is shown', async () => {
  const slow = Promise.withResolvers<null>()
  core.answers['meetings:addActionTodo'] = () => slow.promise
  const picking = picks.togglePick('x')
  // Stands for a switch to another meeting. When the answer comes, shows('a') is false, so nothing
  // is written to the state of 'b'.
  usePage.setState({ id: 'b', picks: {}, wantedPicks: {} })
  delete core.answers['meetings:actionPicks']
  slow.resolve(null)
  await picking
  expect(isPicked('x')).toBe(false)
})

test('stops adding all items at the first refusal, and shows which were added', async () => {
  const add = core.answers['meetings:addActionTodo']!
  core.answers['meetings:addActionTodo'] = (input) => {
    if (input.key === 'b') throw new Error('no')
    return add(input)
  }
  await picks.pickAll(['a', 'b', 'c'])
  // The refresh after the refusal brings in 'a', which the core had already accepted.
  expect(usePage.getState()).toMatchObject({
    isPickingAll: false,
    picks: { a: { done: false } },
    saveError: "Couldn't add them all to To-dos — try again.",
  })
  expect(kept.todos).not.toHaveProperty('c')
})

test('counts ticked items and finished to-dos as done, and can open them again', async () => {
  // 'a' is both ticked and a finished to-do, 'b' just a finished to-do. The set holds 'a' once.
  kept = {
    checked: { a: true },
    todos: { a: { id: '1', done: true }, b: { id: '2', done: true } },
    legacy: false,
  }
  await picks.refreshPicks()
  expect(picks.doneItems(usePage.getState())).toEqual(new Set(['a', 'b']))

  core.answers['meetings:setActionChecked'] = ({ key }) => {
    // Unticks the item and opens its to-do too. If either stayed done, doneItems would still
    // return 'a'.
    kept = { checked: {}, todos: { ...kept.todos, [key]: { id: '1', done: false } }, legacy: false }
  }
  await picks.reopen('a')
  expect(picks.doneItems(usePage.getState())).toEqual(new Set(['b']))
  // Reopening doesn't remove the to-do: the key stays in picks, now with done false.
  expect(isPicked('a')).toBe(true)
})
