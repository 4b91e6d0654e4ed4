/*
 * Runs `createSavedSettings` against a `save` whose answers each test gives by hand, so that it
 * can look at the settings between a change and its answer. The clock is fake too: `settle` lets
 * waiting promises continue, and longer steps measure how long a message stays. A test has to
 * settle once after `show`, because changes are ignored until the settings were first read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'

interface Settings {
  isLoud: boolean
  name: string
}

let core: ReturnType<typeof installFakeCore>

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
  core = installFakeCore({})
})

async function show() {
  const { createSavedSettings } = await import('./saved-settings.ts')
  // The answer at an index belongs to the call of `save` with the same index.
  const answers: PromiseWithResolvers<Settings>[] = []
  const save = vi.fn((_: Partial<Settings>) => {
    const answer = Promise.withResolvers<Settings>()
    answers.push(answer)
    return answer.promise
  })
  const load = vi.fn(async () => ({ isLoud: false, name: 'Kim' }))
  const saved = createSavedSettings<Settings>({ load, save })
  // `follow` is called here, so each test starts with one open screen, and `leave` closes it.
  // `load` is thus asked twice: once on creation and once for this screen.
  return { ...saved, shown: saved.use.getState, leave: saved.follow(), load, save, answers }
}
const settle = () => vi.advanceTimersByTimeAsync(0)

test('a change shows at once, is sent without the other settings, and is replaced by what the core has stored', async () => {
  const { change, shown, save, answers } = await show()
  void change({ isLoud: true })
  // Nothing has been read yet, so `change` returns before it reaches `save`.
  expect(save).not.toHaveBeenCalled()
  await settle()

  void change({ isLoud: true })
  void change({ name: ' Lee ' })
  expect(shown().settings).toEqual({ isLoud: true, name: ' Lee ' })
  expect(save.mock.calls).toEqual([[{ isLoud: true }], [{ name: ' Lee ' }]])
  // The first answer knows nothing of the second change.
  answers[0]!.resolve({ isLoud: true, name: 'Kim' })
  await settle()
  // The answer says 'Kim', but the second change is still waiting and is laid over it. Once that
  // is answered too, the name is the stored 'Lee', without the spaces.
  expect(shown().settings).toEqual({ isLoud: true, name: ' Lee ' })
  answers[1]!.resolve({ isLoud: true, name: 'Lee' })
  await settle()
  expect(shown().settings).toEqual({ isLoud: true, name: 'Lee' })
})

test('a screen that opens while a change is being stored does not show the old value', async () => {
  const { change, follow, shown, load, answers } = await show()
  await settle()
  void change({ isLoud: true })
  follow()
  await settle()
  // The read of the second screen waits for the pending save, so `load` has not been asked again
  // yet and will give this new value.
  load.mockResolvedValue({ isLoud: true, name: 'Kim' })
  answers[0]!.resolve({ isLoud: true, name: 'Kim' })
  await settle()
  expect(shown().settings).toEqual({ isLoud: true, name: 'Kim' })
})

test('only the refused change is undone, and the message about it stays for five seconds after the last refusal', async () => {
  const { change, shown, answers } = await show()
  await settle()
  void change({ isLoud: true })
  void change({ name: 'Lee' })
  answers[0]!.reject(new Error('The disk is full.'))
  await vi.advanceTimersByTimeAsync(3000)
  expect(shown()).toMatchObject({ settings: { isLoud: false, name: 'Lee' }, problem: 'refused' })
  // The first refusal would clear the message at 5000 ms. This one comes at 3000 ms and restarts
  // the time, so the message is still there at 7999 ms and goes at 8000 ms.
  answers[1]!.reject(new Error('The disk is full.'))
  await vi.advanceTimersByTimeAsync(4999)
  expect(shown()).toMatchObject({ settings: { isLoud: false, name: 'Kim' }, problem: 'refused' })
  await vi.advanceTimersByTimeAsync(1)
  expect(shown().problem).toBeNull()
})

test('when the screen is closed by then, a toast tells that a change was refused and offers to try again', async () => {
  const { change, leave, save, answers } = await show()
  await settle()
  void change({ name: 'Lee' })
  // With no screen left, the refusal goes to a toast and `problem` is not set.
  leave()
  answers[0]!.reject(new Error('The disk is full.'))
  await settle()
  expect(core.toasts).toMatchObject([{ tone: 'error', action: { label: 'Try again' } }])
  core.toasts[0]!.action!.run()
  expect(save).toHaveBeenLastCalledWith({ name: 'Lee' })
})
