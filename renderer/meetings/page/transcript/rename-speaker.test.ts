import { beforeEach, expect, test, vi } from 'vitest'
import type { RenameSpeakerResult } from '../../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../../testing/fake-core.ts'
import { meetingRecord } from '../../../testing/meeting-record.ts'

const meeting = meetingRecord({ summary: 'Text' })
let core: ReturnType<typeof installFakeCore>
let renameSpeaker: typeof import('./rename-speaker.ts').renameSpeaker
let usePage: typeof import('../page-state.ts').usePage

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({ 'meetings:get': () => meeting })
  ;({ renameSpeaker } = await import('./rename-speaker.ts'))
  ;({ usePage } = await import('../page-state.ts'))
  usePage.setState({ id: meeting.id, meeting })
})

test.each<[Partial<RenameSpeakerResult>, string]>([
  [{ isOnlyInTranscript: true }, 'Renamed to Mia — regenerate the summary to use the name?'],
  [
    { isEverywhere: true, isInSummary: true },
    'Mya → Mia in this summary, in all transcripts, on their page, and in future meetings. Other summaries and pages, and the journal, stay as they are.',
  ],
  [
    { isEverywhere: true },
    'Mya → Mia in all transcripts, on their page, and in future meetings. Summaries, other pages and the journal stay as they are.',
  ],
  [{ isInSummary: true }, "Mya → Mia in this meeting's transcript and summary."],
  [{}, 'Mya → Mia in this meeting.'],
])('says where a speaker has been renamed: %j', async (result, expected) => {
  core.answers['meetings:renameSpeaker'] = () => ({
    isOnlyInTranscript: false,
    isEverywhere: false,
    isInSummary: false,
    ...result,
  })
  await renameSpeaker('Mya', ' Mia ')
  expect(core.said).toEqual([expected])
  expect(core.toasts[0]!.action?.label).toBe(result.isOnlyInTranscript ? 'Regenerate' : 'Undo')
})

test('does not offer to replace a summary that the user has edited', async () => {
  core.answers['meetings:get'] = () => ({ ...meeting, summaryEdited: true })
  core.answers['meetings:renameSpeaker'] = () => ({
    isOnlyInTranscript: true,
    isEverywhere: false,
    isInSummary: false,
  })
  await renameSpeaker('You', 'Mia')
  expect(core.toasts).toEqual([{ text: 'Renamed to Mia', tone: 'success' }])
})

test('regenerates the summary of the right meeting when another one is shown by then', async () => {
  const regenerated: string[] = []
  core.answers['meetings:renameSpeaker'] = () => ({
    isOnlyInTranscript: true,
    isEverywhere: false,
    isInSummary: false,
  })
  core.answers['meetings:ensureFinalize'] = (id) => {
    regenerated.push(id)
    return { source: 'none', generated: false }
  }
  await renameSpeaker('You', 'Mia')
  usePage.setState({ id: 'other', isAwaitingSummary: false })
  core.toasts[0]!.action!.run()
  expect([regenerated, usePage.getState().isAwaitingSummary]).toEqual([[meeting.id], false])
})

test('says when a new name cannot be undone, also while another meeting is shown', async () => {
  core.answers['meetings:renameSpeaker'] = () => ({
    isOnlyInTranscript: false,
    isEverywhere: false,
    isInSummary: false,
  })
  await renameSpeaker('Mya', 'Mia')
  usePage.setState({ id: 'other' })
  core.answers['meetings:renameSpeaker'] = () => {
    throw new Error('ENOSPC')
  }
  core.toasts[0]!.action!.run()
  await vi.waitFor(() => expect(core.toasts).toHaveLength(2))
  expect(core.toasts[1]).toMatchObject({ tone: 'error' })
  expect(usePage.getState().saveError).toBeNull()
})

test('ignores an empty or unchanged name, and says when a name is refused', async () => {
  await renameSpeaker('Mya', ' ')
  await renameSpeaker('Mya', 'Mya ')
  expect(core.asked).toEqual([])
  await renameSpeaker('Mya', 'Mia')
  expect(usePage.getState().saveError).toBe("Couldn't rename the speaker — try again.")
})
