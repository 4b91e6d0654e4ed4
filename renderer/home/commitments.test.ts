import { beforeEach, expect, test, vi } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'

const item = (key: string) => ({ meetingId: 'm1', meetingTitle: 'Weekly', text: `Do ${key}`, key })
const [first, second] = [item('a'), item('b')]

let core: ReturnType<typeof installFakeCore>
let useKnown: typeof import('./known.ts').useKnown
let markDone: typeof import('./commitments.ts').markDone

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({ 'meetings:setActionChecked': () => {} })
  ;({ useKnown } = await import('./known.ts'))
  ;({ markDone } = await import('./commitments.ts'))
  useKnown.setState({ commitments: [first, second] })
})

test('undo brings a commitment back once, at the top', async () => {
  await markDone(second)
  expect(useKnown.getState().commitments).toEqual([first])
  expect(core.toasts[0]).toMatchObject({ text: 'Marked done', action: { label: 'Undo' } })

  core.toasts[0]!.action!.run()
  expect(useKnown.getState().commitments).toEqual([second, first])
  core.toasts[0]!.action!.run()
  expect(useKnown.getState().commitments).toEqual([second, first])
})

test('what the core refuses comes back with a sentence', async () => {
  delete core.answers['meetings:setActionChecked']
  await markDone(first)
  expect(useKnown.getState().commitments).toEqual([first, second])
  expect(core.said).toEqual(["Couldn't mark it done — try again."])
})

test('an undo that the core refuses leaves the commitment done, and can be tried again', async () => {
  await markDone(second)
  delete core.answers['meetings:setActionChecked']
  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(core.toasts[1]).toMatchObject({ tone: 'error', action: { label: 'Undo' } }))
  expect(useKnown.getState().commitments).toEqual([first])
})
