/*
 * Runs the report as a separate process on a home folder with a small log and ledger, and compares
 * the printed text with what is expected. A child process is needed because the script does its
 * work as soon as it loads, from its command-line arguments. The first test writes both data
 * files, with times counted from today so that they stay within the reported week. The second runs
 * without files, so it relies on a home folder in which those of the first are absent.
 */
import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { atLocal, dayOf, shiftDay } from '../src/shared/dates/days.ts'
import { useFreshHome } from '../src/testing/fresh-home.ts'
import { openLoop } from '../src/testing/open-loop.ts'
import { writeData } from '../src/testing/stored-meeting.ts'

useFreshHome()

const SCRIPT = join(import.meta.dirname, 'follow-ups-report.ts')
/**
 * HOME names a folder without data here, so the output is only right if the script takes the home
 * folder from its second argument. A script that exits with an error rejects the promise and fails
 * the test.
 */
const report = async (...args: string[]) =>
  (
    await promisify(execFile)(process.execPath, [SCRIPT, ...args], {
      env: { ...process.env, HOME: '/nowhere' },
    })
  ).stdout

test('the report tells what was found and said, and what comes next', async () => {
  const yesterday = shiftDay(dayOf(Date.now()), -1)
  const at = atLocal(yesterday, 10 * 60)
  const later = shiftDay(yesterday, 30)
  const item = { what: 'Send Lena the contract', origin: 'inferred', slot: 'first', lastCall: true }
  // The mail entry names a loop by its id, which has to come out as "Answer Ines" from the ledger.
  // The 'day' entry found nothing and the last kind is unknown, so neither may print a line.
  const log = [
    { kind: 'mined', source: 'meeting', created: ['Send Lena the contract'], updated: 1, closed: ['Old'] },
    { kind: 'mined', source: 'mail', created: ['mailloop'], closed: [] },
    { kind: 'mined', source: 'day', created: [], updated: 0, closed: [] },
    { kind: 'would-raise', solo: true, held: 2, message: 'One.\nTwo.', items: [item] },
    { kind: 'answer', action: 'done', whats: ['Call Jo', 'Pay'] },
    { kind: 'of-a-later-version' },
  ]
  const lines = log.map((fields) => JSON.stringify({ at: new Date(at).toISOString(), ...fields }))
  // 9e9 ms are about 104 days, far outside the 7 asked for. If this entry slipped through, the
  // totals would say "held back: 1".
  const tooOld = JSON.stringify({ at: new Date(at - 9e9).toISOString(), kind: 'held', reason: 'x', due: 1 })
  writeData('eval/follow-ups.jsonl', [tooOld, '{"cut off', ...lines].join('\n'))
  const unimportant = { origin: 'inferred', stakes: 1, confidence: 0.5 } as const
  // As the only raise is a shadow one, the ledger has to be "counted as shadow".
  const raise = { at, day: yesterday, slot: 'first', channel: 'note', shadow: true } as const
  const loops = [
    openLoop(`${yesterday}T09:00`, { id: 'aaaaaaaa', what: 'Buy a plant', ...unimportant }),
    openLoop(`${yesterday}T09:00`, { id: 'mailloop', what: 'Answer Ines', raises: [raise] }),
    openLoop(`${yesterday}T09:00`, {
      id: 'bbbbbbbb',
      what: 'Renew',
      due: later,
      snoozedUntil: atLocal(later),
    }),
    openLoop(`${yesterday}T09:00`, { id: 'cccccccc', status: 'done', closedAt: at }),
  ]
  writeData('bot/follow-ups.json', { loops })

  const printed = await report('7', homedir())
  // The text stops after "next: ", so the time planned for "Answer Ines" isn't checked.
  expect(printed).toContain(`
── ${yesterday} ──────────────────────────────────────────────────
10:00  read a meeting: 1 new, 1 updated, 1 closed
         + Send Lena the contract
         ✓ Old
10:00  read the mail: 1 new
         + Answer Ines
10:00  WOULD HAVE SAID (on its own, clock-bound) — 2 more held:
         │ One.
         │ Two.
         · first · not asked for · last call — Send Lena the contract
10:00  the user answered "done": Call Jo · Pay

── totals ─────────────────────────────────────────────────────
loops found: 2 · notes: 1 on 1 day (1 lines) · closed by a check: 0 · held back: 0
answers: 1 (done 1)

── ledger ─────────────────────────────────────────────────────
open 3 · done 1

open (counted as shadow; meetings on the calendar can bring one forward):
  Answer Ines
      mine · stakes 2 · said 1× unanswered
      next: `)
  expect(printed).toContain(`
  Renew
      mine · stakes 2 · due ${later} · said 0× unanswered
      next: ${later} 00:00 · later:${atLocal(later)}
  Buy a plant
      mine · not asked for · stakes 1 · said 0× unanswered
      next: never on its own (kept for when asked)
`)
})

test('without any files, the report says so', async () => {
  expect(await report('1', homedir())).toBe(`Follow-ups — last 1 day
(no log yet at ${homedir()}/.ombrel/eval/follow-ups.jsonl)

── totals ─────────────────────────────────────────────────────
loops found: 0 · notes: 0 on 0 days (0 lines) · closed by a check: 0 · held back: 0
answers: 0

(no ledger at ${homedir()}/.ombrel/bot/follow-ups.json)
`)
})
