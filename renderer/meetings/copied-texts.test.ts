// What the clipboard gets of a summary. It is usually pasted into mails and chats.

import { beforeEach, expect, test } from 'vitest'
import type { MeetingRecord } from '../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'
import { meetingRecord } from '../testing/meeting-record.ts'

const MEETING = meetingRecord({
  summary: 'We met.\n\n- Price up [@00:10]\n- Ask Lena for a raise [@notes]\n  - Ten percent',
  actionItems: ['Send the price [@00:10]', 'Book the raise talk [@notes]', 'Call the headhunter'],
  segments: [{ channel: 'mic', text: 'I send the price.' }],
})
const NOTES = 'call headhunter'

beforeEach(() => {
  installFakeStorage()
  installFakeCore({})
})

/**
 * Fills the state of the page first, because `meetingToCopy` takes the meeting from there. The
 * modules are imported here, after the fake storage and core were installed.
 */
async function fromPage(copy: (meeting: MeetingRecord) => Promise<string>): Promise<string> {
  const { usePage } = await import('./page/page-state.ts')
  usePage.setState({ meeting: MEETING, notes: NOTES })
  const { meetingToCopy } = await import('./page/meeting-to-copy.ts')
  return copy((await meetingToCopy())!)
}

test.each<[string, () => Promise<string>]>([
  [
    'the minutes',
    () =>
      fromPage(async (meeting) => {
        const { meetingActionCandidates } = await import('./page/actions/action-candidates.ts')
        const { minutesMarkdown } = await import('./page/minutes-markdown.ts')
        return minutesMarkdown(meeting, meetingActionCandidates(meeting), new Set(), null)
      }),
  ],
  [
    'the summary after a recording',
    async () => (await import('../live/wrap-up/wrap-up-state.ts')).wrapUpMarkdown(MEETING, NOTES),
  ],
])('%s can be copied without what only the user’s notes say', async (_, copied) => {
  const text = await copied()
  expect(text).toContain('Price up')
  expect(text).toContain('Send the price')
  // The last alternative also makes sure that no source mark is left in the text, not even that of
  // a kept item.
  expect(text).not.toMatch(/raise|Ten percent|headhunter|\[@/)
})
