// Fills a home folder with the meetings of a few years, which are the same each time.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const DAY_MS = 24 * 60 * 60 * 1000
/**
 * Months count from zero, so this is 30 September. A fixed day keeps the ids the same each time.
 */
const NEWEST_DAY = Date.UTC(2026, 8, 30)
const MEETINGS_A_DAY = 4
const PEOPLE = ['Priya Nair', 'Tomás Herrera', 'Lena Vogel', '王小明', 'Sam Okafor']
const SUBJECTS = [
  'Design sync',
  'Warehouse weekly',
  'Interview',
  'Budget review',
  '季度规划',
  'Customer call',
]
const SENTENCES = [
  'I think we should move the beta by a week, since the importer still drops the last column.',
  'Okay, then I will write to the warehouse today and ask for the new numbers.',
  'Can we agree on who owns the migration before we talk about dates?',
  'The second quote was lower, but it does not include the training.',
  '下周三之前把合同发给法务，周五我们再对一次。',
  'Nobody has looked at the support queue since Monday.',
]

interface MeetingOptions {
  /** Returns when a meeting began, in milliseconds. */
  startOf?(number: number): number
  wiki?: string
  /** Returns what somebody says in a meeting when it is their turn. */
  say?(number: number, turn: number): string
  /** Without this, every tenth meeting has no summary, which Ombrel then writes. */
  haveAllSummaries?: boolean
}

/** Writes `count` meetings under `<home>/.ombrel` and returns their ids, the newest first. */
export function makeMeetings(home: string, count: number, options: MeetingOptions = {}): string[] {
  // The ids are in the order of the numbers, so they are only the newest first if `startOf`
  // returns earlier times for higher numbers.
  return Array.from({ length: count }, (_, number) => makeMeeting(home, number, options))
}

/**
 * Counts back from the last meeting of the newest day, in UTC: number 0 begins at 15:00, number 3
 * at 9:00, and number 4 at 15:00 on the day before.
 */
function usualStart(number: number): number {
  const hour = 9 + 2 * (MEETINGS_A_DAY - 1 - (number % MEETINGS_A_DAY))
  return NEWEST_DAY - Math.floor(number / MEETINGS_A_DAY) * DAY_MS + hour * 60 * 60 * 1000
}

/**
 * The id comes from the start in whole seconds. Two meetings that begin in the same second would
 * share a folder, and the later one would overwrite the earlier.
 */
function makeMeeting(
  home: string,
  number: number,
  { startOf = usualStart, wiki = 'work', say, haveAllSummaries }: MeetingOptions,
): string {
  const start = startOf(number)
  // Between 60 and 359, such as 97 for number 1.
  const utterances = 60 + ((number * 37) % 300)
  const startedAt = new Date(start).toISOString()
  // The slash makes a folder for each day, as in "2026-09-30/15-00-00_meeting" for number 0.
  const id = `${startedAt.slice(0, 10)}/${startedAt.slice(11, 19).replaceAll(':', '-')}_meeting`
  const folder = join(home, '.ombrel', 'data', 'note-taking', id)
  const write = (name: string, content: unknown) =>
    writeFileSync(
      join(folder, name),
      typeof content === 'string' ? content : JSON.stringify(content, null, 2),
    )

  mkdirSync(folder, { recursive: true })
  // The end fits the transcript, where a block begins every ten seconds: 97 utterances take 970
  // seconds.
  write('session.json', {
    title: `${pick(SUBJECTS, number)} ${number}`,
    started_at: startedAt,
    ended_at: new Date(start + utterances * 10_000).toISOString(),
    status: 'closed',
    ended_reason: 'stop_requested_0s',
    language: 'en',
    wiki,
    participants: [pick(PEOPLE, number), pick(PEOPLE, number + 1)],
  })
  // If `say` is undefined, the default of `transcript` applies.
  write('transcript.md', transcript(number, utterances, say))
  if (haveAllSummaries || number % 10 !== 9) write('finalize.json', summary(number))
  if (number % 3 === 0) write('invite.json', invite(number))
  return id
}

/** Returns the transcript of a meeting in the form in which the local service writes it. */
export function transcript(number: number, utterances: number, say = usualWords): string {
  const blocks = Array.from({ length: utterances }, (_, at) => {
    const channel = (number + at) % 3 === 0 ? 'mic' : 'system'
    // A block lasts nine seconds, with one second until the next: block 7 is "01:10 – 01:19".
    return `## ${channel}  _(${clock(at * 10)} – ${clock(at * 10 + 9)})_\n\n${say(number, at)}\n\n`
  })
  return blocks.join('')
}

function usualWords(number: number, at: number): string {
  // The second index runs backwards through the six sentences, so a turn never has the same
  // sentence twice. The pairs repeat after six turns.
  return `${pick(SENTENCES, number + at)} ${pick(SENTENCES, number + at * 5 + 1)}`
}

function summary(number: number) {
  const points = Array.from(
    { length: 12 },
    (_, at) => `- ${pick(SENTENCES, number + at)} [@${clock(at * 60)}]`,
  )
  return {
    source: 'deepseek',
    summary: `## Key Discussion Points\n${points.join('\n')}\n\n## Decisions\n- ${pick(SENTENCES, number)}`,
    actionItems: [`${pick(PEOPLE, number)} sends the new numbers`, 'Agree on the date of the migration'],
    waitingOn: [],
    followUps: ['Ask how the training went'],
    remember: [],
  }
}

function invite(number: number) {
  // The first person is always the user, and all five are invited, although the session names only
  // two participants.
  const invitees = PEOPLE.map((name, at) => ({ name, email: `person${at}@example.com`, self: at === 0 }))
  return { title: pick(SUBJECTS, number), invitees }
}

function clock(seconds: number): string {
  // Minutes go on beyond 59, since there are no hours: 6000 seconds are "100:00".
  const [minutes, rest] = [Math.floor(seconds / 60), seconds % 60]
  return [minutes, rest].map((part) => String(part).padStart(2, '0')).join(':')
}

/**
 * Starts again after the last item: 7 picks the second of six. The number must be whole and not
 * negative, or the result is undefined despite the type.
 */
function pick<Item>(items: Item[], number: number): Item {
  return items[number % items.length]!
}
