import { existsSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { BY_USER, updateSchedule } from '../tasks/schedules/schedule-changes.ts'
import { createSchedule } from '../tasks/schedules/schedules.ts'
import { folderOfSchedule, workspaceOfRun } from './schedule-folder.ts'
import { createWorkspace, ensureDefaultWorkspace, removeWorkspace, updateWorkspace } from './workspaces.ts'

useFreshHome()
useBareDesktop({ application: { locale: () => 'en' }, windows: { all: () => [] } })

function make(title: string, more: Partial<Schedule> = {}): Schedule {
  const spec = { kind: 'daily', hh: 9, mm: 0 }
  return createSchedule({ title, instruction: 'Do it', spec, origin: 'user', quotesOthers: false, ...more })
}

test('each task without a workspace has a folder of its own, named after its first title', () => {
  mkdirSync(join(homedir(), 'Ombrel/Taxes'), { recursive: true })
  const long = 'x'.repeat(70)
  const names = [
    ['Report', 'Report'],
    ['report', 'report 2'],
    [long, 'x'.repeat(60)],
    [long, `${'x'.repeat(58)} 2`],
    [`${'y'.repeat(59)}🌱`, 'y'.repeat(59)],
    ['///', 'task'],
    ['Taxes', 'Taxes 2'],
    ['Daily: report/notes', 'Daily report notes'],
    ['.. /.hidden\u0000\n', 'hidden'],
    ['Cafe\u0301', 'Caf\u00e9'],
  ] as const
  expect(names.map(([title]) => folderOfSchedule(make(title)).folder)).toEqual(names.map(([, name]) => name))
  expect(folderOfSchedule(make('From Maya’s mail', { quotesMail: true })).folder).toBe('task 2')

  const task = make('Review')
  updateWorkspace(ensureDefaultWorkspace().id, { level: 'read' })
  const own = folderOfSchedule(task)
  expect(own).toMatchObject({ name: 'Ombrel/Review', path: join(homedir(), 'Ombrel/Review'), level: 'read' })
  expect(existsSync(own.path)).toBe(true)
  updateSchedule(task.id, { title: 'Look back' }, BY_USER)
  expect(folderOfSchedule(task)).toEqual(own)
  expect(workspaceOfRun(own)).toEqual(own)
  expect(() => folderOfSchedule({ id: 'gone' })).toThrow('Scheduled task not found')
})

test('a task works in the workspace that the user has chosen for it, and nowhere else if that is gone', () => {
  mkdirSync(join(homedir(), 'site'))
  const site = createWorkspace({ path: join(homedir(), 'site') })
  const task = make('Check links', { workspaceId: site.id })
  expect(folderOfSchedule(task)).toEqual(site)
  removeWorkspace(site.id)
  expect(() => folderOfSchedule(task)).toThrow('That workspace is gone')
  expect(workspaceOfRun(site)).toBe(null)
})
