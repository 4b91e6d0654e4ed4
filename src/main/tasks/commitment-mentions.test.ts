import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { actionsReworded, renameSpeaker } from '../meetings/rename-speaker.ts'
import { addActionTodo, listOpenActions, tickActionItem, updateActionKeys } from './action-items.ts'
import { recordCommitmentsInAssistantMessage, recordCommitmentsInUserMessage } from './commitment-mentions.ts'
import { deleteMeetingNudges } from './commitment-nudges.ts'
import { setTodoDone } from './todos.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
afterEach(() => void vi.useRealTimers())

const MEETING = '2026-10-01/10-00-00_pricing'
const QUOTE = 'Send the printer quote to Marta'
const CALL = 'Call Ann'
const CHINESE = '把报价单发给李雷'
const PILLS = 'Take the pills every morning'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-10-02T09:00'), toFake: ['Date'] })
  writeData('desktop-settings.json', { actionPickSince: Date.parse('2027-01-01') })
  const summaryFile = { source: 'deepseek', summary: 'We met.', actionItems: [QUOTE, CALL, CHINESE, PILLS] }
  storeMeeting(
    MEETING,
    { started_at: '2026-10-01T10:00:00Z' },
    { 'transcript.md': 'x', 'finalize.json': summaryFile },
  )
})

const open = async () => (await listOpenActions()).map(({ text }) => text)
const counted = () => Object.keys(JSON.parse(readData('bot/commitment-nudges.json')))
const keyOf = (item: string) => `${MEETING}#${itemKey(item)}`

async function briefDaily(message: string, days = 3): Promise<void> {
  for (let day = 0; day < days; day++) {
    await recordCommitmentsInAssistantMessage(message)
    vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000)
  }
}

test('a commitment that was mentioned on three days is muted until the user mentions it', async () => {
  const brief = `Still open: the quote for Marta from the printer, 报价单给李雷, and your pills this morning.`
  for (let time = 0; time < 3; time++) await recordCommitmentsInAssistantMessage(brief)
  expect(await open()).toEqual([QUOTE, CALL, CHINESE, PILLS])
  await briefDaily(brief)
  await briefDaily('You wanted to call the bank.')
  expect(await open()).toEqual([CALL, PILLS])

  recordCommitmentsInUserMessage('Stop reminding me about the printer quote for Marta')
  recordCommitmentsInUserMessage('What about the printer?')
  expect(await open()).toEqual([CALL, PILLS])
  recordCommitmentsInUserMessage('Did Marta get the printer quote?')
  expect(await open()).toEqual([QUOTE, CALL, PILLS])
  recordCommitmentsInUserMessage('别再提醒我给李雷发报价单了')
  expect(await open()).toEqual([QUOTE, CALL, PILLS])
  recordCommitmentsInUserMessage('李雷的报价单发了吗')
  expect(await open()).toEqual([QUOTE, CALL, CHINESE, PILLS])
})

test('the count of a commitment is deleted when it is done or its meeting is deleted', async () => {
  const message = `${QUOTE}. ${CALL}. ${CHINESE}.`
  await recordCommitmentsInAssistantMessage(message)
  expect(counted()).toEqual([QUOTE, CALL, CHINESE].map(keyOf))
  const todo = await addActionTodo(MEETING, itemKey(QUOTE))
  setTodoDone(todo!.id, true)
  tickActionItem(MEETING, itemKey(CALL), true)
  expect(counted()).toEqual([keyOf(CHINESE)])
  deleteMeetingNudges('2026-10-01/10-00-00')
  expect(counted()).toEqual([keyOf(CHINESE)])
  deleteMeetingNudges(MEETING)
  expect(counted()).toEqual([])
})

test('a commitment stays muted when a person in it is renamed', async () => {
  await briefDaily('Call Ann today.')
  const stop = actionsReworded.on(updateActionKeys)
  await renameSpeaker(MEETING, 'Ann', 'Marta')
  stop()
  expect(counted()).toEqual([keyOf('Call Marta')])
  expect(await open()).toEqual([QUOTE, CHINESE, PILLS])
})

test('invalid counts and those from long ago are removed', async () => {
  const now = Date.now()
  writeData('bot/commitment-nudges.json', {
    old: { days: ['2026-01-01'], text: 'Old', lastAt: now - 91 * 24 * 60 * 60 * 1000 },
    odd: 'x',
    [keyOf(CALL)]: { days: ['2026-09-30', 7, '2026-10-01'], text: CALL, lastAt: now },
  })
  await recordCommitmentsInAssistantMessage('Call Ann today.')
  expect(counted()).toEqual([keyOf(CALL)])
  expect(await open()).not.toContain(CALL)
})
