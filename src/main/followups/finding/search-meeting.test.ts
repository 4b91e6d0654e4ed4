/*
 * Runs the search of one stored meeting from its files to the ledger, with prepared model replies.
 * The tests look at the question that the model gets, at how its answer is matched with the lines
 * of the notes and the loops already open, and at what happens when the meeting, its names or the
 * setting change while the model is thinking. The result is "searched" when the meeting is done
 * with, "retry" when the model gave nothing usable, and "skip" when there is nothing to search.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, questions, saying } from '../../../testing/models.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { readData, storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { delay } from '../../foundation/delay.ts'
import { deleteMeeting, meetingDeleted } from '../../meetings/meeting-store.ts'
import { renameSpeaker } from '../../meetings/rename-speaker.ts'
import { setActionChecked } from '../../tasks/action-ticks.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import { dropDeletedMeeting } from '../sync-with-meetings.ts'
import { searchStoredMeeting } from './search-meeting.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()

const ID = '2026-11-11/15-00-00_offer'
/**
 * The numbers that a model gives as "action" run through both lists: 0 is the offer, 1 the room
 * and 2 the figures of Tom. The other follow-ups have no number. The times in brackets are left
 * out of the question and of the keys of the lines.
 */
const SUMMARY_FILE = {
  source: 'deepseek',
  summary: 'Lena wants the offer by Friday [@00:10].',
  actionItems: ['Send Lena the offer [@00:10]', 'Book the room'],
  waitingOn: ['Tom: the figures [@00:30]'],
  followUps: ['Ask about the licence'],
}
const loop = (what: string, more = {}) => ({ what, kind: 'mine', confidence: 0.9, ...more })

let logged: string[]
// It is the morning after the meeting. Only Date is faked, since the test of a late reply needs
// real delays. All console output is collected, so that tests can check what is logged and that no
// notes get into it.
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  vi.useFakeTimers({ now: new Date('2026-11-12T09:00:00+01:00'), toFake: ['Date'] })
  logged = []
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation((...words) => void logged.push(words.join(' ')))
  writeData('bot/settings.json', { shareSenderName: 'Maya' })
  storeMeeting(
    ID,
    { title: 'Offer', started_at: '2026-11-11T15:00:00+01:00', participants: ['Lena', 'Tom'] },
    { 'transcript.md': '## Lena  _(00:01 – 00:09)_\n\nHello\n', 'finalize.json': SUMMARY_FILE },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const whats = () => readLedger().loops.map(({ what }) => what)

// The meeting was on November 11 at 15:00, between the two mentions. It speaks of the figures, so
// the time alone decides: the loop of the 10th is closed, and the one of the 12th stays open
// although the model calls both settled.
test('a meeting does not close loops that were mentioned again after it', async () => {
  const at = (day: string) => [{ key: `day:${day}`, label: '', at: Date.parse(`${day}T12:00`) }]
  changeLedger(({ loops }) => {
    for (const [id, day] of [
      ['aaaaaaaa', '2026-11-10'],
      ['bbbbbbbb', '2026-11-12'],
    ] as const)
      loops.push({
        id,
        what: `The figures of ${day}`,
        status: 'open',
        evidence: at(day),
        raises: [],
      } as never)
  })
  answer(IN_HOUSE, saying({ loops: [], resolved: [{ id: 'aaaaaaaa' }, { id: 'bbbbbbbb' }] }))
  await searchStoredMeeting(ID)
  expect(readLedger().loops.map(({ status }) => status)).toEqual(['done', 'open'])
})

test('what the minutes show to be done settles a promise of the user', async () => {
  const evidence = [{ key: 'day:2026-11-10', label: '', at: Date.parse('2026-11-10T12:00') }]
  const promise = openLoop('2026-11-10T12:00', { what: 'Send Lena the offer', evidence })
  changeLedger(({ loops }) => void loops.push(promise))
  answer(IN_HOUSE, saying({ loops: [], resolved: [{ id: promise.id, why: 'Lena has it' }] }))
  await searchStoredMeeting(ID)
  expect(readLedger().loops).toMatchObject([{ status: 'done', closedWhy: 'Lena has it' }])
})

// The model closes all three. The notes say nothing of the rent, and with the third loop they
// share only the word "figures", neither Ben nor the pilot. Just the figures from Tom are a matter
// of this meeting.
test('a meeting closes only what it speaks of, whatever a model makes of "all your tasks are done"', async () => {
  const evidence = [{ key: 'day:2026-11-10', label: '', at: Date.parse('2026-11-10T12:00') }]
  const ids = {
    aaaaaaaa: 'Pay the rent',
    bbbbbbbb: 'Get the figures from Tom',
    cccccccc: 'Tell Ben the figures of the pilot',
  }
  const open = Object.entries(ids).map(([id, what]) =>
    openLoop('2026-11-10T12:00', { id, what, kind: 'waiting', evidence }),
  )
  changeLedger(({ loops }) => void loops.push(...open))
  answer(IN_HOUSE, saying({ loops: [], resolved: Object.keys(ids).map((id) => ({ id })) }))
  await searchStoredMeeting(ID)
  expect(readLedger().loops.map(({ status }) => status)).toEqual(['open', 'done', 'open'])
})

// The new date is less than 730 days ahead, so the reader lets it through. It is refused because
// the notes don't mention the rent, and no second loop is added for it either.
test('a meeting moves no date of what it doesn’t speak of', async () => {
  const rent = openLoop('2026-11-10T12:00', { what: 'Pay the rent', due: '2026-11-20', dueSource: 'stated' })
  changeLedger(({ loops }) => void loops.push(rent))
  const moved = {
    what: 'Pay the rent',
    kind: 'mine',
    due: '2028-01-01',
    due_source: 'stated',
    same_as: rent.id,
  }
  answer(IN_HOUSE, saying({ loops: [moved], resolved: [] }))
  await searchStoredMeeting(ID)
  expect(readLedger().loops).toMatchObject([{ due: '2026-11-20' }])
})

// Counted from one, the offer is 1 and the figures are 3, while the input numbers them 0 and 2.
// Taken literally, 1 would be the room and 3 no line at all, so the wording of the loop has to
// show which line is meant.
test('a model may count the lines from one', async () => {
  const found = [loop('Send Lena the offer', { action: 1 }), loop('The figures of Tom', { action: 3 })]
  answer(IN_HOUSE, saying({ loops: found, resolved: [] }))
  await searchStoredMeeting(ID)
  const keys = ['Send Lena the offer', 'Tom: the figures'].map(itemKey)
  expect(readLedger().loops.map(({ links }) => links?.actionKey)).toEqual(keys)
})

// The id in "same_as" is that of the tax return, but the wording has nothing in common with it.
// Merging them would lose the offer and give the tax return a wrong date.
test('two matters that a model takes for one stay two', async () => {
  const tax = openLoop('2026-11-10T12:00', { what: 'Hand in the tax return' })
  changeLedger(({ loops }) => void loops.push(tax))
  const offer = { what: 'Send Lena the offer', due: '2026-11-13', same_as: tax.id }
  answer(IN_HOUSE, saying({ loops: [offer], resolved: [] }))
  await searchStoredMeeting(ID)
  expect(readLedger().loops).toMatchObject([{ what: tax.what }, { what: offer.what, due: offer.due }])
})

test('the model gets the notes and the open loops, and each meeting is searched once', async () => {
  changeLedger(({ loops }) => {
    const old = { id: 'aaaaaaaa', kind: 'waiting', who: ['Tom', 'Ann'], due: '2026-11-13', status: 'open' }
    const rest = { origin: 'explicit', stakes: 2, confidence: 1, createdAt: 1, updatedAt: 1, raises: [] }
    loops.push({ ...old, ...rest, what: 'The figures', evidence: [] } as never)
  })
  // The ticked room is missing from the question below, and the figures keep their number 2.
  setActionChecked(ID, itemKey('Book the room'), true)
  answer(IN_HOUSE, saying({ loops: [], resolved: [{ id: 'aaaaaaaa', why: '' }, { id: 'zzzzzzzz' }] }))
  // Two searches at the same time lead to one question, and a third call afterwards finds the
  // meeting done. Only one of the first two has to report "searched".
  expect(await Promise.all([searchStoredMeeting(ID), searchStoredMeeting(ID)])).toContain('searched')
  expect(await searchStoredMeeting(ID)).toBe('searched')
  expect(questions()).toEqual([
    `TODAY: 2026-11-12 — Nov 12 (Thursday)
MEETING: "Offer" on 2026-11-11 — Nov 11 (Wednesday)
PEOPLE: Lena, Tom
THE USER is "Maya" in these notes.
SUMMARY:
Lena wants the offer by Friday.
ACTION ITEMS (the user's own):
0. Send Lena the offer
WAITING ON (others owe the user):
2. Tom: the figures

OTHER FOLLOW-UPS NOTED:
- Ask about the licence
OPEN LOOPS:
- [aaaaaaaa] waiting: The figures (due 2026-11-13) — Tom, Ann`,
  ])
  // The model gave an empty reason, so the title of the meeting stands in for it. The id
  // "zzzzzzzz" has the right form but belongs to no loop, and is passed over.
  expect(readLedger().loops[0]).toMatchObject({
    status: 'done',
    closedAt: Date.now(),
    closedWhy: 'settled in the meeting "Offer"',
  })
})

test('a loop is linked to the line it comes from, and ticked or unknown lines open no loops', async () => {
  setActionChecked(ID, itemKey('Book the room'), true)
  const loops = [
    loop('Send Lena the offer', { action: 0, due: '2026-11-13', quote: 'by Friday' }),
    loop('Book the room', { action: 1 }),
    loop('Wait for the figures of Tom', { action: 2, kind: 'waiting', who: ['Tom'] }),
    loop('Paint the fence', { action: 3 }),
    loop('Renew the licence', { action: null }),
    loop('Water the plants', { action: -1 }),
  ]
  answer(IN_HOUSE, saying({ loops }))
  expect(await searchStoredMeeting(ID)).toBe('searched')
  expect(readLedger().loops.map(({ what, links }) => [what, links])).toEqual([
    ['Send Lena the offer', { meetingId: ID, actionKey: itemKey('Send Lena the offer') }],
    ['Wait for the figures of Tom', { meetingId: ID, actionKey: itemKey('Tom: the figures') }],
    ['Renew the licence', { meetingId: ID }],
    ['Water the plants', { meetingId: ID }],
  ])
  // The evidence has the time at which the meeting started, 15:00 in Berlin, and not the time of
  // the search. Later mentions are compared with it.
  expect(readLedger().loops[0]!.evidence).toEqual([
    {
      key: `meeting:${ID}`,
      label: 'the meeting "Offer" (Nov 11)',
      quote: 'by Friday',
      at: Date.parse('2026-11-11T14:00:00Z'),
    },
  ])
  expect(logged).toEqual([`[followUps] ${ID}: +4 new, 0 updated, 0 closed`])
  expect(JSON.parse(readData('eval/follow-ups.jsonl'))).toMatchObject({
    kind: 'mined',
    source: 'meeting',
    meeting: ID,
    created: ['Send Lena the offer', 'Wait for the figures of Tom', 'Renew the licence', 'Water the plants'],
  })
})

// The second reply in the queue is a good one. It shows that the failure before it did not mark
// the meeting as searched.
test.each([
  ['replies with a sentence', saying('Lena wants her offer, so send it.')],
  ['replies with nothing', saying('')],
  ['replies in another form', saying({ answer: 'Send Lena the offer', loops: 'one' })],
  ['fails with an error that quotes the notes', { status: 400, body: 'invalid: Lena wants her offer' }],
  ['replies too late', () => delay(300).then(() => saying({ loops: [] }))],
])('when the model %s, nothing is stored and it can be asked again', async (_, reply) => {
  // The real function is taken out before it is replaced, or the replacement would call itself.
  // The limit of 30 seconds shrinks to 100 milliseconds, so the reply that takes 300 is too late
  // without a long wait.
  const { timeout } = AbortSignal
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout(ms === 30_000 ? 100 : ms))
  const before = readLedger()
  answer(IN_HOUSE, reply, saying({ loops: [loop('Send Lena the offer')] }))
  expect(await searchStoredMeeting(ID)).toBe('retry')
  expect(readLedger()).toEqual(before)
  expect(logged.join()).not.toMatch(/Lena/)
  expect(await searchStoredMeeting(ID)).toBe('searched')
  expect(whats()).toEqual(['Send Lena the offer'])
})

test('a loop is linked to the right line even if a speaker is renamed while the model is thinking', async () => {
  answer(IN_HOUSE, async () => {
    await renameSpeaker(ID, 'Lena', 'Helena')
    return saying({ loops: [loop('Send the offer', { action: 0 })] })
  })
  await searchStoredMeeting(ID)
  expect(readLedger().loops).toMatchObject([{ links: { actionKey: itemKey('Send Helena the offer') } }])
})

// The setting is looked at again after the reply. The meeting isn't marked as searched either, so
// it can still be searched once follow-ups are back on.
test('nothing is stored when follow-ups are switched off while the model is thinking', async () => {
  answer(IN_HOUSE, () => {
    vi.stubEnv('OMBREL_FOLLOWUPS', 'off')
    return saying({ loops: [loop('Send Lena the offer')] })
  })
  await searchStoredMeeting(ID)
  expect(readLedger()).toMatchObject({ loops: [], mined: {} })
})

test('a meeting without anything left to do is not sent to the model', async () => {
  setActionChecked(ID, itemKey('Send Lena the offer'), true)
  // What remains is one action item, and that one is ticked. The meeting counts as searched
  // without a question.
  writeData(`data/note-taking/${ID}/finalize.json`, { actionItems: SUMMARY_FILE.actionItems.slice(0, 1) })
  expect(await searchStoredMeeting(ID)).toBe('searched')
  expect(questions()).toEqual([])

  storeMeeting('2026-11-11/16-00-00_live', { status: 'recording' })
  storeMeeting('2026-11-11/17-00-00_silent')
  // A running recording, a meeting without a summary, an unknown id and a path that leads out of
  // the folder are all skipped.
  for (const id of ['2026-11-11/16-00-00_live', '2026-11-11/17-00-00_silent', 'gone', '../..'])
    expect(await searchStoredMeeting(id)).toBe('skip')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'off')
  expect(await searchStoredMeeting(ID)).toBe('skip')
})

// The test connects the handler for deleted meetings itself and disconnects it at the end.
test('the loops of a deleted meeting are deleted, even if it was deleted while the model was thinking', async () => {
  const stop = meetingDeleted.on(dropDeletedMeeting)
  answer(IN_HOUSE, saying({ loops: [loop('Send Lena the offer'), loop('Renew the licence')] }))
  await searchStoredMeeting(ID)
  // The first loop gets a mention from the day of the meeting, the second an entry in the to-do
  // list. Only the second outlives the meeting, and it loses its evidence and its link from there.
  changeLedger(({ loops }) => {
    loops[0]!.evidence.push({ key: 'day:2026-11-11', label: 'what you said on Nov 11', at: 1 })
    loops[1]!.evidence.push({ key: 'todo:1', label: 'your to-do list', at: 1 })
    loops[1]!.links!.todoId = '1'
  })
  await deleteMeeting(ID)
  expect(readLedger()).toMatchObject({
    loops: [{ what: 'Renew the licence', evidence: [{ key: 'todo:1' }], links: { todoId: '1' } }],
    mined: {},
  })
  // Compared in full, because toMatchObject above would accept a leftover meetingId.
  expect(readLedger().loops[0]!.links).toEqual({ todoId: '1' })

  const next = '2026-11-11/18-00-00_next'
  storeMeeting(next, {}, { 'transcript.md': 'x', 'finalize.json': SUMMARY_FILE })
  // The meeting is gone before the reply arrives, so its loop must not be added afterwards: the
  // deletion has already been handled, and nothing would remove the loop later.
  answer(IN_HOUSE, async () => {
    await deleteMeeting(next)
    return saying({ loops: [loop('Call the bank')] })
  })
  await searchStoredMeeting(next)
  expect(whats()).toEqual(['Renew the licence'])
  stop()
})
