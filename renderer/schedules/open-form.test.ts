import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  NewSchedule,
  Schedule,
  ScheduleChange,
  ScheduleSpec,
} from '../../src/shared/contract/schedules.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const NOW = new Date(2026, 8, 29, 14, 35)
const task = (spec: ScheduleSpec, instruction = 'Remind me: Pay rent'): Schedule => ({
  id: '1',
  title: 'Pay rent',
  instruction,
  origin: 'user',
  spec,
  enabled: true,
  createdAt: 0,
  nextRunAt: 0,
})
const monthly = task({ kind: 'monthly', hh: 9, mm: 0, nth: 2, dow: 2 })

let core: ReturnType<typeof installFakeCore>
let form: typeof import('./open-form.ts')
const changes: ScheduleChange[] = []
const created: NewSchedule[] = []

const shown = () => form.useTaskForm.getState().form

beforeEach(async () => {
  installFakeStorage()
  vi.resetModules()
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  changes.length = 0
  created.length = 0
  core = installFakeCore({
    'bot:scheduleUpdate': ({ patch }) => {
      changes.push(patch)
      return monthly
    },
    'bot:scheduleCreate': (input) => {
      created.push(input)
      return monthly
    },
  })
  form = await import('./open-form.ts')
})
afterEach(() => {
  vi.useRealTimers()
})

test('a timing that the form can not show stays as it is until the user chooses another', async () => {
  form.openForm(monthly)
  form.changeForm({ title: 'Pay the rent' })
  form.changeTiming({ repeat: 'daily' })
  form.changeTiming({ repeat: 'keep' })
  await form.saveForm()
  form.openForm(monthly)
  form.changeTiming({ repeat: 'daily' })
  await form.saveForm()
  expect(changes).toEqual([{ title: 'Pay the rent' }, { spec: { kind: 'daily', hh: 9, mm: 0 } }])
})

test('what a reminder says can be changed after its time, and its name says the same', async () => {
  const rung = task({ kind: 'once', at: new Date(2026, 8, 28, 9).getTime() })
  form.openForm(rung)
  form.changeInstruction('')
  form.changeInstruction('\nRemind me: Call Lena')
  await form.saveForm()
  expect(changes).toEqual([{ title: 'Call Lena', instruction: 'Remind me: Call Lena' }])

  form.openForm(rung)
  form.changeTiming({ time: '10:00' })
  await form.saveForm()
  expect(core.said.at(-1)).toBe('Pick a time that is still ahead.')
  expect(shown()).not.toBeNull()
})

test('a new task proposes a moment that is still ahead, and stays in the form until the core has taken it', async () => {
  form.openForm()
  form.changeInstruction(' Sum up the day ')
  form.changeTiming({ repeat: 'once' })
  core.answers['bot:scheduleCreate'] = () => Promise.reject(new Error('The disk is full.'))
  await form.saveForm()
  expect(core.said).toEqual(['The disk is full.'])
  core.answers['bot:scheduleCreate'] = (input) => {
    created.push(input)
    return monthly
  }
  await Promise.all([form.saveForm(), form.saveForm()])
  const at = new Date(2026, 8, 29, 15).getTime()
  expect(created).toEqual([{ title: '', instruction: 'Sum up the day', spec: { kind: 'once', at } }])
  expect(shown()).toBeNull()
})

test('what was typed outlives drawer and window, and can be brought back when it was given up', async () => {
  form.openForm()
  form.leaveForm()
  expect(shown()).toBeNull()

  form.openForm()
  form.changeInstruction('Sum up the day')
  form.leaveForm()
  form.giveUpForm()
  expect(shown()).toBeNull()
  core.toasts[0]!.action!.run()
  vi.resetModules()
  form = await import('./open-form.ts')
  expect(shown()?.instruction).toBe('Sum up the day')
})
