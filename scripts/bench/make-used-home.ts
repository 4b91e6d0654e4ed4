// Fills a new home folder with what a busy person has after using Ombrel for three years, or for one month:
// npx node scripts/bench/make-used-home.ts <home> [years|month]
//
// Making such a folder takes up to a minute. It is then kept and copied, until the day ends or the code that makes it changes.
// To start Ombrel with this folder, name the model hub that its vectors belong to. The hub doesn't have to run:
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
import type { BotMessage } from '../../src/shared/contract/bot-chat.ts'
import type { DictationHistoryEntry } from '../../src/shared/contract/history.ts'
import type { Todo } from '../../src/shared/contract/todos.ts'
import { HUB_PORT, hubEnvironment } from '../../stand-ins/model-hub.ts'
import { makeMeetings } from './make-meetings.ts'
import { makeMemories } from './make-memories.ts'
import { makePages } from './make-pages.ts'
import { makeProse } from './make-prose.ts'

/** How long Ombrel has been used. */
export type Use = 'month' | 'years'

/** The meetings have another three thousand pages of their own. */
const AFTER_THREE_YEARS = { meetings: 3000, pages: 7000, memories: 2000, todos: 1000, dictations: 30_000 }
/** As many messages as the chat keeps. Even a month has more. */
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
/** The code that the content of the folders depends on. */
const MAKERS = [
  ...[
    'make-used-home',
    'make-meetings',
    'make-pages',
    'make-prose',
    'make-memories',
    'index-home',
    'page-texts',
  ].map((name) => `scripts/bench/${name}.ts`),
  'src/main/search/chunks.ts',
  ...readdirSync(join(root, 'src/main/search/meaning')).map((name) => `src/main/search/meaning/${name}`),
]

/** The vectors belong to the models of this hub. With another one, Ombrel would make all of them again. */
export const USED_HOME_ENVIRONMENT = hubEnvironment(`http://127.0.0.1:${HUB_PORT}`)

export function makeUsedHome(home: string, use: Use): void {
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
  removeUnused()
  const unfinished = join(KEPT, `making-${randomUUID()}`)
  try {
    fill(unfinished, use)
    // Another bench may have made the same meanwhile.
    if (!existsSync(kept)) renameSync(unfinished, kept)
  } finally {
    rmSync(unfinished, { recursive: true, force: true })
  }
  return kept
}

/**
 * Removes folders that were not used for a day. Their newest content is from the day on which they were made, so they are
 * outdated.
 */
function removeUnused(): void {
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
  /** Spreads `count` things over the whole time. The result returns the time of each, the newest first. */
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
    haveAllSummaries: true,
    startOf: (number) => lastMidnight - timeBefore(number),
    say: (number) => makeProse(TURN_CHARS, isChinese(number)),
  })
  makeMemories(home, counts.memories)
  writeTodos(home, counts.todos, spread(counts.todos))
  writeDictations(home, counts.dictations, spread(counts.dictations))
  writeConversation(home, spread(MESSAGES * (span / (30 * DAY_MS))))
  // Needs a process of its own, since a process reads the address of the hub only once.
  execFileSync(process.execPath, [join(import.meta.dirname, 'index-home.ts'), home], {
    env: { ...process.env, ...USED_HOME_ENVIRONMENT },
    stdio: ['ignore', 'inherit', 'inherit'],
  })
}

const isChinese = (number: number) => number % 3 === 0

/** Returns how long before the last midnight a meeting began. There are four on each working day. */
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
    console.error('node scripts/bench/make-used-home.ts <home> [years|month]')
    process.exit(1)
  }
  if (existsSync(join(home, '.ombrel'))) {
    console.error(`Ombrel has already been used in ${home}, and what is there would be lost.`)
    process.exit(1)
  }
  makeUsedHome(home, use as Use)
}
