// What the user was told to be stored is there after a crash, at whatever moment it comes.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { entriesOf } from './main/foundation/read-folder.ts'

const writer = join(import.meta.dirname, 'testing', 'busy-writer.ts')
/** More of them find rarer moments: 200 take about half a minute. */
const KILLS = Number(process.env.OMBREL_TEST_CRASHES ?? 40)
const AT_ONCE = 8
const LONGEST_LIFE_MS = 60
/** A memory, or the index of them. */
const WHOLE_MEMORY = /^(?:---\nname: [\s\S]+\n---\n\n.+|# Memory index\n\n[\s\S]+)\n$/

test(`${KILLS} crashes lose nothing that was stored, and leave no file half written`, {
  timeout: 300_000,
}, async () => {
  const homes = Array.from({ length: AT_ONCE }, () => mkdtempSync(join(tmpdir(), 'ombrel-crash-')))
  try {
    const stored = await Promise.all(homes.map(crashOften))
    expect(stored.flat().length).toBeGreaterThan(KILLS)
  } finally {
    for (const home of homes) rmSync(home, { recursive: true, force: true })
  }
})

async function crashOften(home: string): Promise<string[]> {
  const confirmed: string[] = []
  for (let round = 0; round < KILLS / AT_ONCE; round++) {
    const ofRound = await writeUntilKilled(home, `r${round}`)
    confirmed.push(...ofRound)
    expect(missing(home, ofRound)).toEqual([])
  }
  // The conversation keeps its newest rows only.
  expect(
    missing(
      home,
      confirmed.filter((line) => !line.startsWith('message')),
    ),
  ).toEqual([])
  return confirmed
}

async function writeUntilKilled(home: string, round: string): Promise<string[]> {
  const program = spawn(process.execPath, [writer, round], {
    env: { ...process.env, HOME: home, NODE_COMPILE_CACHE: join(tmpdir(), 'ombrel-compile-cache') },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = once(program, 'close')
  let said = ''
  program.stdout.setEncoding('utf8').on('data', (text) => {
    said += text
  })
  await Promise.race([once(program.stdout, 'data'), ended])
  await wait(Math.random() * LONGEST_LIFE_MS)
  program.kill('SIGKILL')
  expect((await ended)[1]).toBe('SIGKILL')
  // The last line may have been cut off by the crash.
  return said.split('\n').slice(0, -1)
}

/** The confirmed lines that the files don't bear out. */
function missing(home: string, confirmed: string[]): string[] {
  const data = join(home, '.ombrel')
  const stored = (name: string, list: string): Record<string, string>[] => {
    const path = join(data, 'bot', name)
    // The crash may have come before the first of them.
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8'))[list] : []
  }
  const memories = entriesOf(join(data, 'memory')).flatMap(({ name }) => (name.endsWith('.md') ? [name] : []))
  for (const name of memories) expect(readFileSync(join(data, 'memory', name), 'utf8')).toMatch(WHOLE_MEMORY)
  const there = new Set([
    ...stored('todos.json', 'todos').map(({ text }) => `todo ${text}`),
    ...stored('schedules.json', 'schedules').map(({ title }) => `schedule ${title}`),
    ...stored('conversation.json', 'messages').map(({ content }) => `message ${content}`),
    ...memories.map((name) => `memory ${name.replace(/^kept-|\.md$/g, '')}`),
  ])
  return confirmed.filter((line) => !there.has(line))
}
