/*
 * Runs the task form's store against a fake core and fake storage, without drawing anything. Each
 * test opens a form, edits it through the exported functions and saves it, then checks what
 * reached the core, what the user was told and whether the form is still open. The module is
 * loaded afresh before each test, because its state lives at module level.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  NewSchedule,
  Schedule,
  ScheduleChange,
  ScheduleSpec,
} from '../../src/shared/contract/bot-schedules.ts'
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
/**
 * The second Tuesday of the month, a schedule that the form's fields can't express, so the form
 * opens with "keep".
 */
const monthly = task({ kind: 'monthly', hh: 9, mm: 0, nth: 2, dow: 2 })

let core: ReturnType<typeof installFakeCore>
let form: typeof import('./open-form.ts')
const changes: ScheduleChange[] = []
const created: NewSchedule[] = []

const shown = () => form.useTaskForm.getState().form

// The storage has to be in place before the import at the end, since the module connects its store
// to the kept text while it loads.
beforeEach(async () => {
  installFakeStorage()
  vi.resetModules()
  // Only Date is faked, so real timers still fire and awaited work can finish.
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

test('a schedule that the form cannot show is kept unless the user chooses another one', async () => {
  form.openForm(monthly)
  form.changeForm({ title: 'Pay the rent' })
  // Going to "daily" and back to "keep" leaves no trace: the first save sends the title alone. The
  // second save stays on "daily" and sends nine o'clock, which is what the form proposes.
  form.changeTiming({ repeat: 'daily' })
  form.changeTiming({ repeat: 'keep' })
  await form.saveForm()
  form.openForm(monthly)
  form.changeTiming({ repeat: 'daily' })
  await form.saveForm()
  expect(changes).toEqual([{ title: 'Pay the rent' }, { spec: { kind: 'daily', hh: 9, mm: 0 } }])
})

test('the text of a reminder that has rung can be changed, and its name changes with it', async () => {
  const rung = task({ kind: 'once', at: new Date(2026, 8, 28, 9).getTime() })
  form.openForm(rung)
  // Emptying the text empties the name too, so both still match and the next text names the task
  // again. The name comes from the first line after trimming, without "Remind me:".
  form.changeInstruction('')
  form.changeInstruction('\nRemind me: Call Lena')
  await form.saveForm()
  expect(changes).toEqual([{ title: 'Call Lena', instruction: 'Remind me: Call Lena' }])

  form.openForm(rung)
  // The date is still 28 September, so ten o'clock that day has passed. The save before this one
  // went through because an unchanged time is not sent.
  form.changeTiming({ time: '10:00' })
  await form.saveForm()
  expect(core.said.at(-1)).toBe('Pick a time that is still ahead.')
  expect(shown()).not.toBeNull()
})

test('the form proposes a time in the future, and stays open until the core has stored the task', async () => {
  form.openForm()
  form.changeInstruction(' Sum up the day ')
  // The form starts with nine in the morning, which has passed at 14:35. Choosing "once" therefore
  // moves it to the next full hour, 15:00.
  form.changeTiming({ repeat: 'once' })
  core.answers['bot:scheduleCreate'] = () => Promise.reject(new Error('The disk is full.'))
  await form.saveForm()
  expect(core.said).toEqual(['The disk is full.'])
  core.answers['bot:scheduleCreate'] = (input) => {
    created.push(input)
    return monthly
  }
  // The first call marks the form as saving before it waits for anything, so the second returns at
  // once and only one task is created.
  await Promise.all([form.saveForm(), form.saveForm()])
  const at = new Date(2026, 8, 29, 15).getTime()
  expect(created).toEqual([{ title: '', instruction: 'Sum up the day', spec: { kind: 'once', at } }])
  expect(shown()).toBeNull()
})

test('typed text is still there after closing the drawer or the window, and discarding it can be undone', async () => {
  form.openForm()
  form.closeUntouchedForm()
  expect(shown()).toBeNull()

  form.openForm()
  form.changeInstruction('Sum up the day')
  form.closeUntouchedForm()
  form.discardForm()
  expect(shown()).toBeNull()
  core.toasts[0]!.action!.run()
  // Loading the module again stands for a new window: the undone edit has to come back from
  // storage, not from memory.
  vi.resetModules()
  form = await import('./open-form.ts')
  expect(shown()?.instruction).toBe('Sum up the day')
})

test('who does a task and where is only sent when it was changed, and the assistant needs no folder', async () => {
  form.openForm({ ...monthly, instruction: 'Sum up the day', runner: 'codex', workspaceId: 'site' })
  form.changeForm({ title: 'Day' })
  await form.saveForm()
  form.openForm({ ...monthly, instruction: 'Sum up the day', runner: 'codex', workspaceId: 'site' })
  // The folder is sent as null although only the runner was changed, because a task done by
  // "ombrel" keeps no folder.
  form.changeForm({ runner: 'ombrel' })
  await form.saveForm()
  expect(changes).toEqual([{ title: 'Day' }, { runner: 'ombrel', workspaceId: null }])

  form.openForm()
  form.changeForm({ instruction: 'Sum up the day', runner: 'codex', workspaceId: 'site' })
  await form.saveForm()
  expect(created).toMatchObject([{ runner: 'codex', workspaceId: 'site' }])
})
