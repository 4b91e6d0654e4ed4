// What other people get when the user shares something, and whether the user can still end a share after the page or
// meeting was renamed, moved or deleted.

import { beforeEach, expect, test, vi } from 'vitest'
import type { ShareTarget } from '../../shared/contract/share.ts'
import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { USUAL_NOTES } from '../../shared/meetings/usual-notes.ts'
import { gateway, ID, request, sends, useNotesToSend } from '../../testing/notes-to-send.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { newTurn } from '../../testing/turn.ts'
import { callTool } from '../assistant/write-gate.ts'
import type { DaySource } from '../heartbeat/review/conversations-of-day.ts'
import { readDay } from '../heartbeat/review/read-day.ts'
import { savePage } from '../heartbeat/review/save-pages.ts'
import type { ReviewedDay } from '../heartbeat/review/which-day.ts'
import { moveWikiPage } from '../knowledge/move-page.ts'
import { listWikiPages } from '../knowledge/page-list.ts'
import { deleteWikiPage } from '../knowledge/pages.ts'
import { createWiki } from '../knowledge/wikis.ts'
import { deleteMeeting, getMeeting } from '../meetings/meeting-store.ts'
import { renameSpeaker } from '../meetings/rename-speaker.ts'
import { writeSummaryOnPage } from '../meetings/summary/summary-block.ts'
import { sectionsOf } from '../meetings/summary/summary-file.ts'
import { removeRecipient, revokeShare } from '../sharing/change-share.ts'
import { notesPlan } from '../sharing/notes/notes-plan.ts'
import { queueNotes } from '../sharing/notes/send-queue.ts'
import { sendMeetingNotesShare } from '../sharing/send-share.ts'
import { share } from '../sharing/share.ts'
import { listShares, shareStatus, sharesGoneWith } from '../sharing/share-records.ts'
import { connectRooms } from './connect-rooms.ts'

useNotesToSend()
connectRooms()

const MEETING = { kind: 'meeting', id: ID } as const
/**
 * Relative to the folder of the wiki. The same path serves to write the file below wiki/default
 * and to name it as a share target, so the two can't drift apart.
 */
const MEETING_PAGE = 'raw/meetings/10-00-00_pricing.md'
const page = (relPath: string): ShareTarget => ({ kind: 'page', wiki: 'default', relPath })
const MARTA = page('wiki/people/marta.md')
const ANN = 'ann@a.example'
const BEN = 'ben@a.example'

const STARTED_AT = '2026-12-01T10:00:00.000Z'
const SUMMARY = {
  summary:
    'We met.\n\n[//]: # (headhunter)\n\n## Key points\n- **Price**: up [@00:10]\n- **Raise**: ask for one [@notes]\n  - Ten percent\n\n## Open Questions\n- Who tells Bo? [@notes]\n\n## Decisions\n- Go [@00:12]',
  actionItems: ['Draft the list [@00:10]', 'Ask Lena for a raise [@notes]', 'Call the headhunter back'],
  waitingOn: ['Bo: send the sales report'],
}

beforeEach(() => {
  storeMeeting(
    ID,
    { title: 'Pricing', wiki: 'default', started_at: STARTED_AT },
    {
      'finalize.json': SUMMARY,
      'notes.md': 'todo: ask Lena for a raise\ncall headhunter back\nBo sends sales report',
      'transcript.md':
        '## mic  _(00:10 – 00:12)_\n\nPrices go up. I draft the list, and you send me that report on sales.\n',
    },
  )
  // The page hides text in three ways: an HTML comment, a link definition used as a comment, and
  // the same inside a quoted list. The marker in backticks is code, which Markdown shows as text.
  // The last two sections are expected to stay behind when the page is shared.
  writeData(
    `wiki/default/${MEETING_PAGE}`,
    `---\nstarted_at: "${STARTED_AT}"\n---\n# Pricing\n<!-- ask Cy first -->\n[//]: # (hidden too)\n> - [//]: # (hidden in a quote)\n\nAgreed. \`<!-- shown -->\`\n\n## Transcript\n\nPrices go up.\n\n## On screen\n\nSalaries\n`,
  )
  writeData('wiki/default/wiki/people/marta.md', '# Marta\n\n- 2026-11-30 — Sync\n')
})

/**
 * queueNotes returns before anything is sent, so the clock moves on and the share record is
 * awaited. A record from an earlier share would end the wait at once, so this suits just the first
 * send of a test. The sections come last and win over any in more.
 */
async function mail(sections = USUAL_NOTES, more = {}) {
  queueNotes({ ...request, lang: 'en', ...more, sections })
  vi.advanceTimersByTime(4000)
  await vi.waitFor(() => expect(shareStatus(`meeting:${ID}`)).not.toBeNull())
}

/**
 * Words that stand for the user's own notes. “Bo?” keeps its question mark because others do get
 * the item about Bo and the sales report.
 */
const OWN = ['raise', 'Ten percent', 'Bo?', 'headhunter']

const summaryNow = async () => (await getMeeting(ID))!.summary!
const rewrite = async (change: (summary: string) => string) => {
  const text = change(await summaryNow())
  const args = { id: ID, part: 'summary', text }
  const turn = newTurn()
  await callTool({ name: 'update_meeting', args }, turn)
  await callTool({ name: 'update_meeting', args }, newTurn({ approved: [...turn.held.values()] }))
  expect(await summaryNow()).toContain('[@notes]')
}
const onPage = async (change: (text: string) => string) => {
  await writeSummaryOnPage(ID, sectionsOf(SUMMARY))
  const name = `wiki/default/${MEETING_PAGE}`
  // On the page the mark sits inside an HTML comment at the end of the point. Without this check,
  // a page that never had the marked points would pass the tests for the wrong reason.
  expect(readData(name)).toMatch(/^- .+<!--\[@notes\]-->$/m)
  writeData(name, change(readData(name)))
  await share(page(MEETING_PAGE), [ANN])
}

// Each row gives a way to share, the words that must arrive and the words that must not. Where “My
// notes” is switched on, the user's own words move to the first list, and the raw mark is what
// must not be seen.
test.each<[string, () => Promise<unknown>, shown: string[], hidden: string[]]>([
  [
    'the Knowledge page of a meeting',
    () => share(page(MEETING_PAGE), [ANN]),
    ['Agreed.'],
    ['Cy', 'hidden', 'go up', 'Salaries'],
  ],
  ['notes by email', () => mail(), ['Draft the list', 'sales report', 'Price', 'Go'], OWN],
  ['a link to the recap', () => share(MEETING, [ANN]), ['Draft the list', 'sales report', 'Price'], OWN],
  ['“My notes” too', () => mail({ ...USUAL_NOTES, notes: true }), OWN, ['[@notes]']],
  [
    '“My notes” without the earlier summary that is kept there',
    async () => {
      // Replaces the first “up”, the one after Price. From then on “**Price**: up” exists just in
      // the earlier summary, so finding it in the mail would show that this one was sent along.
      await rewrite((summary) => summary.replace('up', 'down'))
      await mail({ ...USUAL_NOTES, notes: true })
    },
    ['down', 'headhunter'],
    ['revisions', '**Price**: up'],
  ],
  [
    'only the decisions',
    () => mail({ ...USUAL_NOTES, summary: false, actions: false, followUps: false }),
    ['Go'],
    ['Draft', 'Price', 'raise'],
  ],
])('others get what the screen shows: %s', async (_, send, shown, hidden) => {
  await send()
  const [sent] = await sends()
  const { markdown, email_notes: email } = sent!
  // Each copy that exists is searched by itself, so that the right words in one can't make up for
  // their absence in the other. JSON turns the structured mail into one searchable string.
  for (const copy of [markdown, email].filter(Boolean).map((part) => JSON.stringify(part))) {
    for (const words of shown) expect(copy).toContain(words)
    for (const words of hidden) expect(copy).not.toContain(words)
  }
})

test.each<[string, () => Promise<unknown>]>([
  ['on the Knowledge page of the meeting', () => onPage((text) => text)],
  ['on a page that an earlier version wrote without marks', () => onPage(stripAnchors)],
  [
    'in a point that was pasted on another page',
    async () => {
      // The point is wrapped, so its mark stands on the second line. The heading supplies the word
      // “price”, which must still arrive.
      writeData('wiki/default/wiki/people/marta.md', '# Price\n\n- Ask Lena for\n  a raise [@notes]\n')
      await share(MARTA, [ANN])
    },
  ],
  [
    'in a summary that the assistant has rewritten without marks',
    async () => {
      // Apart from the lost marks, this adds a harmless new point and one that repeats the private
      // question in other words. The second has no earlier line that it equals, and “Bo?” must
      // still not get out.
      await rewrite((summary) => `${stripAnchors(summary)}\n- New **price** for all\n- Bo asks who tells Bo?`)
      await share(MEETING, [ANN])
    },
  ],
  [
    'in a summary to which the assistant has added a note',
    async () => {
      await rewrite((summary) => `${summary}\n- Call the headhunter back`)
      await mail()
    },
  ],
  [
    'on a page that the evening review has made of the meeting',
    async () => {
      // Neither point has a mark. The first agrees with the transcript, while the raise is known
      // only from the notes of the source meeting that is passed along.
      const body = '- The price goes up.\n- Ask Lena for a raise of ten percent.'
      const source = { label: 'Pricing', day: '2026-12-01' } as DaySource
      await savePage({ day: '2026-12-01' } as ReviewedDay, [`meeting:${ID}`, source], {
        title: 'Price',
        body,
      })
      // The saved title continues with a date, so the page is looked up by the beginning of its
      // title to learn its path.
      const { relPath } = (await listWikiPages()).find(({ title }) => title.startsWith('Price 2026'))!
      await share(page(relPath), [ANN])
    },
  ],
])('others don’t get what only the user’s notes say: %s', async (_, send) => {
  await send()
  const [sent] = await sends()
  const copy = JSON.stringify([sent!.markdown, sent!.email_notes])
  // Shows that something real was sent. An empty text would lack the private words as well.
  expect(copy).toMatch(/price/i)
  for (const words of [...OWN.slice(0, 3), '[@notes']) expect(copy).not.toContain(words)
})

test.each<[string, () => Promise<unknown>]>([
  ['notes by email', () => mail({ ...USUAL_NOTES, transcript: true })],
  ['notes by email, with the user’s own', () => mail({ ...USUAL_NOTES, notes: true, transcript: true })],
  ['a link to the recap', () => share({ ...MEETING, includeTranscript: true }, [ANN])],
  [
    'the Knowledge page of the meeting',
    async () => {
      // Reads the stored file when the row is run, after the test has replaced SUMMARY with the
      // meeting that has internal parts.
      await writeSummaryOnPage(ID, sectionsOf(JSON.parse(readData(`data/note-taking/${ID}/finalize.json`))))
      await share(page(MEETING_PAGE), [ANN])
    },
  ],
])('guests don’t get what colleagues have said without them: %s', async (_, send) => {
  // The range in withoutGuests covers the second passage of the transcript, 00:38 to 00:45, but
  // not the first, at 00:10. Marked points and that passage both mention the floor, so the
  // summary, the items and the transcript each have to be filtered. The heading “Among colleagues”
  // must go too, as its sole point does.
  const stored = {
    summary:
      'We met.\n\n## Decisions\n- Price goes up [@00:10]\n\n## Among colleagues\n- Floor at 11 [@00:40] [@internal]',
    actionItems: ['Draft the list [@00:10]', 'Ask Jonas about the floor [@00:41] [@internal]'],
    waitingOn: ['Tom: floor with margin [@00:42] [@internal]'],
    withoutGuests: ['00:38 – 00:50'],
  }
  const said =
    '## mic  _(00:10 – 00:12)_\n\nThe price goes up.\n\n## mic  _(00:38 – 00:45)_\n\nOur floor is 11.\n'
  storeMeeting(
    ID,
    { title: 'Pricing', wiki: 'default', started_at: STARTED_AT },
    { 'finalize.json': stored, 'transcript.md': said },
  )
  await send()
  const [sent] = await sends()
  const copy = JSON.stringify([sent!.markdown, sent!.email_notes])
  expect(copy).toContain('Price goes up')
  expect(copy).not.toMatch(/floor|colleagues|@internal/i)
})

test('the evening review makes no page of what only the user’s notes say', async () => {
  const from = Date.parse(STARTED_AT)
  // A window of one millisecond that begins with the meeting is enough to include it. The text of
  // the day keeps the private note, while the text of the meeting as a source for pages leaves it
  // out.
  const { text, sources } = await readDay('2026-12-01', { from, to: from + 1 })
  expect(text).toContain('Ask Lena for a raise')
  const source = sources.get(`meeting:${ID}`)!.text
  expect(source).toContain('Draft the list')
  for (const words of OWN.slice(0, 3)) expect(source).not.toContain(words)
})

// The mark sits at different depths: in a flag, in a list of blocks and in a plain query. A draft
// and a search are refused just like a mail that is sent.
test.each([
  ['gws', 'run', { service: 'gmail', helper: '+send', flags: { to: BEN, body: '- Go\n- Raise [@notes]' } }],
  ['gws', 'run', { service: 'gmail', helper: '+draft', flags: { to: BEN, body: 'Raise [@notes]' } }],
  ['notion', 'create_page', { blocks: [{ text: 'Raise [@notes]' }] }],
  ['mcp:crm', 'search', { query: 'Raise [@notes]' }],
])(
  'the assistant is told to leave out what only the user’s notes say: %s %s %j',
  async (skill, tool, inner) => {
    const args = { skill_id: skill, tool_name: tool, arguments: inner }
    const turn = newTurn()
    const { done, text } = await callTool({ name: 'call_skill', args }, turn)
    // Nothing is held, so the user isn't even asked for approval. The assistant gets the reason as
    // text and can try again without the note.
    expect({ done, held: turn.held.size }).toEqual({ done: false, held: 0 })
    expect(text).toMatch(/only the user's own notes say/)
  },
)

test.each<[string, () => unknown, () => unknown, RegExp]>([
  [
    'while the summary is being written',
    () => storeMeeting(ID, {}, { 'finalize.json': { ...SUMMARY, draft: true } }),
    () => share(MEETING, [BEN]),
    /still being written/,
  ],
  [
    'when they can’t be translated',
    () => gateway.next({ path: '/v1/deepseek', times: 0, status: 500 }),
    () => share(MEETING, [BEN]),
    /translate/,
  ],
  [
    'when others would get to see more of the meeting than they were given',
    () => {},
    () => queueNotes({ ...request, recipients: [BEN], sections: { ...USUAL_NOTES, notes: true } }),
    /already shared with 1 person/,
  ],
])('no other text is sent instead of the notes: %s', async (_, prepare, send, refusal) => {
  // The first mail goes out before prepare runs, so the draft or the failing gateway affects just
  // the second attempt. That one has to be refused, which leaves a single send at the end.
  await mail({ ...USUAL_NOTES, summary: false, actions: false })
  const { sections } = shareStatus(`meeting:${ID}`)!
  expect(sections).toMatchObject({ decisions: true, summary: false })
  // The source of /translate/ is the word itself, so this picks the second row. Its stored
  // language, zh, differs from the en of the mail, while the sections stay the same.
  if (refusal.source === 'translate')
    writeData(`data/note-taking/${ID}/notes-prompt.json`, { sections, lang: 'zh' })
  await prepare()
  // The async wrapper turns an error that is thrown at once into a rejection, so queueNotes and
  // share can be tested alike.
  await expect((async () => send())()).rejects.toThrow(refusal)
  expect(await sends()).toHaveLength(1)
})

test('two shares of one meeting at the same moment reach only the people whom each was meant for', async () => {
  // The delay keeps the first share under way while the second one starts. The link isn't awaited
  // yet for the same reason: Ann's notes must be refused although Ben's share has not been
  // answered.
  await gateway.next({ path: '/v1/share', does: 'pass', delayMs: 300 })
  const link = share({ ...MEETING, includeNotes: false }, [BEN])
  const notes = { meetingId: ID, title: 'Pricing', markdown: 'My notes', emailNotes: {} }
  const sections = { ...USUAL_NOTES, notes: true }
  const late = sendMeetingNotesShare({ ...notes, sections }, [ANN])
  await expect(late).rejects.toThrow('already shared with 1 person')
  await revokeShare((await link).id)

  // The opposite order. The mail with the notes is on its way first, so now the link for Ben is
  // refused, and Ann remains the sole recipient.
  const mailed = sendMeetingNotesShare({ ...notes, sections }, [ANN])
  await expect(share({ ...MEETING, includeNotes: false }, [BEN])).rejects.toThrow('just gone out')
  expect((await mailed).recipients).toEqual([ANN])
})

const MARTHA = page('wiki/people/martha.md')

// The last column is the key under which the share is found after the change. It is null where the
// page is gone or was joined to another, and the key is then not checked.
test.each<[string, ShareTarget, change: () => Promise<unknown>, at: string | null]>([
  ['its meeting was deleted', page(MEETING_PAGE), () => deleteMeeting(ID), null],
  ['it was deleted', MARTA, () => deleteWikiPage('default', 'wiki/people/marta.md'), null],
  [
    'it was moved',
    MARTA,
    async () => moveWikiPage('default', 'wiki/people/marta.md', await createWiki('work')),
    'page:work/wiki/people/marta.md',
  ],
  [
    'its person got another name',
    MARTA,
    () => renameSpeaker(ID, 'Marta', 'Martha'),
    'page:default/wiki/people/martha.md',
  ],
  [
    'it was joined to another one that is shared too',
    MARTA,
    async () => {
      // Martha's page exists and has a share of its own, so the rename brings two shared pages
      // together. Marta's share must keep its own recipient and remain possible to end.
      writeData('wiki/default/wiki/people/martha.md', '# Martha\n\nLikes coffee.\n')
      await share(MARTHA, [BEN])
      await renameSpeaker(ID, 'Marta', 'Martha')
    },
    null,
  ],
])('the share of a page can still be ended when %s', async (_, target, change, at) => {
  const { id, sourceKey } = await share(target, [ANN])
  await change()
  const kept = listShares().find((one) => one.id === id)
  // Found by its id, since the key may have changed. Spreading null adds nothing, so the key is
  // compared just where a new one is given.
  expect(kept).toMatchObject({ recipients: [ANN], ...(at && { sourceKey: at }) })
  // A new page in the same place isn't shared.
  expect(shareStatus(sourceKey)).toBeNull()
  await revokeShare(id)
  expect(listShares().some((one) => one.id === id)).toBe(false)
})

test('users who delete a meeting are told everything that others have of it', async () => {
  await share(MEETING, [ANN])
  await share(page(MEETING_PAGE), [BEN])
  expect(sharesGoneWith(MEETING).map(({ recipients }) => recipients)).toEqual([[ANN], [BEN]])
})

test('a share that has ended elsewhere ends here too', async () => {
  const { id } = await share(MARTA, [ANN, BEN])
  await revokeShare(id)
  // Puts the record back after the share was ended, as if the end had happened elsewhere. Ben
  // would still be left after Ann is removed, yet the result is null and the whole record goes.
  writeData('data/shares.json', { a: { id, sourceKey: 'a', recipients: [ANN, BEN] } })
  expect(await removeRecipient(id, ANN)).toBeNull()
  expect(readData('data/shares.json')).toBe('{}')
})

/**
 * Two guests are called Ann and two are called Lee, so neither name alone tells who is meant. The
 * last guest can be recognised just by the address.
 */
const GUESTS = [
  { name: 'Ann Lee', email: ANN },
  { name: 'Ben Lee', email: BEN },
  { name: 'Ann Kim', email: 'kim@a.example' },
  { name: '', email: 'mei.wong@a.example' },
]

// With the title of the event, all four are chosen. “Ann” and “Lee” each fit two guests and “Tom
// Lee” fits none, so the second row chooses nobody. In the third, “ben” fits one guest in spite of
// its case, “Wong, Mei” fits mei.wong in reverse order, and “Ann Lee” is a full name that leaves
// out Ann Kim. In the last, Ann Lee was there, but the user hasn't answered the invitation, so
// nobody is chosen.
test.each<[string, { isTitled?: boolean; participants?: string[]; guests?: object[] }, chosen: string[]]>([
  ['its title is that of the event', { isTitled: true }, GUESTS.map(({ email }) => email)],
  ['it only took place at the same time', { participants: ['Tom Lee', 'Ann', 'Lee', 'Others'] }, []],
  [
    'some of them were there',
    { participants: ['ben', 'Wong, Mei', 'Ann Lee'] },
    [ANN, BEN, 'mei.wong@a.example'],
  ],
  [
    'a stranger’s invitation names somebody like one of them',
    {
      participants: ['Ann Lee'],
      guests: [{ name: 'Me', email: 'me@a.example', self: true, unanswered: true }],
    },
    [],
  ],
])('who is preselected for the notes of a meeting when %s', async (_, meeting, chosen) => {
  const { isTitled, participants, guests = [] } = meeting
  const invite = { title: 'Pricing', isTitled, invitees: [...guests, ...GUESTS] }
  const started_at = new Date().toISOString()
  const files = { 'invite.json': invite, 'finalize.json': { summary: 'Up.' } }
  storeMeeting(ID, { title: 'Pricing', participants, started_at }, files)
  const { invitees, others, offer } = await notesPlan(ID)
  expect(invitees.map(({ email }) => email)).toEqual(chosen)
  // The user's own entry in the last row counts in neither list: five invitees give four others.
  expect(others).toHaveLength(GUESTS.length - chosen.length)
  expect(offer).toBe(true)
})
