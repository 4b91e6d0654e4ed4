import { beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { changeLedger } from '../../followups/ledger.ts'
import { openCommitmentsDigest } from './open-commitments.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 8, 9) }))

const digest = async (...asked: Parameters<typeof openCommitmentsDigest>) =>
  (await openCommitmentsDigest(...asked)).text

function storeSummarisedMeeting(id: string, title: string, startedAt: string, actionItems: string[]): void {
  const summaryFile = { source: 'deepseek', summary: 'We met.', actionItems }
  storeMeeting(id, { title, started_at: startedAt }, { 'transcript.md': 'x', 'finalize.json': summaryFile })
}

test('lists what is still to be done from meetings, with their day, and what fits the question first', async () => {
  expect(await digest('')).toBe('')

  storeSummarisedMeeting('2026-11-30/10-00-00_budget', 'B'.repeat(50), '2026-11-30T10:00:00Z', [
    'x'.repeat(130),
    'Call Bo by Tuesday',
  ])
  const head = "Open commitments from the user's meetings"
  expect((await digest('What is left to do?')).split('\n')).toEqual([
    `${head} (unticked action items; read_meeting has the context):`,
    `- Call Bo by Tuesday (${'B'.repeat(40)}, 2026-11-30)`,
    `- ${'x'.repeat(120)} (${'B'.repeat(40)}, 2026-11-30)`,
  ])

  const older = ['1', '2', '3', '4', '5', 'Send Ann Lee the price list this week']
  storeSummarisedMeeting('2026-11-19/10-00-00_sync', 'Sync', '2026-11-19T10:00:00Z', older)
  const [heading, ...lines] = (await digest('What did I promise Ann?')).split('\n')
  expect(heading).toContain(`${head} (6 of 8, those that fit the question first; unticked`)
  expect(lines).toHaveLength(6)
  expect(lines[0]).toBe('- Send Ann Lee the price list this week (Sync, 2026-11-19)')

  // The words of a brief fit everything, so it gets what is due.
  const brief = await digest('List my commitments: the price list, my sync', {
    background: true,
  })
  expect(brief.split('\n').slice(0, 2)).toEqual([
    `${head} (6 of 8, the most urgent first; unticked action items; read_meeting has the context):`,
    `- Call Bo by Tuesday (${'B'.repeat(40)}, 2026-11-30)`,
  ])
})

test('what a later meeting has settled is not open', async () => {
  storeSummarisedMeeting('2026-10-28/14-00-00_ann', '1:1 Ann', '2026-10-28T14:00:00Z', [
    'Comment on the slides',
    'Send Ann the price list',
  ])
  changeLedger(({ loops }) => {
    const links = { meetingId: '2026-10-28/14-00-00_ann', actionKey: itemKey('Send Ann the price list') }
    loops.push(openLoop('2026-10-28T15:00', { status: 'done', links }))
  })
  expect((await digest('What is left to do?')).split('\n').slice(1)).toEqual([
    '- Comment on the slides (1:1 Ann, 2026-10-28)',
  ])
  // Nobody has reacted to it on three days. Who asks still gets to know of it.
  writeData('bot/commitment-nudges.json', {
    [`2026-10-28/14-00-00_ann#${itemKey('Comment on the slides')}`]: {
      days: ['2026-10-29', '2026-10-30', '2026-11-02'],
      text: 'Comment on the slides',
    },
  })
  expect(await digest('What is left to do?')).toContain('Comment on the slides')
  expect(await digest('Morning brief', { background: true })).toBe('')
})
