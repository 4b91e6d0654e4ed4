import { expect, test, vi } from 'vitest'
import type { ShareRecord } from '../../shared/contract/sharing.ts'
import { ID, request, sends, useNotesToSend } from '../../testing/notes-to-send.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { queueNotes } from './notes/send-queue.ts'
import { revokeShare } from './send-share.ts'
import { share } from './share-meeting.ts'
import { shareStatus } from './share-records.ts'

useNotesToSend()

const MEETING = { kind: 'meeting' as const, id: ID }
const BEN = 'ben@a.example'
const MINUTES = { summary: '## Key points\n- Up [@00:10]', actionItems: ['Draft the list'] }

/** Mails the notes to Ann, the user's own among them. */
async function mailNotes() {
  storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': MINUTES, 'notes.md': 'Never below cost' })
  queueNotes({ ...request, sections: { ...request.sections, actions: false, notes: true }, lang: 'en' })
  vi.advanceTimersByTime(4000)
  return vi.waitFor(() => {
    const record = shareStatus(`meeting:${ID}`)
    expect(record).not.toBeNull()
    return record!
  })
}

test('who is added to notes that went by e-mail gets the same ones', async () => {
  await mailNotes()
  await share(MEETING, [BEN])
  await share(MEETING, [])
  const [first, added, refreshed] = await sends()
  expect(added).toMatchObject({
    markdown: first!.markdown,
    email_notes: first!.email_notes,
    recipients: [BEN],
  })
  expect(refreshed).toMatchObject({ markdown: first!.markdown })
  expect(refreshed).not.toHaveProperty('email_notes')
})

test('who is added to notes that an earlier version sent gets the user’s own too', async () => {
  const { sections, includeNotes, ...known } = (await mailNotes()) as ShareRecord
  expect([sections?.notes, includeNotes]).toEqual([true, true])
  writeData('data/shares.json', { [known.sourceKey]: known })
  await share(MEETING, [BEN])
  expect((await sends()).at(-1)!.markdown).toContain('Never below cost')
})

test('once a share has ended, only the new choice counts: private notes stay here', async () => {
  const { id } = await mailNotes()
  await revokeShare(id)
  await share({ ...MEETING, includeNotes: false, includeTranscript: false }, [BEN])
  await share(MEETING, [])
  const [mailed, ...shared] = await sends()
  expect(mailed!.markdown).toContain('Never below cost')
  for (const { markdown } of shared) {
    expect(markdown).not.toContain('Never below cost')
    expect(markdown).toContain('## Action items')
  }
  expect(shared[0]).not.toHaveProperty('email_notes')
})

test('while the summary is being written, a plain recap is shared', async () => {
  storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': { ...MINUTES, draft: true } })
  await share(MEETING, [BEN])
  expect(await sends()).toMatchObject([{ markdown: expect.stringContaining('## Summary') }])
})
