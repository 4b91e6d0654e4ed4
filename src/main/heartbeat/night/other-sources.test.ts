import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { recordSkillUsed } from '../../memory/learning/habits.ts'
import { createSchedule } from '../../tasks/schedules/schedules.ts'
import { addTodo, setTodoDone } from '../../tasks/todos.ts'
import { sourceCaptures } from './other-sources.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true } })
beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

/** Plays the user's reminders: two lists, the second of which may fail. */
function remind(isBroken: boolean): void {
  answer('POST /mcp', ({ body }) => {
    const { tool_name, arguments: asked } = JSON.parse(body).params.arguments
    const lists = { lists: [{ name: 'Home' }, { name: 'Work' }] }
    const reminders = { reminders: [{ name: 'Water plants', due_date: '2026-11-05T09:00:00' }] }
    const text = JSON.stringify(tool_name === 'list_lists' ? lists : reminders)
    return {
      body: {
        result: { content: [{ type: 'text', text }], isError: isBroken && asked.list_name === 'Work' },
      },
    }
  })
}

test('what the user keeps is told in blocks, and what is empty is left out', async () => {
  expect(await sourceCaptures()).toMatch(/^## APP SETTINGS — source word "settings"\n- time zone: \S+$/)
  addTodo('Call Bo', 'manual')
  setTodoDone(addTodo('Done', 'manual').id, true)
  const task = { title: 'Stretch', instruction: 'Stretch', origin: 'user', quotesOthers: false } as const
  createSchedule({ ...task, spec: { kind: 'daily', hh: 9, mm: 5 } })
  addTodo('Pay Eve', { quotesOthers: true })
  writeData('wiki/default/raw/doc/eve.md', '---\nquotesOthers: true\n---\n\n# Eve is paid on Mondays\n')
  const told = await sourceCaptures()
  expect(told).not.toContain('Eve')
  expect(told).toContain('## OPEN STICKY NOTES — source word "notes"\n- Call Bo\n\n')
  expect(told).toContain('- Stretch — daily at 09:05')
  expect(requests).toEqual([])
})

test('the reminders of the Mac are only read for those who use them in Ombrel, and only as a whole', async () => {
  remind(false)
  expect(await sourceCaptures()).not.toContain('APPLE REMINDERS')
  recordSkillUsed('apple-reminders')
  expect(await sourceCaptures()).toContain('- [Work] Water plants (due 2026-11-05)')
  remind(true)
  expect(await sourceCaptures()).not.toContain('APPLE REMINDERS')
})
