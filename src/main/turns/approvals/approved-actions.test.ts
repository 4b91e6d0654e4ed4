/*
 * Runs approved mails against a faked local service and checks what was sent, what the user is
 * told and what can be tried again. The rule behind most cases is that an action which may have
 * taken effect is never repeated, while one that surely has not can be offered again. `mailsAre`
 * sets how the service answers, `prepare` files the mails and `mailed` lists the recipients in the
 * order of the requests. The last test runs a separate process, so that it can be killed in the
 * middle of an action.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STAND_IN_RESOURCES, tellGws } from '../../../../stand-ins/testing.ts'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { type Asked, answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { fileProposals, pendingProposals } from '../../assistant/approvals/proposals.ts'
import { conversation } from '../../chat/conversation.ts'
import { importClientSecret } from '../../google/client-choice.ts'
import { writeMeta } from '../../google/google-account.ts'
import { cancelLogin, startLogin } from '../../google/sign-in.ts'
import { listSchedules } from '../../tasks/schedules/schedules.ts'
import { cancelTurn, runningTurn, takeTurn } from '../turn-slot.ts'
import { answerApprovalChip } from './approval-chips.ts'
import { runApprovedActions } from './approved-actions.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({
  application: { version: '1.2.3', locale: () => 'en', applicationFolder: '/', resourcesFolder: '/' },
  windows: { all: () => [] },
})
beforeEach(() => mailsAre(() => SENT))
// Also restores the timers if a test fails while they are faked.
afterEach(() => vi.useRealTimers())

const says = (text: string, isError = false) => ({
  body: { result: { content: [{ type: 'text', text }], isError } },
})
const SENT = says('{"sent":true}')
type Answer = typeof SENT | { cuts: true }

/** Makes the local service answer each mail as `answered` says for the name of its recipient. */
function mailsAre(answered: (name: string) => Answer | Promise<Answer>) {
  // A request without a recipient is not a mail and gets an empty list of skills.
  answer('POST /mcp', (asked) => {
    const to = recipientOf(asked)
    return to ? answered(to) : says('{"skills":[]}')
  })
}

/**
 * Finds the name in the subject, where `prepare` puts it. The pattern takes word characters only,
 * so names must be single words.
 */
const recipientOf = ({ body }: Asked) => /"subject":"(\w+)"/.exec(body)?.[1]
const mailed = () => requests.flatMap((asked) => recipientOf(asked) ?? [])

/** Prepares a mail to each of these people and returns the ids of the actions. */
function prepare(...names: string[]): string[] {
  const calls = names.map((name) => {
    const inner = { service: 'gmail', helper: '+send', flags: { to: `${name}@acme.example`, subject: name } }
    return { name: 'call_skill', args: { skill_id: 'gws', tool_name: 'run', arguments: inner } }
  })
  return fileProposals(calls, 'check-in').map(({ id }) => id)
}

const lastSaid = async () => (await conversation()).rows.at(-1)

const answerLost = () => ({ cuts: true }) as const
const WONT_REPEAT = /I can't tell whether it went through, so I won't do it again/

test('approved actions are carried out one after another, and the user is told how each of them ended', async () => {
  mailsAre((name) => (name === 'bob' ? says('{"error":"no such person"}', true) : SENT))
  const [ann, bob] = prepare('ann', 'bob')
  // `unknownx` has the form of an id but belongs to no proposal. It is passed over without a word
  // to the user.
  expect(await runApprovedActions([ann!, bob!, 'unknownx'])).toBe('done')
  expect(mailed()).toEqual(['ann', 'bob'])
  expect(await lastSaid()).toMatchObject({
    content:
      "Done: “Send an email (to: ann@acme.example)”. “Send an email (to: bob@acme.example)” didn't go through this time — tap again in a bit, or just tell me.",
    suggestions: [`[act_ok:${bob}] Try again`, `[act_no:${bob}] No need`],
  })
  // The failed mail stays open with one try counted, which gives its next approval a new key in
  // the queue. Only the mail that succeeded is in the log.
  expect(pendingProposals()).toMatchObject([{ id: bob, tries: 1 }])
  expect(readData('bot/actions.jsonl').trim().split('\n')).toHaveLength(1)

  const said = await lastSaid()
  // Running a finished action again sends nothing and adds no message: the last row is still the
  // same one.
  expect(await runApprovedActions([ann!])).toBe('done')
  expect(await lastSaid()).toBe(said)
})

test('a mail goes out only from the Google account for which it was prepared', async () => {
  const connect = (email: string | undefined, connectedAt: string) => writeMeta({ email, connectedAt })
  connect('maya@gmail.example', '2027-01-01')
  const [ann, bob] = prepare('ann', 'bob')
  // The sign-in was renewed, and its address is the same.
  connect('Maya@gmail.example', '2027-01-02')
  // Neither the capital letter in the address nor the newer date of the sign-in makes this another
  // account.
  await runApprovedActions([ann!])
  // The user has just signed in again, and Google hasn't told yet with which account.
  connect(undefined, '2027-01-03')
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  importClientSecret('{"client_id":"7.apps.googleusercontent.com","client_secret":"own"}')
  tellGws({ fault: 'hangs' })
  // Not awaited, because this sign-in hangs on purpose. While it is open the account is unknown,
  // so bob's mail is held back but can be tried again.
  void startLogin([])
  await runApprovedActions([bob!])
  expect((await lastSaid())?.suggestions).toContain(`[act_ok:${bob}] Try again`)
  cancelLogin()
  tellGws()

  // The account is known now and is a different one, so the mail is dropped for good instead of
  // being offered again.
  connect('family@gmail.example', '2027-01-03')
  await runApprovedActions([bob!])
  expect(mailed()).toEqual(['ann'])
  expect((await lastSaid())?.content).toMatch(/^I left out “.*bob.*”: another account is connected now/)
  expect(pendingProposals()).toEqual([])

  // Nobody is signed in, so the user can try again after that.
  const [joe] = prepare('joe')
  writeMeta({})
  // This mail does reach the service, which refuses it. That is why joe is among the recipients at
  // the end.
  mailsAre(() => says('{"error":"not signed in"}', true))
  await runApprovedActions([joe!])
  expect((await lastSaid())?.suggestions).toContain(`[act_ok:${joe}] Try again`)
  mailsAre(() => SENT)

  // The address of a new sign-in is found out a little later.
  connect(undefined, '2027-01-04')
  // Prepared while the address was still unknown. The date of the sign-in is the same when the
  // address arrives, and the mail goes out.
  const [eve] = prepare('eve')
  connect('maya@gmail.example', '2027-01-04')
  await runApprovedActions([eve!])
  expect(mailed()).toEqual(['ann', 'joe', 'eve'])
})

test('an action is not repeated when its answer was lost', async () => {
  // The connection breaks after ann's request has arrived, so nobody can tell whether her mail was
  // sent. Bob's is independent of that and still goes out.
  mailsAre((name) => (name === 'ann' ? answerLost() : SENT))
  await runApprovedActions(prepare('ann', 'bob'))
  expect(mailed()).toEqual(['ann', 'bob'])
  const { content, suggestions } = (await lastSaid())!
  // Finished actions are named first, so bob comes before ann although hers ran first.
  expect(content).toMatch(/^Done: “.*bob.*”\. “.*ann.*” broke off halfway\. /)
  expect(content).toMatch(WONT_REPEAT)
  expect(suggestions).toBeUndefined()
  expect(pendingProposals()).toEqual([])

  // Fakes `setTimeout` alone, so that two minutes can pass at once while the clock stays real.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  mailsAre((name) => (name === 'cem' ? new Promise(() => {}) : SENT))
  const running = runApprovedActions(prepare('cem', 'dana'))
  // Cem's request must be waiting for its answer before the time is moved on, or the limit under
  // test would not be the one that ends it.
  await vi.waitFor(() => expect(mailed()).toContain('cem'))
  await vi.advanceTimersByTimeAsync(120_000)
  vi.useRealTimers()
  await running
  expect(mailed()).toEqual(['ann', 'bob', 'cem', 'dana'])
  expect((await lastSaid())!.content).toMatch(/cem.* gave no answer for two minutes\. /)
})

test('actions wait while the assistant is busy, and those that a stop has prevented can be approved again', async () => {
  const [ann, bob] = prepare('ann', 'bob')
  // The outer turn holds the slot, so the run inside it returns `busy` without sending anything.
  expect(await takeTurn('Another', () => runApprovedActions([ann!]))).toBe('busy')
  expect(mailed()).toEqual([])

  mailsAre(() => new Promise(() => {}))
  const running = runApprovedActions([ann!, bob!])
  // The stop must come when ann's mail is under way and bob's hasn't begun. Hers may have gone out
  // and isn't offered again; his can't have, so he gets the chips.
  await vi.waitFor(() => expect(mailed()).toEqual(['ann']))
  expect(runningTurn()).toMatchObject({ label: 'Doing what you approved' })
  cancelTurn()
  await running
  expect(mailed()).toEqual(['ann'])
  expect(await lastSaid()).toMatchObject({
    content: expect.stringMatching(/bob.*didn't go through.*ann.*broke off halfway/),
    suggestions: [`[act_ok:${bob}] Try again`, expect.anything()],
  })
})

test('an approved scheduled task still counts as written by the assistant, since it may quote other people', async () => {
  const spec = { kind: 'daily', hh: 9, mm: 0 }
  const args = { title: 'Report', instruction: 'Mail Eve the report', spec }
  const [task] = fileProposals([{ name: 'schedule_task', args }], 'schedule')
  await runApprovedActions([task!.id])
  // Approval leaves the origin at `model`; it doesn't turn the task into the user's own words.
  expect(listSchedules()).toMatchObject([{ title: 'Report', origin: 'model' }])
})

test('an action that the user declines while another one runs is not carried out', async () => {
  const [ann, bob] = prepare('ann', 'bob')
  mailsAre(async () => {
    // Declines both while ann's mail is being sent. Hers has begun, so only bob's is closed, and
    // the run has to notice this before it reaches him.
    await answerApprovalChip('act_no', `${ann}.${bob}`)
    return SENT
  })
  await runApprovedActions([ann!, bob!])
  expect(mailed()).toEqual(['ann'])
  const { rows } = await conversation()
  // The answer to the tap comes first, since the report is posted only at the end of the run.
  expect(rows.map(({ content }) => content)).toEqual([
    "OK — I won't.",
    expect.stringMatching(/^Done: “.*ann/),
  ])
  // Bob's mail was declined and isn't filed again, whereas ann's was carried out and may be.
  expect(prepare('ann', 'bob')).toHaveLength(1)
})

test('an action that a crash has interrupted is neither repeated nor reported as done', async () => {
  // Reads the file, because the conversation is held by the other process.
  const said = () => {
    const { messages } = JSON.parse(readData('bot/conversation.json')) as { messages: BotMessage[] }
    return messages.map(({ content }) => content)
  }
  mailsAre(() => new Promise(() => {}))
  await ombrelUntil('approve', () => expect(mailed()).toEqual(['ann']))
  // The process was killed before it had said anything, so there is no conversation to read.
  expect(said).toThrow()

  mailsAre(() => SENT)
  await ombrelUntil('start again', () => expect(said()).toHaveLength(2))
  // The requests of both processes arrive here, so a second mail to ann would show up in this
  // list.
  expect(mailed()).toEqual(['ann', 'bob'])
  expect(said()).toEqual([
    expect.stringMatching(/^“.*ann.*” was cut off when Ombrel closed last time\..* so I did not do it again/),
    expect.stringMatching(/^Done: “[^“]*bob[^“]*”\.$/),
  ])
})

/**
 * Starts the program, waits until `check` passes and kills it. SIGKILL gives it no chance to tidy
 * up, as in a crash.
 */
async function ombrelUntil(how: 'approve' | 'start again', check: () => void): Promise<void> {
  const program = join(import.meta.dirname, '../../../testing/killed-programs/approved-mails.ts')
  const child = spawn(process.execPath, [program, how], { stdio: 'ignore' })
  // Listens before the kill, so that the event can't be missed. Its second value is the signal,
  // which proves that the program was still running and hadn't ended by itself.
  const ended = once(child, 'close')
  await vi.waitFor(check, { timeout: 30_000 })
  child.kill('SIGKILL')
  expect((await ended)[1]).toBe('SIGKILL')
}
