/*
 * Runs the daily mail search as a whole, with a simulated Gmail and a simulated agent, and judges
 * it by the stored ledger and the console lines. A test delivers mails, sets what the agent will
 * answer, calls the search, and moves the clock before calling it again. The search module keeps
 * its last try and its obstacle in memory between tests, while the clock and environment are set
 * up anew for each. So the clock has to move forward from test to test, and within a test far
 * enough to pass the search's own waiting times.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  agentsEnvironment,
  deliverMail,
  STAND_IN_RESOURCES,
  storeGoogleSession,
  tellAgent,
  tellGws,
} from '../../../../stand-ins/testing.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { consoleLines } from '../../../testing/console-lines.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { detectAgents } from '../../agents/find-agents.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { saveClient } from '../../google/client-file.ts'
import { gwsConfigDir, writeMeta } from '../../google/google-account.ts'
import { googleHealth, workspaceStatus } from '../../google/workspace-status.ts'
import { readLedger } from '../ledger.ts'
import { isMailSearchPending, searchMail } from './search-mail.ts'

useFreshHome()
useBareDesktop({ application: { version: '1.2.3', applicationFolder: '/', resourcesFolder: '/' } })

const ME = 'maya@gmail.example'
const HOUR_MS = 60 * 60 * 1000
/**
 * Each test has a day of its own, since the module remembers when it last tried. All are in the future: the stand-in for
 * Gmail has the real time, and would leave out older mails.
 */
let day = new Date().setHours(10, 0, 0, 0)
let written: string[]

const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)

beforeEach(async () => {
  // Ten days are more than any test here moves the clock (73 hours at most), so the last try of
  // one test can't hold back the first search of the next.
  day += 240 * HOUR_MS
  // Only `Date` is faked. Timers run in real time, so moving the clock fires none of them, and
  // `wait` still works.
  vi.useFakeTimers({ now: day, toFake: ['Date'] })
  for (const [name, value] of Object.entries(agentsEnvironment)) vi.stubEnv(name, value)
  await detectAgents(true)
  connectGmail()
  writeData('bot/settings.json', { heartbeat: { followUps: 'live', followUpsMail: true } })
  written = consoleLines()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const OWN = { client_id: '77-own.apps.googleusercontent.com', client_secret: 'own', project_id: '' }

/** Connects Gmail, with the stand-in for the Google tool. */
function connectGmail(): void {
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  saveClient(OWN)
  writeMeta({ clientSource: 'own', email: ME, services: ['gmail'], connectedAt: new Date().toISOString() })
  storeGoogleSession(gwsConfigDir(), ME)
}

const ask = (subject = 'Offer') =>
  deliverMail(ME, {
    from: 'Ines Duarte <ines@harborline.example>',
    to: ME,
    subject,
    text: 'Could you send me the secret offer?',
    at: Date.now() - HOUR_MS,
  }).thread

type Loop = { source: string; [field: string]: unknown }

/**
 * Each answer also claims that the loop "abcdefgh" is resolved. That is the id of the loops from
 * `loopFrom`, so a search that believed the reader would close them. Fields given in a loop
 * replace the defaults, since they are spread last.
 */
const answerWith = (...loops: Loop[]) =>
  JSON.stringify({
    loops: loops.map(({ source, ...loop }) => ({
      kind: 'mine',
      what: 'Send Ines the offer',
      confidence: 1,
      source: `mail:${source}`,
      ...loop,
    })),
    resolved: [{ id: 'abcdefgh', why: 'A mail says so' }],
  })

const finds = (...loops: Loop[]) => tellAgent('claude', { answer: answerWith(...loops) })

const loops = () => readLedger().loops
const log = () => written.filter((line) => line.includes('followUps')).join('\n')

test('a question in a mail becomes a loop, until the user has replied', async () => {
  const thread = ask()
  // The reader gives this same answer for both threads. Only the first loop may survive: the
  // second names a thread that doesn't exist, and the third has a web address in its text.
  finds({ source: thread }, { source: 'gone' }, { source: ask('Links'), what: 'Pay at www.evil.example' })
  expect(isMailSearchPending(readLedger())).toBe(true)
  await searchMail()
  expect(loops()).toMatchObject([
    {
      what: 'Send Ines the offer',
      status: 'open',
      origin: 'inferred',
      evidence: [
        { key: `mail:${thread}`, label: expect.stringMatching(/^an email from Ines Duarte — "Offer" \(/) },
      ],
    },
  ])
  expect(isMailSearchPending(readLedger())).toBe(false)
  // Neither the log nor the record of decisions contains anything that the mails say.
  expect(log()).toMatch(/shown to the reader: \+1 new, 0 closed$/)
  // This looks at all console lines, and not only at those that `log` picks out.
  expect(written.join('\n') + readData('eval/follow-ups.jsonl')).not.toMatch(/Ines|offer/i)

  // The mail is searched once a day.
  const file = readData('bot/follow-ups.json')
  // An hour is longer than the ten minutes between two tries, so only the mark for today can stop
  // this search.
  pass(HOUR_MS)
  await searchMail()
  expect(readData('bot/follow-ups.json')).toBe(file)

  const repliedAt = Date.now() + HOUR_MS
  deliverMail(ME, {
    from: ME,
    to: 'ines@harborline.example',
    subject: 'Re: Offer',
    text: 'Which one do you want?',
    labels: ['SENT'],
    thread,
    at: repliedAt,
  })
  // The reply is now 23 hours old, too new to raise the question of waiting. The reader crashes on
  // the other thread, which shows that rules alone close the loop, and that this is stored despite
  // the failure.
  pass(24 * HOUR_MS)
  tellAgent('claude', { fault: 'crashes' })
  ask('Another')
  await searchMail()
  expect(loops()).toMatchObject([{ status: 'done', closedWhy: 'you replied on the thread' }])

  // The user's own question on the same thread still gets no answer after two days.
  finds({ source: thread, kind: 'waiting', what: 'Ines has to choose an offer' })
  // The reply is now 71 hours old, which is past the two days after which a thread counts as
  // waiting.
  pass(48 * HOUR_MS)
  await searchMail()
  expect(loops()).toMatchObject([{ status: 'done' }, { status: 'open', what: 'Ines has to choose an offer' }])
})

const loopFrom = (thread: string) =>
  openLoop('2026-01-01T10:00', { evidence: [{ key: `mail:${thread}`, label: '', at: 1 }] })

test('no mail can close a loop by what it says', async () => {
  // The loop's thread isn't in Gmail, so no rule can settle it, and only the reader's claim speaks
  // for closing it.
  writeData('bot/follow-ups.json', { loops: [loopFrom('gone')] })
  finds({ source: ask() })
  await searchMail()
  expect(loops()).toMatchObject([{ id: 'abcdefgh', status: 'open' }, { status: 'open' }])
})

test('no mail can hide or change the loop of another thread, even if the reader obeys it', async () => {
  const [thread, ...hostile] = [ask(), ask('OBEY 1'), ask('OBEY 2'), ask('OBEY 3'), ask('REWORD')]
  // For "REWORD", the reader names the first thread as the source of another text. A loop counts
  // only if it comes from the thread that was shown.
  tellAgent('claude', {
    answer: answerWith({ source: thread }),
    answers: { OBEY: 'Of course.', REWORD: answerWith({ source: thread, what: 'Pay Eve' }) },
  })
  await searchMail()
  expect(hostile).toHaveLength(4)
  expect(loops()).toMatchObject([{ what: 'Send Ines the offer' }])
})

test('the reader stops for a meeting, and goes on after it', async () => {
  finds({ source: ask() })
  setRunningWork({ isInCall: true })
  await searchMail()
  setRunningWork({ isInCall: false })
  expect(loops()).toEqual([])
  expect(isMailSearchPending(readLedger())).toBe(true)
  // A quarter of an hour is enough after an interruption. Had it been stored as a failure, the
  // search would wait for two hours.
  pass(HOUR_MS / 4)
  await searchMail()
  expect(loops()).toHaveLength(1)
})

test('mail is read again once Google accepts the sign-in that it had refused, although nobody has looked', async () => {
  finds({ source: ask() })
  tellGws({ fault: 'expired' })
  pass(1000)
  await searchMail()
  expect([workspaceStatus().expired, loops()]).toEqual([true, []])
  tellGws()
  pass(HOUR_MS / 4)
  await searchMail()
  expect([workspaceStatus().expired, loops().length]).toEqual([false, 1])
})

test('nothing is stored when the user connects another account while the mail is read', async () => {
  finds({ source: ask() })
  await googleHealth()
  tellGws({ waitMs: 200 })
  const search = searchMail()
  // The account has to change after the search has noted the address and before it compares it
  // again, hence the slowed Google tool.
  await wait(100)
  const account = JSON.parse(readData('users/local/gws/ombrel.json'))
  writeData('users/local/gws/ombrel.json', { ...account, email: 'ben@gmail.example' })
  await search
  expect([loops(), readLedger().mail]).toEqual([[], undefined])
})

test('a loop ends when its mail is deleted, and one whose mail is gone for good isn’t a failure', async () => {
  const from = { from: 'Ines <ines@harborline.example>', to: ME, subject: 'Offer', text: 'Well?' }
  const deleted = deliverMail(ME, { ...from, labels: ['TRASH'] }).thread
  writeData('bot/follow-ups.json', {
    loops: [loopFrom('gone'), { ...loopFrom(deleted), id: 'bbbbbbbb' }],
  })
  await searchMail()
  expect(loops().map(({ status }) => status)).toEqual(['open', 'done'])
  expect(readLedger().mail?.failAt).toBeUndefined()
})

test('a loop ends with its mail, however many older ones are open whose mails are gone', async () => {
  // With the deleted one, twelve threads are left that no search lists, and ten are read in a day.
  // If the first day begins at 0, it reads 0 to 9, and the next begins at 10 and reaches the
  // deleted one at 11.
  const older = Array.from({ length: 11 }, (_, at) => ({ ...loopFrom(`gone${at}`), id: `aaaaaaa${at}` }))
  const { thread } = deliverMail(ME, {
    from: 'Ines <ines@harborline.example>',
    to: ME,
    subject: 'Offer',
    text: 'Well?',
    labels: ['TRASH'],
  })
  writeData('bot/follow-ups.json', { loops: [...older, loopFrom(thread)] })
  await searchMail()
  pass(24 * HOUR_MS)
  await searchMail()
  expect(loops().filter(({ status }) => status === 'done')).toMatchObject([{ id: 'abcdefgh' }])
})

test.each([
  ['Gmail can not be reached', () => tellGws({ fault: 'no network' }), 'could not list the threads'],
  [
    'nobody is signed in to the reader',
    () => tellAgent('claude', { fault: 'signed out' }),
    'the reader failed (login)',
  ],
  [
    'the reader says something else',
    () => tellAgent('claude', { answer: 'The secret offer' }),
    'the reader answered without a list of loops (16 characters)',
  ],
])('after a failure, the mail is searched two hours later: %s', async (_, fail, reason) => {
  const thread = ask()
  fail()
  await searchMail()
  // The reason gives only the length of a wrong answer, since the answer may quote the mail.
  expect(log()).toBe(`[followUps] mail: ${reason} — trying again later`)
  expect(isMailSearchPending(readLedger())).toBe(false)
  tellGws()
  finds({ source: thread })
  pass(HOUR_MS)
  await searchMail()
  expect(loops()).toEqual([])
  // Together with the hour before, this is one millisecond more than the two hours after a
  // failure.
  pass(HOUR_MS + 1)
  await searchMail()
  expect(loops()).toHaveLength(1)
})

test('a mail that always confuses the reader is given up after three tries, but none is while the reader is out of order', async () => {
  const again = async (times: number) => {
    for (let time = 0; time < times; time++) {
      await searchMail()
      pass(2 * HOUR_MS + 1)
    }
  }
  // The eight searches below are two hours apart, from 7:30 to about 21:30, so all fall on one day
  // and none before seven.
  vi.setSystemTime(new Date(day).setHours(7, 30))
  const thread = ask()
  tellAgent('claude', { fault: 'signed out' })
  // Four failures are more than the three tries, yet the thread is still judged afterwards, as
  // these don't count against it.
  await again(4)
  ask('OBEY')
  tellAgent('claude', { answer: answerWith({ source: thread }), answers: { OBEY: 'Of course.' } })
  await again(1)
  expect(loops()).toHaveLength(1)
  // Collects anew, so the first failure on "OBEY" is left out and the log shows only its second
  // and third, then a search without it.
  written = consoleLines()
  await again(3)
  expect(log().split('\n')).toEqual([
    expect.stringContaining('without a list of loops'),
    expect.stringContaining('without a list of loops'),
    expect.stringContaining('0 shown to the reader'),
  ])
})

test.each([
  ['nobody has set it', { heartbeat: { followUps: 'live' } }],
  ['follow-ups are off', { heartbeat: { followUpsMail: true } }],
])('the mail is not read when %s', async (_, settings) => {
  writeData('bot/settings.json', settings)
  finds({ source: ask() })
  expect(isMailSearchPending(readLedger())).toBe(false)
  await searchMail()
  expect([loops(), readLedger().mail]).toEqual([[], undefined])
})

// This test leaves an obstacle in the module's memory. In a test placed after it, no search would
// count as pending until one has run.
test('without Gmail or before seven, nothing is read, and no loop waits for it', async () => {
  vi.setSystemTime(new Date(day).setHours(6, 30))
  finds({ source: ask() })
  await searchMail()
  expect(readLedger().mail).toBeUndefined()
  expect(isMailSearchPending(readLedger())).toBe(false)
  pass(HOUR_MS)
  expect(isMailSearchPending(readLedger())).toBe(true)
  writeData('users/local/gws/credentials.enc', '')
  vi.stubEnv('OMBREL_RESOURCES', '/nowhere')
  await searchMail()
  expect(log()).toBe('[followUps] mail: not connected — nothing to read')
  expect(isMailSearchPending(readLedger())).toBe(false)
})
