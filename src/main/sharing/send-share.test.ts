/*
 * Checks how pages and meetings are shared, updated, taken back and recovered after a lost answer,
 * by running the sharing functions against a gateway whose replies the tests can script. The hooks
 * store one wiki page and one meeting before each test. The tests share these and compare the
 * local record, the requests that the gateway got, and what people see behind their links. Replies
 * are prepared with `gateway.next` before the call that should meet them. Emptying
 * `data/shares.json` makes the app forget a share that the gateway still holds.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShareTarget } from '../../shared/contract/share.ts'
import { USUAL_NOTES } from '../../shared/meetings/usual-notes.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useSignedIn } from '../../testing/signed-in.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'

const { gateway, localService } = await useSignedIn()
/**
 * Loaded dynamically because static imports would be evaluated before `useSignedIn()` has run.
 */
const { removeRecipient, resendInvite, revokeShare } = await import('./change-share.ts')
const { sendMeetingNotesShare, sendShare } = await import('./send-share.ts')
const { followMovedPage, keepShareOfDeleted, listShares, shareStatus } = await import('./share-records.ts')
const { moveWikiPage } = await import('../knowledge/move-page.ts')
const { readSetting } = await import('../foundation/settings.ts')
const { folderForId } = await import('../meetings/meeting-folders.ts')
const { isNotesOfferDismissed } = await import('../meetings/notes-offer.ts')
const { dataPath } = await import('../foundation/data-folder.ts')

useBareDesktop()

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeData('wiki/default/wiki/plan.md', '# The plan\n\nShip it.')
  // `ID` and `MEETING_FILES` are declared further down, which works because the hook runs only
  // after the whole module has been evaluated.
  storeMeeting(ID, { title: 'Pricing' }, MEETING_FILES)
})
afterEach(() => void vi.restoreAllMocks())

const ID = '2026-12-01/10-00-00_pricing'
const MEETING_FILES = {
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

test('each person opens a shared page with their own link, the user sees who has opened it, and no link works after the end', async () => {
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
  expect(readSetting('shareSenderName')).toBe('Maya')
  const [ann, ben] = shared.people
  expect(await visit(ann!)).toBe(200)

  writeData('wiki/default/wiki/plan.md', '# The plan\n\nShip it on Monday.')
  // No recipients means a refresh: Ann and Ben get the new text behind the links they have.
  const updated = await sendShare(PLAN, [])
  // Ann's single visit above is counted as 1, and the refresh doesn't reset it.
  expect(updated.people).toMatchObject([{ openCount: 1, openedAt: expect.any(String) }, { openCount: 0 }])
  // The update contained only the text, so the other settings stay.
  expect([updated.message, updated.requireVerify, updated.expiresAt]).toEqual([
    'Have a look',
    true,
    shared.expiresAt,
  ])
  expect(await (await open(ben!)).text()).toContain('on Monday')

  expect(await removeRecipient(shared.id, ANN)).toMatchObject({ recipients: [BEN] })
  expect([await visit(ann!), await visit(ben!)]).toEqual([404, 200])
  // A resent invitation brings a new link and kills the old one, so Ben's link from `shared` gives
  // 404 and the one from `again` gives 200.
  const again = await resendInvite(shared.id, BEN)
  expect([await visit(ben!), await visit(again.people[0]!)]).toEqual([404, 200])
  expect(listShares()).toMatchObject([{ sourceKey: shared.sourceKey }])
  // Taking away the last person ends the share, hence null instead of a record.
  expect(await removeRecipient(shared.id, BEN)).toBeNull()
  expect(await visit(again.people[0]!)).toBe(404)
  expect(shareStatus(shared.sourceKey)).toBeNull()
})

test('who shares a page learns how many of its pictures the copy lacks, until a copy has them all', async () => {
  const names = Array.from({ length: 8 }, (_, at) => `${at}.png`)
  for (const name of names) writeData(`wiki/default/wiki/assets/${name}`, name)
  const withPictures = (shown: string[]) =>
    writeData('wiki/default/wiki/plan.md', shown.map((name) => `![](assets/${name})`).join('\n'))
  withPictures(names)
  // Two of the eight pictures stay behind, so six travel. `slice(2)` then leaves exactly six on
  // the page, and nothing is missing.
  expect(await sendShare(PLAN, [ANN])).toMatchObject({ picturesLeftOut: 2 })
  withPictures(names.slice(2))
  expect((await sendShare(PLAN, [])).picturesLeftOut).toBeFalsy()
})

test('a new copy of a meeting includes the notes or the transcript if the last one did, unless the user chooses anew', async () => {
  await sendShare({ ...MEETING, includeTranscript: true }, [ANN])
  // `MEETING` names neither choice, so `withEarlierChoices` supplies the transcript from the share
  // with Ann.
  const more = await sendShare(MEETING, [BEN])
  expect(more).toMatchObject({ includeTranscript: true })
  expect(more).not.toHaveProperty('includeNotes')
  await sendShare(MEETING, [])
  await resendInvite(more.id, BEN)
  await sendShare({ ...MEETING, includeNotes: true, includeTranscript: false }, [])
  expect(shareStatus(`meeting:${ID}`)).toMatchObject({ includeNotes: true, recipients: [ANN, BEN] })
  // Four copies for the four `sendShare` calls above: the resent invitation carries no markdown.
  // Only the last call chose anew, so only there do the notes replace the transcript.
  const copies = (await sent()).filter(({ markdown }) => markdown)
  expect(copies.map(({ markdown }) => /## Notes/.test(markdown))).toEqual([false, false, false, true])
  expect(copies.map(({ markdown }) => /## Transcript/.test(markdown))).toEqual([true, true, true, false])

  await revokeShare(more.id)
  // The user has just taken the meeting back, so Ombrel doesn't offer to send its notes.
  expect(isNotesOfferDismissed(folderForId(ID))).toBe(true)
  // The choices of the ended share don't count for a new one.
  expect(await sendShare(MEETING, [ANN])).not.toHaveProperty('includeNotes')
})

test('a page stays shared after it has moved, and a new page in its old place has a share of its own', async () => {
  const shared = await sendShare(PLAN, [ANN])
  const moved: ShareTarget = { kind: 'page', wiki: 'work', relPath: 'wiki/plan.md' }
  mkdirSync(dataPath('wiki/work'))
  // The record must follow the page before anything new is shared from the old path. Otherwise the
  // new page would be taken for an update of the moved one.
  followMovedPage(PLAN, await moveWikiPage('default', 'wiki/plan.md', 'work'))
  expect(shareStatus(shared.sourceKey)).toBeNull()
  writeData('wiki/default/wiki/plan.md', 'Another plan')
  const other = await sendShare(PLAN, [BEN])
  // Both pages are refreshed without naming anyone, which shows that each finds its own share: the
  // moved page keeps the first id and Ann, the new one has Ben.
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

test('people who are added to a meeting whose notes went out by email get an email too', async () => {
  const notes = { meetingId: ID, title: 'Preise', markdown: '# Preise', emailNotes: { lang: 'en' } }
  const included = { sections: USUAL_NOTES }
  await sendShare(PLAN, [ANN], { senderName: 'Maya' })
  // The blank name is trimmed to nothing, so `sendNotes` doesn't store it, and the request still
  // carries “Maya” from the share before.
  await sendMeetingNotesShare({ ...notes, ...included }, [ANN], { senderName: ' ', copyToSelf: true })
  const copy = { title: 'Pricing', markdown: '# Built', assets: [] }
  // The built copy is sent as it is, in place of a snapshot of the meeting, so the markdown that
  // arrives is “# Built”.
  const later = await sendShare(MEETING, [BEN], {}, { copy, emailNotes: { lang: 'en' } })
  expect(later).toMatchObject({ notesEmail: true, recipients: [ANN, BEN], title: 'Pricing' })
  // `slice(1)` skips the request that shared the plan.
  expect((await sent()).slice(1)).toMatchObject([
    { title: 'Preise', email_notes: { lang: 'en' }, copy_to_self: true, sender_name: 'Maya' },
    { title: 'Pricing', markdown: '# Built', email_notes: { lang: 'en' } },
  ])
})

test('a share succeeds even when its record can’t be stored on this machine', async () => {
  // Nothing can be written to the file, since a folder has its name.
  mkdirSync(dataPath('data/shares.json'), { recursive: true })
  expect(await sendShare(PLAN, [ANN])).toMatchObject({ recipients: [ANN] })
  expect(console.error).toHaveBeenCalledWith(expect.stringContaining('[share]'), expect.any(String))
})

test('a refusal of the gateway becomes a sentence for the user, and the page doesn’t count as shared', async () => {
  // The body decides before the status does: a 503 with JSON means that sharing is switched off,
  // but a 503 with HTML gives only the general sentence. A `detail` is shown with a capital first
  // letter, and one that isn't a string is ignored.
  const refusals: [reply: object, message: string][] = [
    [{ status: 401, json: {} }, 'Sign in to share.'],
    [{ status: 503, json: {} }, "Sharing isn't switched on yet."],
    [{ status: 400, json: { detail: 'too many people' } }, 'Too many people'],
    [{ status: 400, json: { detail: 5 } }, "Couldn't share that right now."],
    [{ status: 503, text: '<html>' }, "Couldn't share that right now."],
  ]
  for (const [reply, message] of refusals) {
    await gateway.next({ path: '/v1/share', times: 0, ...reply })
    await expect(sendShare(PLAN, [ANN])).rejects.toThrow(message)
    await gateway.reset()
  }
  expect(shareStatus('page:default/wiki/plan.md')).toBeNull()
  await gateway.next({ path: '/v1/share', does: 'reset' })
  // With no recipients no email can have gone out, so the message is that the server wasn't
  // reached, not that the emails may have arrived.
  await expect(sendShare(PLAN, [])).rejects.toThrow("Couldn't reach Ombrel's server")
})

/** Shares the plan, but the gateway's answers to it are lost. Returns the link in the email. */
async function shareUnanswered(reply: object, times: number): Promise<{ email: string; link?: string }> {
  const { people } = await sendShare(PLAN, [ANN])
  // Without a record Ann counts as a new person again. Otherwise `postShare` would move her to the
  // resend request, and the lost answer wouldn't be reported as “may have arrived”.
  writeData('data/shares.json', {})
  // After a lost answer `postShare` posts once more without recipients to learn who has the share.
  // With `times` 1 that second request succeeds and its answer is stored; with 2 it is lost too,
  // and `saveUnanswered` marks Ann as unsure.
  await gateway.next({ path: '/v1/share', times, ...reply })
  // If the user shared it again, people could get it twice.
  await expect(sendShare(PLAN, [ANN])).rejects.toThrow('may have arrived')
  return people[0]!
}

/**
 * Three ways to lose an answer: the connection breaks, a proxy replies in place of the gateway, or
 * the JSON breaks off. `askGateway` treats them alike if the request has an `unsure` text.
 */
const LOST = [{ does: 'reset' }, { status: 502, text: '<html>' }, { status: 200, text: 'half an ans' }]

test.each(LOST)('a share whose answer was lost can be ended: %o', async (reply) => {
  const learnt = await shareUnanswered(reply, 1)
  // A source key such as `page:default/wiki/plan.md` contains a colon, so an id without one shows
  // that the gateway's own id was learnt.
  expect(listShares()).toMatchObject([{ id: expect.not.stringContaining(':'), recipients: [ANN] }])
  await removeRecipient(listShares()[0]!.id, ANN)
  expect([listShares(), await visit(learnt)]).toEqual([[], 404])

  // The connection stays broken.
  const ann = await shareUnanswered(reply, 2)
  expect(shareStatus('page:default/wiki/plan.md')?.people).toMatchObject([{ email: ANN, isUnsure: true }])
  // Removal must also work from an unsure record: the link in Ann's email is dead afterwards, not
  // just the local entry gone.
  expect(await removeRecipient(listShares()[0]!.id, ANN)).toBeNull()
  expect([listShares(), await visit(ann)]).toEqual([[], 404])
})

test('who may have a share whose answer was lost doesn’t see a new page in its place', async () => {
  const ann = await shareUnanswered({ does: 'reset' }, 2)
  // Has to come before the new page is shared from the same path, so that Ann's link keeps the old
  // text and Ben's share starts without her.
  keepShareOfDeleted(PLAN)
  writeData('wiki/default/wiki/plan.md', '# The plan\n\nLet Tom go.')
  expect(await sendShare(PLAN, [BEN])).toMatchObject({ recipients: [BEN] })
  expect(await (await open(ann)).text()).toContain('Ship it')
  for (const { id } of listShares()) await revokeShare(id)
  expect([listShares(), await visit(ann)]).toEqual([[], 404])
})

test('a share whose answer was lost can be sent again, to more people, and taken away from one', async () => {
  await shareUnanswered({ does: 'reset' }, 2)
  await sendShare(PLAN, [ANN, BEN])
  // An unsure person doesn't count as having the share, so Ann is sent as a new recipient together
  // with Ben.
  expect((await sent()).at(-1).recipients).toEqual([ANN, BEN])

  await gateway.next({ path: '/v1/share', times: 2, does: 'reset' })
  const cy = 'cy@example.com'
  await expect(sendShare(PLAN, [cy])).rejects.toThrow('may have arrived')
  expect(listShares()).toMatchObject([{ recipients: [ANN, BEN, cy], people: [{}, {}, { isUnsure: true }] }])
  expect(await removeRecipient(listShares()[0]!.id, cy)).toMatchObject({ recipients: [ANN, BEN] })

  // Now only the gateway knows about Ann and Ben; the failed attempt below records just Cy.
  writeData('data/shares.json', {})
  await gateway.next({ path: '/v1/share', times: 2, does: 'reset' })
  await expect(sendShare(PLAN, [cy])).rejects.toThrow('may have arrived')
  // It never arrived, but the others still have theirs.
  expect(await resendInvite(listShares()[0]!.id, BEN)).toMatchObject({ recipients: [ANN, BEN] })
})

test('nothing can be shared while nobody is signed in', async () => {
  // `getIdentity` now reports nobody signed in, and `refuseWithoutAccount` throws before a request
  // is made.
  await localService().next({ path: '/v1/me', status: 401 })
  await expect(sendShare(PLAN, [ANN])).rejects.toThrow('Sign in to share.')
  expect(await gateway.asked('/v1/share')).toEqual([])
})

test('once the links of a share have expired, it no longer counts, and new people get links that work', async () => {
  await sendShare(MEETING, [ANN], { expiresDays: 7 })
  const file = dataPath('data', 'shares.json')
  // The pattern needs a date in quotes, which is there because the share was made with
  // `expiresDays`; without it `expiresAt` is null.
  writeFileSync(
    file,
    readFileSync(file, 'utf8').replace(/"expiresAt": ".*"/, '"expiresAt": "2026-01-01T00:00:00Z"'),
  )
  expect([shareStatus(`meeting:${ID}`), listShares()]).toEqual([null, []])
  // An expired share can't be refreshed, since nobody is left to receive the copy.
  await expect(sendShare(MEETING, [])).rejects.toThrow('Nobody has this any more')

  const notes = {
    meetingId: ID,
    title: 'Pricing',
    markdown: '# Pricing',
    emailNotes: {},
    sections: USUAL_NOTES,
  }
  // Ann isn't among the recipients, yet `refuseSecondShare` lets this pass because an expired
  // share has no status. The old share is ended first, so Ben is alone in a new one, which has no
  // expiry because notes are sent without `expiresDays`.
  const { recipients, expiresAt, people } = await sendMeetingNotesShare(notes, [BEN])
  expect([recipients, expiresAt]).toEqual([[BEN], null])
  expect(await visit(people[0]!)).toBe(200)
})
