import { mkdirSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShareTarget } from '../../shared/contract/sharing.ts'
import { USUAL_NOTES } from '../../shared/meetings/usual-notes.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useSignedIn } from '../../testing/signed-in.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'

const { gateway, daemon } = await useSignedIn()
const { removeRecipient, resendInvite, revokeShare, sendMeetingNotesShare, sendShare } = await import(
  './send-share.ts'
)
const { followMovedPage, listShares, shareStatus } = await import('./share-records.ts')
const { moveWikiPage } = await import('../knowledge/move-page.ts')
const { getShareSenderName } = await import('../foundation/settings.ts')
const { folderForId } = await import('../meetings/meeting-folders.ts')
const { isNotesPromptDismissed } = await import('../meetings/notes-prompt.ts')
const { dataPath } = await import('../foundation/data-folder.ts')

useBareDesktop()

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeData('wiki/default/wiki/plan.md', '# The plan\n\nShip it.')
  storeMeeting(ID, { title: 'Pricing' }, MINUTES)
})
afterEach(() => void vi.restoreAllMocks())

const ID = '2026-12-01/10-00-00_pricing'
const MINUTES = {
  'finalize.json': { summary: 'We met. [@00:10]', actionItems: ['Draft the price list [@00:10]'] },
  'notes.md': 'Never below cost',
  'transcript.md': '## mic  _(00:02 – 00:09)_\n\nHello there\n',
}
const PLAN = { kind: 'page', wiki: 'default', relPath: 'wiki/plan.md' } as const
const MEETING: ShareTarget = { kind: 'meeting', id: ID }
const ANN = 'ann@example.com'
const BEN = 'ben@example.com'

const sent = async () =>
  (await gateway.asked('/v1/share'))
    .filter(({ method }) => method === 'POST')
    .map(({ body }) => JSON.parse(body))
const open = ({ link, email }: { link?: string; email: string }) => fetch(`${link}?email=${email}`)
const visit = async (person: { link?: string; email: string }) => (await open(person)).status

test('a shared page is opened by its own link, shows who has opened it, and is gone once the share ends', async () => {
  const options = { senderName: 'Maya', message: 'Have a look', requireVerify: true, expiresDays: 7 }
  const shared = await sendShare(PLAN, [ANN, BEN], options)
  expect(shared).toMatchObject({
    sourceKey: 'page:default/wiki/plan.md',
    title: 'The plan',
    recipients: [ANN, BEN],
    people: [{ email: ANN, sentAt: expect.any(String), openedAt: null, openCount: 0 }, { email: BEN }],
    message: 'Have a look',
    requireVerify: true,
    expiresAt: expect.any(String),
  })
  expect(shareStatus(shared.sourceKey)).toEqual(shared)
  expect(getShareSenderName()).toBe('Maya')
  const [ann, ben] = shared.people
  expect(await visit(ann!)).toBe(200)

  writeData('wiki/default/wiki/plan.md', '# The plan\n\nShip it on Monday.')
  const updated = await sendShare(PLAN, [])
  expect(updated.people).toMatchObject([{ openCount: 1, openedAt: expect.any(String) }, { openCount: 0 }])
  // What the update didn't speak of is as it was.
  expect([updated.message, updated.requireVerify, updated.expiresAt]).toEqual([
    'Have a look',
    true,
    shared.expiresAt,
  ])
  expect(await (await open(ben!)).text()).toContain('on Monday')

  expect(await removeRecipient(shared.id, ANN)).toMatchObject({ recipients: [BEN] })
  expect([await visit(ann!), await visit(ben!)]).toEqual([404, 200])
  const again = await resendInvite(shared.id, BEN)
  expect([await visit(ben!), await visit(again.people[0]!)]).toEqual([404, 200])
  expect(listShares()).toMatchObject([{ sourceKey: shared.sourceKey }])
  expect(await removeRecipient(shared.id, BEN)).toBeNull()
  expect(await visit(again.people[0]!)).toBe(404)
  expect(shareStatus(shared.sourceKey)).toBeNull()
})

test('a meeting keeps what its shared copy holds until somebody says otherwise', async () => {
  await sendShare({ ...MEETING, includeTranscript: true }, [ANN])
  const more = await sendShare(MEETING, [BEN])
  expect(more).toMatchObject({ includeTranscript: true })
  expect(more).not.toHaveProperty('includeNotes')
  await sendShare(MEETING, [])
  await resendInvite(more.id, BEN)
  await sendShare({ ...MEETING, includeNotes: true, includeTranscript: false }, [])
  expect(shareStatus(`meeting:${ID}`)).toMatchObject({ includeNotes: true, recipients: [ANN, BEN] })
  const copies = (await sent()).filter(({ markdown }) => markdown)
  expect(copies.map(({ markdown }) => /## Notes/.test(markdown))).toEqual([false, false, false, true])
  expect(copies.map(({ markdown }) => /## Transcript/.test(markdown))).toEqual([true, true, true, false])

  // Once the share has ended, nothing of it counts any more.
  await revokeShare(more.id)
  // Nor is the user asked to give away what they have just taken back.
  expect(isNotesPromptDismissed(folderForId(ID))).toBe(true)
  expect(await sendShare(MEETING, [ANN])).not.toHaveProperty('includeNotes')
})

test('a page that moves stays shared, and a new one in its old place is not mixed up with it', async () => {
  const shared = await sendShare(PLAN, [ANN])
  const moved: ShareTarget = { kind: 'page', wiki: 'work', relPath: 'wiki/plan.md' }
  mkdirSync(dataPath('wiki/work'))
  followMovedPage(PLAN, await moveWikiPage('default', 'wiki/plan.md', 'work'))
  expect(shareStatus(shared.sourceKey)).toBeNull()
  writeData('wiki/default/wiki/plan.md', 'Another plan')
  const other = await sendShare(PLAN, [BEN])
  expect(await sendShare(moved, [])).toMatchObject({ id: shared.id, recipients: [ANN] })
  expect(await sendShare(PLAN, [])).toMatchObject({
    id: other.id,
    recipients: [BEN],
    people: [{ email: BEN }],
  })
  expect(await (await open(shared.people[0]!)).text()).toContain('Ship it')
  expect(await removeRecipient(shared.id, ANN)).toBeNull()
  expect(listShares()).toMatchObject([{ sourceKey: other.sourceKey }])
})

test('a meeting whose notes went by e-mail stays shared by e-mail', async () => {
  const notes = { meetingId: ID, title: 'Preise', markdown: '# Preise', emailNotes: { lang: 'en' } }
  const included = { sections: USUAL_NOTES }
  await sendShare(PLAN, [ANN], { senderName: 'Maya' })
  await sendMeetingNotesShare({ ...notes, ...included }, [ANN], { senderName: ' ', copyToSelf: true })
  const copy = { title: 'Pricing', markdown: '# Built', assets: [] }
  const later = await sendShare(MEETING, [BEN], {}, { copy, emailNotes: { lang: 'en' } })
  expect(later).toMatchObject({ notesEmail: true, recipients: [ANN, BEN], title: 'Pricing' })
  expect((await sent()).slice(1)).toMatchObject([
    { title: 'Preise', email_notes: { lang: 'en' }, copy_to_self: true, sender_name: 'Maya' },
    { title: 'Pricing', markdown: '# Built', email_notes: { lang: 'en' } },
  ])
})

test('what was sent counts as sent although it can’t be noted here', async () => {
  // A folder in the place of the file.
  mkdirSync(dataPath('data/shares.json'), { recursive: true })
  expect(await sendShare(PLAN, [ANN])).toMatchObject({ recipients: [ANN] })
  expect(console.error).toHaveBeenCalledWith(expect.stringContaining('[share]'), expect.any(String))
})

test('a refusal is told in words for the user, and nothing counts as shared', async () => {
  const refusals: [reply: object, message: string][] = [
    [{ status: 401, json: {} }, 'Sign in to share.'],
    [{ status: 503, json: {} }, "Sharing isn't switched on yet."],
    [{ status: 400, json: { detail: 'too many people' } }, 'Too many people'],
    [{ status: 400, json: { detail: 5 } }, "Couldn't share that right now."],
    [{ status: 503, text: '<html>' }, "Couldn't share that right now."],
    // Whoever then shares again could have it arrive twice.
    [{ status: 200, text: 'half an ans' }, 'may have arrived'],
    [{ status: 502, text: '<html>' }, 'may have arrived'],
    [{ does: 'reset' }, 'may have arrived'],
  ]
  for (const [reply, message] of refusals) {
    await gateway.next({ path: '/v1/share', times: 0, ...reply })
    await expect(sendShare(PLAN, [ANN])).rejects.toThrow(message)
    await gateway.reset()
  }
  expect(shareStatus('page:default/wiki/plan.md')).toBeNull()
  await gateway.next({ path: '/v1/share', does: 'reset' })
  await expect(sendShare(PLAN, [])).rejects.toThrow("Couldn't reach Ombrel's server")
})

test('what others have got can be ended also when the gateway’s answer was lost', async () => {
  const { id } = await sendShare(PLAN, [ANN])
  writeData('data/shares.json', {})
  await gateway.next({ path: '/v1/share', does: 'reset' })
  await expect(sendShare(PLAN, [ANN])).rejects.toThrow('may have arrived')
  await vi.waitFor(() => expect(listShares()).toMatchObject([{ id, recipients: [ANN] }]))
})

test('whoever is signed out shares nothing', async () => {
  await daemon().next({ path: '/v1/me', status: 401 })
  await expect(sendShare(PLAN, [ANN])).rejects.toThrow('Sign in to share.')
  expect(await gateway.asked('/v1/share')).toEqual([])
})
