// `npm run follow-ups-report` tells day by day which open loops Ombrel has found and brought up in the last week, or would have
// brought up in shadow mode, and when it will bring up the others. `npm run follow-ups-report -- 30 /home/lena` looks at 30 days
// of another home folder. It changes nothing.

import { existsSync } from 'node:fs'
import { readLedger } from '../src/main/followups/ledger.ts'
import type { FollowUpLoop } from '../src/main/followups/loop.ts'
import { countUnansweredDays, gradeLoop } from '../src/main/followups/raising/assess-loop.ts'
import { type PlanContext, planContext } from '../src/main/followups/raising/plan-context.ts'
import { planRaise } from '../src/main/followups/raising/raise-plan.ts'
import { dataPath } from '../src/main/foundation/data-folder.ts'
import { readText } from '../src/main/foundation/read-text.ts'
import { counted } from '../src/shared/counts.ts'
import { timeOfDay } from '../src/shared/dates/day-labels.ts'
import { dayOf } from '../src/shared/dates/days.ts'
import { list, number, parsedJson, record, text } from '../src/shared/untrusted.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const USUAL_DAYS = 7
/**
 * Two more than the five characters of a time such as "10:00" and the two spaces after it, so
 * further lines are indented below the first one's text.
 */
const MARGIN = ' '.repeat(9)

type Fields = Record<string, unknown>
/**
 * `at` is the parsed time in milliseconds. The fields come from a file and are unchecked, so each
 * use has to convert them or bear with any value.
 */
interface Entry {
  at: number
  fields: Fields
}

const [, , wantedDays, home] = process.argv
// This has to come before the calls below that work out paths. The imports have already run by
// now, so it can't affect anything they computed while loading.
if (home) process.env.HOME = home
/**
 * No number, a word or 0 gives the usual 7 days. A negative number such as -3 is raised to 0 and
 * then becomes 1.
 */
const days = Math.max(Number(wantedDays) || USUAL_DAYS, 0) || 1

const say = (...lines: string[]) => console.log(lines.join('\n'))
const rule = (title: string, length: number) => say('', `── ${title} ${'─'.repeat(length)}`)
const strings = (value: unknown) => list(value).map(String)
const clock = (at: number) => timeOfDay(new Date(at))

const ledgerPath = dataPath('bot', 'follow-ups.json')
/**
 * Read before any entry is printed, because `wordsOf` looks up the loops for entries that name
 * them by id.
 */
const { loops, ...ledger } = readLedger()
/**
 * This also prints the heading of the report, so nothing may be printed before it.
 */
const entries = readLog()
// The groups keep the order in which their days first appear, so the days only ascend because
// `readLog` has sorted the entries.
for (const [day, ofDay] of Map.groupBy(entries, ({ at }) => dayOf(at))) {
  rule(day, 50)
  for (const { at, fields } of ofDay) {
    const [first, ...others] = linesOf(fields)
    if (first) say(`${clock(at)}  ${first}`, ...others)
  }
}
sayTotals()
if (existsSync(ledgerPath)) sayLedger()
else say('', `(no ledger at ${ledgerPath})`)

/** Returns the entries of these days. A log that has grown too long goes on in a new file. */
function readLog(): Entry[] {
  say(`Follow-ups — last ${counted(days, 'day')}`)
  const path = dataPath('eval', 'follow-ups.jsonl')
  if (!existsSync(path)) say(`(no log yet at ${path})`)
  // Counts back full 24-hour spans from now, not calendar days. With 1 day at 15:00, entries since
  // 15:00 yesterday count, so the report can show two dates.
  const since = Date.now() - days * DAY_MS
  // The file ending in ".1" goes first. Sorting compares only the days and keeps the order of
  // equal ones, so within a day the entries stay as they were logged. A line without a valid time
  // gets NaN, which fails the comparison with `since` and drops out.
  return `${readText(`${path}.1`)}\n${readText(path)}`
    .split('\n')
    .map((line) => record(parsedJson(line)))
    .map((fields) => ({ at: Date.parse(text(fields.at)), fields }))
    .filter(({ at }) => at >= since)
    .sort((one, other) => dayOf(one.at).localeCompare(dayOf(other.at)))
}

/** Returns what to print for an entry of the log; nothing if it isn't worth a line. */
function linesOf(fields: Fields): string[] {
  const { kind, what, why, note, due, action } = fields
  const ids = list(fields.ids).length
  const whats = strings(fields.whats).join(' · ')
  switch (kind) {
    case 'mined':
      return linesOfSearch(fields)
    case 'raised':
    case 'would-raise':
      return linesOfMessage(fields)
    case 'closed-by-check':
      return [`closed by the check (${fields.state}): ${what}${note ? ` — ${note}` : ''}`]
    case 'unsaid':
      return [`left out of the message, not counted: ${whats}`]
    case 'silent':
      return [`due, but the turn found nothing worth a line (${ids})`]
    case 'held':
      // Here `due` is a number of loops, unlike the date of the same name in a loop of the ledger.
      return [`held back: ${fields.reason} (${due} due)`]
    case 'answer':
      return [`the user answered "${action}": ${whats}`]
    case 'added':
      return [`added in chat: ${what}`]
    case 'parked':
      return [`parked: ${what} — ${why}`]
    case 'mention':
      return [`another message named ${ids} of them`]
    default:
      return []
  }
}

function linesOfSearch({ source, failed, ...fields }: Fields): string[] {
  if (failed) return [`could not read the mail: ${failed}`]
  const [created, closed] = [fields.created, fields.closed].map((found) => strings(found).map(wordsOf))
  const updated = number(fields.updated)
  // A search that changed nothing gets no line, though it remains among the entries.
  if (created!.length + closed!.length + updated === 0) return []
  const read = { day: 'the day', mail: 'the mail' }[text(source)] ?? 'a meeting'
  // The number of new loops is given even if it is 0, as in "read the day: 0 new, 2 updated". The
  // other parts become `false` at zero and are filtered out.
  const parts = [
    `read ${read}: ${created!.length} new`,
    updated > 0 && `${updated} updated`,
    closed!.length > 0 && `${closed!.length} closed`,
  ]
  return [
    parts.filter(Boolean).join(', '),
    ...created!.map((what) => `${MARGIN}+ ${what}`),
    ...closed!.map((what) => `${MARGIN}✓ ${what}`),
  ]
}

/** The log has no words of mails. It names loops from there by their ids. */
function wordsOf(found: string): string {
  // Words that match no id are returned as they are, which is how the loops from meetings get
  // through. An id that the ledger doesn't have is printed itself.
  return loops.find(({ id }) => id === found)?.what ?? found
}

function linesOfMessage({ kind, solo, held, message, items }: Fields): string[] {
  const said = kind === 'raised' ? 'SAID' : 'WOULD HAVE SAID'
  const more = number(held) > 0 ? ` — ${held} more held` : ''
  return [
    `${said}${solo ? ' (on its own, clock-bound)' : ''}${more}:`,
    ...text(message)
      .split('\n')
      .map((line) => `${MARGIN}│ ${line}`),
    ...list(items)
      .map(record)
      .map(({ slot, origin, lastCall, what }) => {
        const marks = `${origin === 'inferred' ? ' · not asked for' : ''}${lastCall ? ' · last call' : ''}`
        return `${MARGIN}· ${slot}${marks} — ${what}`
      }),
  ]
}

function sayTotals(): void {
  const ofKind = (...kinds: string[]) => entries.filter(({ fields }) => kinds.includes(text(fields.kind)))
  // Adds up the lengths of a list field over the entries: two searches that created 1 loop each
  // give 2.
  const sum = (of: Entry[], field: string) =>
    of.reduce((total, { fields }) => total + list(fields[field]).length, 0)
  // Notes of shadow mode count like those really sent.
  const notes = ofKind('raised', 'would-raise')
  const noteDays = new Set(notes.map(({ at }) => dayOf(at))).size
  const answers = ofKind('answer')
  const actions = [...Map.groupBy(answers, ({ fields }) => fields.action)]
  const byAction = actions.map(([action, given]) => `${action} ${given.length}`).join(', ')
  rule('totals', 53)
  say(
    [
      `loops found: ${sum(ofKind('mined'), 'created')}`,
      `notes: ${notes.length} on ${counted(noteDays, 'day')} (${sum(notes, 'items')} lines)`,
      `closed by a check: ${ofKind('closed-by-check').length}`,
      `held back: ${ofKind('held').length}`,
    ].join(' · '),
    `answers: ${answers.length}${byAction && ` (${byAction})`}`,
  )
}

function sayLedger(): void {
  rule('ledger', 53)
  const byStatus = [...Map.groupBy(loops, ({ status }) => status)]
  // Without any loops the joined text is an empty string, so "empty" is printed instead.
  say(byStatus.map(([status, those]) => `${status} ${those.length}`).join(' · ') || 'empty')

  // The report doesn't read the settings, which may have changed since.
  const isLive = loops.some(({ raises }) =>
    raises.some(({ channel, shadow }) => channel === 'note' && !shadow),
  )
  // The mode is set last so that it replaces one from `planContext`. It also decides what `tagsOf`
  // counts as unanswered.
  const context: PlanContext = { ...planContext({ ...ledger, loops }), mode: isLive ? 'live' : 'shadow' }
  // Loops without a plan sort as Infinity and come last. Two of them give Infinity - Infinity,
  // which is NaN, and `|| 0` turns that into a tie that keeps their order in the ledger.
  const open = loops
    .filter(({ status }) => status === 'open')
    .map((loop) => ({ loop, plan: planRaise(loop, context) }))
    .sort((one, other) => (one.plan?.at ?? Infinity) - (other.plan?.at ?? Infinity) || 0)
  if (open.length === 0) return
  say('', `open (counted as ${context.mode}; meetings on the calendar can bring one forward):`)
  for (const { loop, plan } of open) {
    const next = plan
      ? `${dayOf(plan.at)} ${clock(plan.at)} · ${plan.slot}${plan.lastCall ? ' · last call' : ''}`
      : whyNever(loop, context)
    say(`  ${loop.what}`, `      ${tagsOf(loop, context)}`, `      next: ${next}`)
  }
}

/**
 * Called only for loops without a plan. The grade, which takes in what `drops` holds for the
 * loop's kind, tells those that are kept until asked for from those that have no further raise
 * ahead.
 */
function whyNever(loop: FollowUpLoop, { drops }: PlanContext): string {
  return gradeLoop(loop, drops?.[loop.kind]) === 'passive'
    ? 'never on its own (kept for when asked)'
    : 'nothing more planned'
}

function tagsOf(loop: FollowUpLoop, { mode }: PlanContext): string {
  const { kind, origin, stakes, due, dueTime } = loop
  // Parts that don't apply are false or empty and get filtered out. The time of day appears only
  // together with a due date.
  return [
    kind,
    origin === 'inferred' && 'not asked for',
    `stakes ${stakes}`,
    due && `due ${due}${dueTime ? ` ${dueTime}` : ''}`,
    `said ${countUnansweredDays(loop, mode)}× unanswered`,
  ]
    .filter(Boolean)
    .join(' · ')
}
