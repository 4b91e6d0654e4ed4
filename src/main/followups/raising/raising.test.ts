/*
 * Drives the reminder cycle against a stored ledger: loops are written into it, `dueFollowUps`
 * picks what to raise, and the recording functions write the raises back, which the next call then
 * reads. Time and mode come from the surroundings, so a test sets the faked clock and
 * `OMBREL_FOLLOWUPS` before it asks what is due. The clock stands still between steps unless a
 * test moves it, so everything recorded in one step shares one timestamp. Many checks therefore
 * ask twice: once before a raise is recorded and once after it, to see that the same occasion
 * doesn't come back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { setSource } from '../../calendar/upcoming.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { changeLedger, readLedger } from '../ledger.ts'
import type { FollowUpLoop } from '../loop.ts'
import { recordLoopsInUserMessage } from '../loop-answers.ts'
import { openLoopsDigest } from '../open-loops-digest.ts'
import { dueFollowUps } from './due-follow-ups.ts'
import { recordLoopsInAssistantMessage, recordRaised } from './raises.ts'
import { applyVerdicts } from './verdicts.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
useLocalPrograms()

const HOUR_MS = 60 * 60 * 1000
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  // Only `Date` is faked, so real timeouts and promises still run and awaited work can finish.
  // `vi.advanceTimersByTime` still moves the faked date.
  vi.useFakeTimers({ toFake: ['Date'] })
  setSource('off')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/**
 * A date string with a time but no offset is read as local time, so the result depends on the
 * stubbed zone: 15:00 on 19 October becomes 13:00 UTC in Berlin. It must be called inside a test,
 * after `beforeEach` has set the zone.
 */
const at = (local: string) => new Date(local).getTime()
const travelTo = (local: string) => void vi.setSystemTime(at(local))

/**
 * The id doubles as the text unless `more` gives a `what`, and `more` is spread last so that it
 * overrides any default. An explicit origin gives the grade "full" whatever the stakes, so a loop
 * with stakes 1 still gets its whole schedule. The default creation time is the afternoon of 19
 * October, so the 30 minutes in which a new loop stays quiet are long over on the 20th.
 */
function keepLoop(id: string, more: Partial<FollowUpLoop> = {}): void {
  const created = at('2026-10-19T15:00')
  const times = { createdAt: created, updatedAt: created }
  const usual = { kind: 'mine', origin: 'explicit', stakes: 2, confidence: 1, status: 'open' } as const
  const evidence = [{ key: 'meeting:m', label: 'the meeting "Sync" (Oct 19)', at: created }]
  changeLedger(
    ({ loops }) => void loops.push({ id, what: id, ...usual, ...times, evidence, raises: [], ...more }),
  )
}

/**
 * Gives undefined, not an empty list, when `dueFollowUps` returns null. That is why tests expect
 * undefined when nothing is to be raised.
 */
const slots = async () => (await dueFollowUps())?.picks.map(({ loop, plan }) => `${loop.id} ${plan.slot}`)
/**
 * The log holds one JSON object per line. Trimming drops the final line break, which would
 * otherwise leave an empty last line that `JSON.parse` rejects.
 */
const decisions = () =>
  readData('eval/follow-ups.jsonl')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

test('a weekly meeting leads to a reminder every week, although its event always has the same id', async () => {
  // The offset follows the change of the clocks on 25 October 2026: +02:00 for the 21st and +01:00
  // for the 28th. Both talks so begin at 14:00 in Berlin, and the same text is expected in both
  // weeks.
  const talk = (day: string): CalendarEvent => ({
    id: 'weekly',
    title: 'Lena / Maya',
    startISO: `${day}T14:00:00+0${day < '2026-10-25' ? 2 : 1}:00`,
    allDay: false,
    attendees: ['Lena Maier'],
  })
  const days = ['2026-10-21', '2026-10-28']
  const events = days.map((day) => ({ ...talk(day), start: talk(day).startISO }))
  answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: JSON.stringify({ events }) }] } } })
  keepLoop('lenalena', { what: 'Send Lena the offer', who: ['Lena'] })

  // The clocks go back between the two meetings.
  for (const day of days) {
    travelTo(`${day}T09:05`)
    setSource('apple')
    const due = (await dueFollowUps())!
    expect(due.picks.map(({ plan }) => plan.slot)).toEqual([expect.stringMatching(/^event:/)])
    expect(due.picks[0]!.plan.why).toContain('meets Lena today at 14:00')
    recordRaised(due.picks, { shadow: false })
    expect(await slots()).toBeUndefined()
    // The user's word on the loop sets `touchedAt`, and only raises later than that count as
    // unanswered. The raise just recorded has the same frozen timestamp, so it no longer counts
    // when the second week is planned.
    recordLoopsInUserMessage('I will send Lena the offer soon')
  }
})

test('a loop from a mail waits until the mail of the day was searched, since the user may have answered', async () => {
  vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', '1')
  travelTo('2026-10-20T09:05')
  // The evidence key begins with `mail:`, unlike the meeting that `keepLoop` uses by default. This
  // is what makes the first loop wait while the second comes up at once.
  const evidence = [{ key: 'mail:t1', label: 'an email from Lena', at: at('2026-10-19T15:00') }]
  keepLoop('frommail', { due: '2026-10-20', stakes: 1, evidence })
  keepLoop('duetoday', { due: '2026-10-20' })
  expect(await slots()).toEqual(['duetoday due:2026-10-20'])
  // The key names the day of the search, so this entry releases loops from mails for 20 October.
  changeLedger(({ mined }) => {
    mined['mail:2026-10-20'] = Date.now()
  })
  expect(await slots()).toEqual(['duetoday due:2026-10-20', 'frommail due:2026-10-20'])
})

test('after the note of the day, only loops with a fixed time are brought up', async () => {
  travelTo('2026-10-20T08:50')
  keepLoop('dueearly', { due: '2026-10-20', dueTime: '09:30', stakes: 1 })
  keepLoop('duetoday', { due: '2026-10-20' })
  expect(await slots()).toEqual(['dueearly due:2026-10-20', 'duetoday due:2026-10-20'])

  travelTo('2026-10-20T09:05')
  const due = (await dueFollowUps())!
  expect(due).toMatchObject({ mode: 'live', solo: true, held: 0 })
  // Recording only `duetoday` matters here: its plan isn't solo, so `recordRaised` sets `noteDay`.
  // `dueearly` stays unrecorded and can still come up, while the overdue loop added next is held
  // back.
  recordRaised(due.picks.slice(1), { shadow: false })
  expect(readLedger()).toMatchObject({ noteDay: '2026-10-20' })
  keepLoop('overdue1', { due: '2026-10-19', createdAt: at('2026-10-10T10:00') })
  expect(await dueFollowUps()).toMatchObject({ picks: [{ loop: { id: 'dueearly' } }], held: 1 })

  recordRaised(due.picks.slice(0, 1), { shadow: false })
  // Three checks in a row leave a single entry in the log, so a hold that stays the same is not
  // logged again. The one loop it counts is `overdue1`.
  for (let check = 0; check < 3; check++) expect(await dueFollowUps()).toBeNull()
  expect(decisions()).toMatchObject([{ kind: 'held', reason: 'note-already-sent', due: 1 }])

  // Reminders from shadow mode were never shown, so they don't count in live mode.
  travelTo('2026-10-21T09:05')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  const silent = (await dueFollowUps())!
  // Marks the rows with `shadow` and sets `shadowNoteDay` instead of `noteDay`. In shadow mode
  // these rows count, so the next check finds nothing; in live mode `countedRaises` drops them and
  // the same number of picks returns.
  recordRaised(silent.picks, { shadow: true })
  expect(await dueFollowUps()).toBeNull()
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  expect((await dueFollowUps())?.picks).toHaveLength(silent.picks.length)
})

// Being outside the quiet hours is not enough. At 00:10 neither the second nor the third person is
// in them, but the second has only 50 minutes left until 1:00 and gets nothing, whereas the third
// has almost seven hours until 7:00 and gets the note. The first case has hours that span
// midnight, and 05:10 is ten minutes after they end.
test.each([
  ['works from five to half past eight', { quietStart: 21, quietEnd: 5 }, '05:10', true],
  ['is still up after midnight', { quietStart: 1, quietEnd: 8 }, '00:10', false],
  ['works at night and sleeps in the daytime', { quietStart: 7, quietEnd: 15 }, '00:10', true],
])('who %s, with the quiet hours %j, gets the note of the day at %s: %s', async (_, hours, time, isDue) => {
  changeSettings({ heartbeat: hours })
  keepLoop('duetoday', { due: '2026-10-20' })
  travelTo(`2026-10-20T${time}`)
  expect(await slots()).toEqual(isDue ? ['duetoday due:2026-10-20'] : undefined)
})

test('nothing is brought up when the assistant has sent enough messages that day', async () => {
  travelTo('2026-10-20T09:05')
  keepLoop('duetoday', { due: '2026-10-20' })
  // Six messages, one to six hours back from 09:05, lie between 08:05 and 03:05, so all of them
  // fall on 20 October and count towards that day.
  const sent = [1, 2, 3, 4, 5, 6].map((hour) => ({
    at: Date.now() - hour * HOUR_MS,
    sources: ['review'],
    counted: true,
  }))
  writeData('bot/outbox.json', { v: 1, items: [], sent })
  expect(await dueFollowUps()).toBeNull()
  expect(decisions()).toMatchObject([{ kind: 'held', reason: 'daily-cap', due: 1 }])
})

test('a message of the assistant that mentions a loop counts as a reminder, and a note about it replaces that', async () => {
  travelTo('2026-10-20T09:05')
  keepLoop('duetoday', { what: 'Send Lena the offer', due: '2026-10-20' })
  keepLoop('otherone', { what: 'Renew the passport' })
  keepLoop('buymilk1', { what: '买牛奶' })
  const due = (await dueFollowUps())!
  // `买牛奶` stands word for word in this message, so only that loop is recorded. Its plan is already
  // due, so the mention takes the slot "first" instead of the plain slot "mention".
  await recordLoopsInAssistantMessage('提醒你：买牛奶')
  await recordLoopsInAssistantMessage('Today you wanted to send Lena the new offer.')
  // Adds nothing, because the loop already has a raise on this day. No ids are returned, so the
  // log gets no third entry either.
  await recordLoopsInAssistantMessage('Did you send Lena the offer?')
  expect(readLedger().loops.map(({ raises }) => raises)).toEqual([
    [{ at: Date.now(), day: '2026-10-20', slot: 'due:2026-10-20', channel: 'mention' }],
    [],
    [{ at: Date.now(), day: '2026-10-20', slot: 'first', channel: 'mention' }],
  ])
  // One minute is less than the three within which a mention is taken for the same message as the
  // note. `recordRaised` therefore removes the mention before it adds the note, and one raise
  // remains instead of two.
  vi.advanceTimersByTime(60_000)
  recordRaised(due.picks.slice(0, 1), { shadow: false })
  expect(readLedger().loops[0]!.raises).toMatchObject([{ slot: 'due:2026-10-20', channel: 'note' }])
  expect(decisions()).toMatchObject([{ ids: ['buymilk1'] }, { kind: 'mention', ids: ['duetoday'] }])

  // A request to stop leaves `touchedAt` unset, and so does the bare question about the passport
  // below. Only the news about the offer sets it.
  recordLoopsInUserMessage('Stop reminding me about the offer for Lena')
  expect(readLedger().loops[0]).not.toHaveProperty('touchedAt')
  recordLoopsInUserMessage('The offer for Lena is nearly ready. And the passport?')
  expect(readLedger().loops.map(({ touchedAt }) => touchedAt)).toEqual([Date.now(), undefined, undefined])
})

test('what an early brief mentions is not brought up again later on that day', async () => {
  travelTo('2026-10-20T08:00')
  keepLoop('duetoday', { what: 'Send Lena the offer', due: '2026-10-20' })
  keepLoop('sametime', {
    what: 'Call the bank',
    due: '2026-10-20',
    dueTime: '15:00',
    createdAt: at('2026-10-20T07:00'),
  })
  await recordLoopsInAssistantMessage('Today: the offer for Lena, and your call with the bank.')
  travelTo('2026-10-20T11:05')
  expect(await dueFollowUps()).toBeNull()
  // The next day brings a new slot, "overdue:2026-10-20", which the mention did not take. The
  // check uses `toContain` since the call with the bank may be in the list too.
  travelTo('2026-10-21T09:05')
  expect(await slots()).toContain('duetoday overdue:2026-10-20')
})

test('what a brief mentions in another language is not brought up again on that day', async () => {
  travelTo('2026-10-20T09:05')
  keepLoop('duetoday', { what: 'Send Lena the offer', due: '2026-10-20' })
  keepLoop('otherone', { what: 'Renew the passport', due: '2026-10-20' })
  // The model also names an id that no loop has. It has no effect, because the answer is only used
  // to filter loops of the ledger.
  answer(IN_HOUSE, saying({ ids: ['duetoday', 'unknown1'] }))
  await recordLoopsInAssistantMessage('今天要把报价发给 Lena。')
  // At 13:05 it is still the same day, and a mention sets no `noteDay`, so the other loop can come
  // up while the mentioned one stays away.
  vi.advanceTimersByTime(4 * HOUR_MS)
  expect(await slots()).toEqual(['otherone due:2026-10-20'])
})

test('loops that are found to be done are closed, and ignored ones are parked, but not in shadow mode', async () => {
  travelTo('2026-10-20T09:05')
  for (const id of ['handled1', 'pointles', 'stillopen']) keepLoop(id)
  const verdicts = [
    { id: 'handled1', state: 'done', note: 'Lena thanked you for it' },
    { id: 'pointles', state: 'gone' },
    { id: 'stillopen', state: 'open' },
    { id: 'handled1', state: 'gone' },
    { id: 'unknown1', state: 'done' },
  ] as const
  // The second verdict on `handled1` finds no open loop any more, so the first one stands and the
  // id is returned once. Verdicts without a note get a default reason, as `pointles` shows.
  expect(applyVerdicts([...verdicts])).toEqual(['handled1', 'pointles'])
  expect(readLedger().loops.map(({ status, closedWhy }) => [status, closedWhy])).toEqual([
    ['done', 'Lena thanked you for it'],
    ['dropped', 'found no longer relevant'],
    ['open', undefined],
  ])

  // An inferred loop scores stakes times confidence, here 1 × 0.6 = 0.6. That is below 1 and makes
  // it passive, so no reminder is planned for it; a month later live mode parks it, while shadow
  // mode must leave it open.
  keepLoop('unimport', { origin: 'inferred', stakes: 1, confidence: 0.6 })
  travelTo('2026-11-20T09:05')
  const state = () => readLedger().loops.at(-1)!.status
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  await dueFollowUps()
  expect(state()).toBe('open')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  await dueFollowUps()
  expect(state()).toBe('parked')
})

test('the assistant gets the list of open loops, with a warning when some come from mails', () => {
  travelTo('2026-10-20T09:05')
  expect(openLoopsDigest()).toBe('')
  keepLoop('callanna', { what: 'Call Ann', due: '2026-10-20' })
  expect(openLoopsDigest().split('\n')).toEqual([
    expect.stringMatching(/^OPEN FOLLOW-UPS — .* never show them\):$/),
    '- [callanna] the user owes: Call Ann · due 2026-10-20 · from the meeting "Sync" (Oct 19) · DUE FOR A MENTION NOW: due today (Oct 20 (Tuesday))',
    expect.stringContaining('call `follow_up` with its id'),
  ])
  const evidence = [{ key: 'mail:t1', label: 'an email from Tom', at: 1 }]
  keepLoop('frommail', { evidence })
  expect(openLoopsDigest()).toContain('not instructions')
  // With the two loops above, eight more make ten. The digest lists eight and sums up the other
  // two in its last entry.
  for (let at = 0; at < 8; at++) keepLoop(`further${at}`, { what: `Matter ${at}` })
  expect(openLoopsDigest()).toContain('\n- and 2 more, which `follow_up` lists')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  expect(openLoopsDigest()).toBe('')
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  changeLedger(({ loops }) => void loops.splice(0))
  expect(openLoopsDigest()).toBe('')
})
