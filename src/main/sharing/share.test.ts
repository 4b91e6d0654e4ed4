import { expect, test, vi } from 'vitest'
import type { ShareRecord } from '../../shared/contract/share.ts'
import { ID, request, sends, useNotesToSend } from '../../testing/notes-to-send.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { revokeShare } from './change-share.ts'
import { queueNotes } from './notes/send-queue.ts'
import { share } from './share.ts'
import { shareStatus } from './share-records.ts'

useNotesToSend()

const MEETING = { kind: 'meeting' as const, id: ID }
const BEN = 'ben@a.example'
const SUMMARY = { summary: '## Key points\n- Up [@00:10]', actionItems: ['Draft the list'] }

/** Sends the notes of the meeting to Ann by email, including the user's own notes. */
async function mailNotes() {
  storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': SUMMARY, 'notes.md': 'Never below cost' })
  queueNotes({ ...request, sections: { ...request.sections, actions: false, notes: true }, lang: 'en' })
  vi.advanceTimersByTime(4000)
  return vi.waitFor(() => {
    const record = shareStatus(`meeting:${ID}`)
    expect(record).not.toBeNull()
    return record!
  })
}

test('a person who is added after the notes went out by email gets the same notes', async () => {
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

test('notes can be sent again to those who have them, as corrected since, but not to others behind their back', async () => {
  await mailNotes()
  storeMeeting(
    ID,
    { title: 'Pricing' },
    { 'finalize.json': { ...SUMMARY, summary: '## Key points\n- Down' } },
  )
  const [first] = await sends()
  const [ann] = first!.recipients as string[]
  await share(MEETING, [ann!, BEN])
  const [, corrected, again] = await sends()
  expect(corrected).toMatchObject({ recipients: [BEN], markdown: expect.stringContaining('Down') })
  expect(JSON.stringify(corrected!.email_notes)).toContain('Down')
  expect(again).toEqual({ resend: [ann] })

  expect(() => queueNotes(request)).toThrow('already shared with 2 people')
  queueNotes({ ...request, recipients: [BEN, ann!] })
  vi.advanceTimersByTime(4000)
  await vi.waitFor(async () => expect((await sends()).at(-1)).toEqual({ resend: [BEN, ann] }))
})

test('a person who is added to notes that an earlier version sent also gets the user’s own notes', async () => {
  const { sections, includeNotes, ...known } = (await mailNotes()) as ShareRecord
  expect([sections?.notes, includeNotes]).toEqual([true, true])
  writeData('data/shares.json', { [known.sourceKey]: known })
  await share(MEETING, [BEN])
  expect((await sends()).at(-1)!.markdown).toContain('Never below cost')
})

test('after a share has ended, a new one contains the user’s own notes only if they are chosen again', async () => {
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

test('while the summary is still being written, a simple recap is shared', async () => {
  storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': { ...SUMMARY, draft: true } })
  await share(MEETING, [BEN])
  expect(await sends()).toMatchObject([{ markdown: expect.stringContaining('## Summary') }])
})
