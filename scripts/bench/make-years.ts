// Fills a home folder with what a busy person has after three years, or after one month:
// node scripts/bench/make-years.ts <home> [years|month]
//
// Each is made once, which takes up to a minute, and copied from then on until something changes that it is made with.
// To use Ombrel there, name the model hub to which the vectors of the pages belong; nothing has to serve there:
// HOME=<home> OMBREL_MODEL_HUB_URL=http://127.0.0.1:8791 npm start

import { execFileSync } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BotMessage } from '../../src/shared/contract/chat.ts'
import type { DictationHistoryEntry } from '../../src/shared/contract/dictation.ts'
import type { Todo } from '../../src/shared/contract/todos.ts'
import { HUB_PORT, hubEnvironment } from '../../stand-ins/model-hub.ts'
import { makeMeetings } from './make-meetings.ts'
import { makePages } from './make-pages.ts'
import { makeProse } from './make-prose.ts'
import { makeMemories } from './many-memories.ts'

/** How long Ombrel has been used. */
export type Use = 'month' | 'years'

/** Three thousand pages more are those of the meetings. */
const AFTER_THREE_YEARS = { meetings: 3000, pages: 7000, memories: 2000, todos: 1000, dictations: 30_000 }
/** As many as the chat keeps: a month has more. */
const MESSAGES = 500
const SHARE: Record<Use, number> = { month: 1 / 36, years: 1 }

const HOUR_MS = 60 * 60 * 1000
const DAY_MS = 24 * HOUR_MS
const THREE_YEARS_MS = 3 * 365 * DAY_MS
const WORKDAYS_A_WEEK = 5
const MEETINGS_A_DAY = 4

const LONGEST_PAGE_CHARS = 15_000
const TURN_CHARS = 180
const FOLDERS = [
  ...Array<string>(9).fill('raw/doc'),
  ...Array<string>(8).fill('wiki'),
  'raw/journal',
  'wiki/people',
  'wiki/projects',
]

const KEPT = join(tmpdir(), 'ombrel-bench-homes')
const root = join(import.meta.dirname, '..', '..')
/** Whatever changes there makes other files or other vectors. */
const MAKERS = [
  ...[
    'make-years',
    'make-meetings',
    'make-pages',
    'make-prose',
    'many-memories',
    'index-home',
    'page-texts',
  ].map((name) => `scripts/bench/${name}.ts`),
  'src/main/search/chunks.ts',
  ...readdirSync(join(root, 'src/main/search/meaning')).map((name) => `src/main/search/meaning/${name}`),
]

/** The vectors belong to the models of this hub: with another one, Ombrel makes all of them anew. */
export const YEARS_ENVIRONMENT = hubEnvironment(`http://127.0.0.1:${HUB_PORT}`)

export function makeYears(home: string, use: Use): void {
  const kept = keptHome(use)
  const now = new Date()
  utimesSync(kept, now, now)
  cpSync(kept, home, { recursive: true, preserveTimestamps: true })
}

function keptHome(use: Use): string {
  const hash = createHash('sha1').update(new Date().toISOString().slice(0, 10))
  for (const path of MAKERS) hash.update(readFileSync(join(root, path)))
  const kept = join(KEPT, `${use}-${hash.digest('hex').slice(0, 12)}`)
  if (existsSync(kept)) return kept
  forgetUnused()
  const unfinished = join(KEPT, `making-${randomUUID()}`)
  try {
    fill(unfinished, use)
    renameSync(unfinished, kept)
  } finally {
    rmSync(unfinished, { recursive: true, force: true })
  }
  return kept
}

/** The days in a home count from the day on which it was made. */
function forgetUnused(): void {
  mkdirSync(KEPT, { recursive: true })
  for (const name of readdirSync(KEPT)) {
    const path = join(KEPT, name)
    if (Date.now() - statSync(path).mtimeMs > DAY_MS) rmSync(path, { recursive: true, force: true })
  }
}

function fill(home: string, use: Use): void {
  const counts = Object.fromEntries(
    Object.entries(AFTER_THREE_YEARS).map(([what, count]) => [what, Math.round(count * SHARE[use])]),
  ) as typeof AFTER_THREE_YEARS
  const lastMidnight = Math.floor(Date.now() / DAY_MS) * DAY_MS
  const span = THREE_YEARS_MS * SHARE[use]
  /** The times of so many things, the newest first. */
  const spread = (count: number) => (number: number) => Math.floor(lastMidnight - (number * span) / count)

  makePages(home, counts.pages, {
    folders: FOLDERS,
    newest: lastMidnight / 1000,
    between: span / 1000 / counts.pages,
    write(number, titleAt) {
      const prose = makeProse(LONGEST_PAGE_CHARS / 2 ** (number % 5), isChinese(number))
      return `${prose}\n\nSee [[${titleAt((number * 7) % counts.pages)}]].\n`
    },
  })
  makeMeetings(home, counts.meetings, {
    wiki: 'default',
    haveAllMinutes: true,
    startOf: (number) => lastMidnight - timeBefore(number),
    say: (number) => makeProse(TURN_CHARS, isChinese(number)),
  })
  makeMemories(home, counts.memories)
  writeTodos(home, counts.todos, spread(counts.todos))
  writeDictations(home, counts.dictations, spread(counts.dictations))
  writeConversation(home, spread(MESSAGES * (span / (30 * DAY_MS))))
  // The addresses of the services are read once by a process, so this needs one of its own.
  execFileSync(process.execPath, [join(import.meta.dirname, 'index-home.ts')], {
    env: { ...process.env, ...YEARS_ENVIRONMENT, HOME: home },
    stdio: ['ignore', 'inherit', 'inherit'],
  })
}

const isChinese = (number: number) => number % 3 === 0

/** Four meetings a working day, each at another minute. */
function timeBefore(number: number): number {
  const workday = Math.floor(number / MEETINGS_A_DAY)
  const days = Math.floor(workday / WORKDAYS_A_WEEK) * 7 + (workday % WORKDAYS_A_WEEK)
  return days * DAY_MS + (6 + 2 * (number % MEETINGS_A_DAY)) * HOUR_MS + (number % 3000) * 1000
}

function writeTodos(home: string, count: number, timeOf: (number: number) => number): void {
  const todos = Array.from({ length: count }, (_, number): Todo => {
    const text = makeProse(40 + (number % 7) * 20, isChinese(number)).trim()
    return { id: randomUUID(), text, createdAt: timeOf(number), hue: number % 5, source: 'manual' }
  })
  write(home, 'bot', 'todos.json', { todos })
}

function writeDictations(home: string, count: number, timeOf: (number: number) => number): void {
  const entries = Array.from({ length: count }, (_, number): DictationHistoryEntry => {
    const raw = makeProse(60 + (number % 11) * 40, isChinese(number)).trim()
    return { id: randomUUID(), ts: timeOf(number), mode: 'fix', raw, result: raw, status: 'ok' }
  })
  write(home, 'data', 'dictation-history.json', entries)
}

function writeConversation(home: string, timeOf: (number: number) => number): void {
  const messages = Array.from({ length: MESSAGES }, (_, number): BotMessage => {
    const isAnswer = number % 2 === 0
    const content = makeProse(isAnswer ? 900 : 90, isChinese(number >> 1))
    return { role: isAnswer ? 'assistant' : 'user', content, ts: timeOf(number) }
  })
  write(home, 'bot', 'conversation.json', { messages: messages.reverse() })
}

function write(home: string, folder: string, name: string, content: object): void {
  mkdirSync(join(home, '.ombrel', folder), { recursive: true })
  writeFileSync(join(home, '.ombrel', folder, name), JSON.stringify(content, null, 2))
}

if (import.meta.main) {
  const [home, use = 'years'] = process.argv.slice(2)
  if (!home || !(use in SHARE)) {
    console.error('node scripts/bench/make-years.ts <home> [years|month]')
    process.exit(1)
  }
  makeYears(home, use as Use)
}
