import { beforeEach, expect, test, vi } from 'vitest'
import { dateWindow } from '../../../shared/dates/date-window.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { did, didNot } from '../tool.ts'
import { formatActions, logAction, readActions, searchActions } from './action-log.ts'

useFreshHome()
const at = (time: string) => new Date(time).getTime()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: at('2026-10-29T15:04') }))

const OWN = { quotesOthers: false, quotesMail: false }
const note = (text: string) => logAction({ name: 'add_todo', args: { text } }, did(`Pinned "${text}"`), OWN)

test('the log tells which tools were used, with what, and what they answered', () => {
  const insert = {
    service: 'calendar',
    helper: '+insert',
    flags: { summary: 'Lunch  with\nLena', start: '2026-11-02T12:00', attendees: ['lena@example.com', {}] },
  }
  const skill = (args: unknown, tool_name = 'run') => ({
    name: 'call_skill',
    args: { skill_id: 'gws', tool_name, arguments: args },
  })
  logAction(skill(insert), did('{\n  "status": "confirmed" }'), OWN)
  logAction(skill(JSON.stringify({ service: 'gmail', resource: 'users', method: 'send' })), did('sent'), OWN)
  logAction(skill({ name: 'Milk' }, 'create_reminder'), did('x'.repeat(200)), OWN)
  logAction({ name: 'schedule_task', args: { title: '站会' } }, didNot('No workspace is named "x".'), OWN)
  // This result begins like that of a call that was held, but the call was carried out.
  logAction({ name: 'schedule_task', args: { title: '站会', spec: { at: 5 } } }, did('Held last week'), OWN)

  expect(formatActions(readActions())).toBe(
    [
      'What you (Ombrel) did for the user — action log:',
      '- 2026-10-29 15:04 — gws calendar +insert (summary: Lunch with Lena; attendees: lena@example.com; start: 2026-11-02T12:00) → { "status": "confirmed" }',
      '- 2026-10-29 15:04 — gws gmail users send → sent',
      `- 2026-10-29 15:04 — gws create_reminder (name: Milk) → ${'x'.repeat(160)}`,
      '- 2026-10-29 15:04 — schedule_task (title: 站会; spec: at: 5) → Held last week',
    ].join('\n'),
  )
  expect(formatActions([])).toBe('')
})

test('the log has the times of Google Calendar, and what a call with a date is about', () => {
  const log = (args: object) => {
    logAction({ name: 'call_skill', args: { skill_id: 'x', tool_name: 'y', arguments: args } }, did(''), OWN)
    return readActions().at(-1)!.what
  }
  expect(log({ json: { start: { dateTime: '2026-11-02T12:00' } } })).toBe('start: 2026-11-02T12:00')
  expect(log({ title: 'Milk', date: '2026-11-02' })).toBe('title: Milk; date: 2026-11-02')
})

test('only the last 2000 entries are kept, and damaged lines are ignored', () => {
  const line = (at: number) => `${JSON.stringify({ at, tool: 'add_todo', what: '', result: `${at}` })}\n`
  writeData(
    'bot/actions.jsonl',
    `{"at":\n{"tool":"x"}\n${Array.from({ length: 2098 }, (_, at) => line(at)).join('')}`,
  )
  note('newest')
  const kept = readActions()
  expect(kept).toHaveLength(2000)
  expect(kept[0]!.at).toBe(99)
  expect(kept.at(-1)!.what).toBe('text: newest')
  expect(readData('bot/actions.jsonl').split('\n')).toHaveLength(2001)
})

test('a question finds entries by its words, or the latest ones if it asks what was done or names a day', async () => {
  const days = ['2026-10-20', '2026-10-27', '2026-10-28', '2026-10-29']
  for (const day of days) {
    vi.setSystemTime(at(`${day}T10:00`))
    note(day === '2026-10-20' ? 'Call the bank 给银行打电话' : `Note ${day}`)
  }
  const found = async (question: string) => {
    const entries = await searchActions(question, readActions(), dateWindow(question))
    return entries.map(({ at }) => new Date(at).getDate())
  }
  expect(await found('the bank')).toEqual([20])
  expect(await found('银行的事')).toEqual([20])
  expect(await found('quarterly tax filing')).toEqual([])
  expect(await found('你帮我约了什么')).toEqual([29, 28, 27, 20])
  expect(await found('What have you sent?')).toEqual([29, 28, 27, 20])
  expect(await found('昨天怎么样')).toEqual([28])
  expect(await found('What was yesterday about the bank?')).toEqual([28, 20])
})
