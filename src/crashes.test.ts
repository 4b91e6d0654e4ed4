// Kills small programs that use the core, and checks that everything they had reported as stored is still there afterwards.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { entriesOf } from './main/foundation/read-folder.ts'
import { makeOwnFolder, removeOwnFolder } from './testing/own-folder.ts'

/** With more crashes, rarer faults are found: 200 take about half a minute. */
const KILLS = Number(process.env.OMBREL_TEST_CRASHES ?? 40)
const AT_ONCE = 8
/** Matches the complete file of a memory, or the complete index of all memories. */
const WHOLE_MEMORY = /^(?:---\nname: [\s\S]+\n---\n\n.+|# Memory index\n\n[\s\S]+)\n$/

test(`${KILLS} crashes lose nothing that was stored, and leave no half-written file`, {
  timeout: 300_000,
}, async () => {
  const stored = await inHomes(AT_ONCE, crashOften)
  expect(stored.flat().length).toBeGreaterThan(KILLS)
})

test('after a crash, each message and each due task is in the conversation exactly once', async () => {
  const program = 'busy-assistant.ts'
  await inHomes(2, async (home) => {
    const promised: string[] = []
    for (const life of ['first', 'second', 'third', 'fourth']) {
      promised.push(...(await untilKilled(home, { program, life, longestMs: 400 })))
    }
    await untilKilled(home, { program, life: 'last', says: 'idle', longestMs: 0 })
    const told = storedIn(home, 'conversation.json', 'messages').map(({ content }) => content)
    expect(
      promised.filter((line) => told.indexOf(line) < 0 || told.indexOf(line) !== told.lastIndexOf(line)),
    ).toEqual([])
  })
})

async function inHomes<Result>(count: number, use: (home: string) => Promise<Result>): Promise<Result[]> {
  const homes = Array.from({ length: count }, () => makeOwnFolder('crash'))
  try {
    return await Promise.all(homes.map(use))
  } finally {
    for (const home of homes) removeOwnFolder(home)
  }
}

async function crashOften(home: string): Promise<string[]> {
  const confirmed: string[] = []
  for (let round = 0; round < KILLS / AT_ONCE; round++) {
    const ofRound = await untilKilled(home, { program: 'busy-writer.ts', life: `r${round}`, longestMs: 60 })
    confirmed.push(...ofRound)
    expect(missing(home, ofRound)).toEqual([])
  }
  // The conversation keeps only its newest rows, so the older messages aren't checked here.
  expect(
    missing(
      home,
      confirmed.filter((line) => !line.startsWith('message')),
    ),
  ).toEqual([])
  return confirmed
}

interface Life {
  /** A file in the folder `testing`. */
  program: string
  life: string
  /** The program is killed within this time after it has written the line `says`, or any line if that is absent. */
  longestMs: number
  says?: string
}

/** Runs a program until it is killed. Returns the lines that it has written. */
async function untilKilled(home: string, { program, life, longestMs, says = '' }: Life): Promise<string[]> {
  const running = spawn(
    process.execPath,
    [join(import.meta.dirname, 'testing/killed-programs', program), life],
    {
      env: { ...process.env, HOME: home, NODE_COMPILE_CACHE: join(tmpdir(), 'ombrel-compile-cache') },
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  )
  const ended = once(running, 'close')
  let said = ''
  running.stdout.setEncoding('utf8').on('data', (text) => {
    said += text
  })
  while (!said.includes(`${says}\n`) && running.exitCode === null) {
    await Promise.race([once(running.stdout, 'data'), ended])
  }
  await wait(Math.random() * longestMs)
  running.kill('SIGKILL')
  expect((await ended)[1]).toBe('SIGKILL')
  // The last line may have been cut off by the crash.
  return said.split('\n').slice(0, -1)
}

/** Which of the things that a program has reported as stored are missing in the files. */
function missing(home: string, confirmed: string[]): string[] {
  const folder = join(home, '.ombrel', 'memory')
  const memories = entriesOf(folder).flatMap(({ name }) => (name.endsWith('.md') ? [name] : []))
  for (const name of memories) expect(readFileSync(join(folder, name), 'utf8')).toMatch(WHOLE_MEMORY)
  const there = new Set([
    ...storedIn(home, 'todos.json', 'todos').map(({ text }) => `todo ${text}`),
    ...storedIn(home, 'schedules.json', 'schedules').map(({ title }) => `schedule ${title}`),
    ...storedIn(home, 'conversation.json', 'messages').map(({ content }) => `message ${content}`),
    ...memories.map((name) => `memory ${name.replace(/^kept-|\.md$/g, '')}`),
  ])
  return confirmed.filter((line) => !there.has(line))
}

function storedIn(home: string, name: string, list: string): Record<string, string>[] {
  const path = join(home, '.ombrel', 'bot', name)
  // The program may have been killed before it stored anything in this file.
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8'))[list] : []
}
