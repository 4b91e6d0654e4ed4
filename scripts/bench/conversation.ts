/*
 * Measures the conversation module directly in this process, without the running application. A
 * large file is written to a fresh home first, then opened and extended through the module. Two
 * things are taken: how long adding a row lasts compared with a plain write, and how long the
 * event loop is held up meanwhile.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { conversation } from '../../src/main/chat/conversation.ts'
import { type Figure, medians, timeOf } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const ROWS = 400
/**
 * ROWS must stay a multiple of this: 400 / 100 puts a picture in every fourth row, beginning with
 * row 0.
 */
const PICTURES = 100
/**
 * Base64 turns these into 200,000 characters, so the pictures alone make up about 20 MB of the
 * file.
 */
const PICTURE_BYTES = 150_000
const ROUNDS = 25

/** Measures how long it takes to add a row to a conversation with many pictures. Writing the same file is the yardstick. */
export function measureConversation(): Promise<Figure[]> {
  return inFreshHome(measure)
}

async function measure(home: string): Promise<Figure[]> {
  const file = join(home, '.ombrel', 'bot', 'conversation.json')
  mkdirSync(join(home, '.ombrel', 'bot'), { recursive: true })
  writeFileSync(file, JSON.stringify({ messages: Array.from({ length: ROWS }, row) }, null, 2))

  // The first opening is the one to be measured. longestBlock drops what it awaits, so the
  // conversation is asked for again below.
  const blockAtOpening = await longestBlock(conversation)
  const chat = await conversation()
  // Read before a row is added, so the yardstick writes the file at its initial size in every
  // round.
  const content = readFileSync(file)
  const addRow = () => chat.add({ role: 'user', content: 'And then?' })
  const times = await medians(ROUNDS, {
    ours: timeOf(addRow),
    plain: timeOf(() => writeFile(join(home, 'plain.json'), content)),
    block: () => longestBlock(addRow),
  })
  const megabytes = Math.round(statSync(file).size / 1e6)
  return [
    {
      name: `A row added to a conversation of ${megabytes} MB`,
      value: times.ours,
      unit: 'ms',
      yardstick: { name: 'plainly writing the file', value: times.plain },
      limit: 1.5,
    },
    { name: 'Longest wait for everything else while a row is added', value: times.block, unit: 'ms' },
    { name: 'Longest wait for everything else while it is opened', value: blockAtOpening, unit: 'ms' },
  ]
}

function row(_: unknown, number: number) {
  const picture = () => `data:image/jpeg;base64,${randomBytes(PICTURE_BYTES).toString('base64')}`
  return {
    role: number % 2 ? 'assistant' : 'user',
    content: 'The second quote was lower, but it does not include the training. '.repeat(8),
    ts: number + 1,
    ...(number % (ROWS / PICTURES) === 0 && { images: [picture()] }),
  }
}

/** Returns the longest time for which nothing else in this process could run. */
async function longestBlock(run: () => Promise<unknown>): Promise<number> {
  // Looks at the clock on each turn of the event loop; the largest gap between two looks is the
  // longest block. Looks at 0, 2 and 45 ms give 43.
  let longest = 0
  let last = performance.now()
  let isOver = false
  const look = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    if (!isOver) setImmediate(look)
  }
  look()
  await run()
  // Counts a block that lasted right up to the end of run, before the next turn could look.
  look()
  isOver = true
  return longest
}
