// Reads and writes the file of the conversation. With the pictures in it, the file can be tens of megabytes long. To
// keep writing fast, the JSON text of each row is made only once, and each write joins these texts.

import { existsSync } from 'node:fs'
import { copyFile, readFile } from 'node:fs/promises'
import type { BotMessage, ListedMessage } from '../../shared/contract/bot-chat.ts'
import { isRecord, parsedJson, record } from '../../shared/untrusted.ts'
import { writeFileInBackground } from '../foundation/atomic-write.ts'
import { givingWay } from '../foundation/give-way.ts'
import { notSaved } from '../foundation/system-errors.ts'

const BEGINNING = Buffer.from('{\n  "messages": [\n')
const BETWEEN = Buffer.from(',\n')
const ROW_END = Buffer.from('\n    }')
const END = Buffer.from('\n  ]\n}')

const ROLES: unknown[] = ['user', 'assistant', 'system']

/** The JSON text of each row, as it is written to the file. */
const texts = new WeakMap<BotMessage, Buffer>()

/** Returns no rows for a missing file and null for a damaged one. Throws when the file can't be read for the moment. */
export async function readRows(path: string): Promise<BotMessage[] | null> {
  const content = await readFile(path).catch(emptyIfMissing)
  if (!content) return []
  return (await rowsOf(rowTexts(content))) ?? rowsOf(textsOfOtherLayout(content))
}

async function rowsOf(stored: Buffer[] | null): Promise<BotMessage[] | null> {
  if (!stored) return null
  const giveWay = givingWay()
  const rows: BotMessage[] = []
  for (const text of stored) {
    const message = parsedJson(text.toString())
    if (message === undefined) return null
    if (isMessage(message)) rows.push(withLazyPictures(message, text))
    await giveWay()
  }
  return rows
}

/**
 * Splits the file into the texts of its rows, since parsing the whole file at once would block the application. Null when
 * the file doesn't have the layout that `writeRows` gives it.
 */
function rowTexts(content: Buffer): Buffer[] | null {
  if (content.indexOf(BEGINNING) !== 0) return null
  const found: Buffer[] = []
  for (let begin = BEGINNING.length; ; ) {
    const lastLine = content.indexOf(ROW_END, begin)
    if (lastLine < 0) return null
    const end = lastLine + ROW_END.length
    found.push(content.subarray(begin, end))
    if (content.subarray(end).equals(END)) return found
    begin = end + BETWEEN.length
    if (!content.subarray(end, begin).equals(BETWEEN)) return null
  }
}

function textsOfOtherLayout(content: Buffer): Buffer[] | null {
  const { messages } = record(parsedJson(new TextDecoder().decode(content)))
  return Array.isArray(messages) ? messages.map(jsonOf) : null
}

function emptyIfMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT') return null
  throw error
}

function isMessage(stored: unknown): stored is BotMessage {
  if (!isRecord(stored)) return false
  const { role, content, ts } = stored
  return ROLES.includes(role) && typeof content === 'string' && typeof ts === 'number'
}

/** Makes a row of a message, ready to be kept in the conversation. */
export function asRow(message: BotMessage): BotMessage {
  return message.images ? withLazyPictures(message, jsonOf(message)) : message
}

/**
 * Pictures take up most of a conversation's memory but are rarely needed. So a row has them only in its JSON text, and
 * parses them when `images` is read.
 */
function withLazyPictures(message: BotMessage, text: Buffer): BotMessage {
  const images = { enumerable: true, get: () => JSON.parse(text.toString()).images }
  const row = message.images ? Object.defineProperty({ ...message }, 'images', images) : message
  texts.set(row, text)
  return row
}

/** Copies a row without reading its pictures. */
export function listedRow(row: BotMessage): ListedMessage {
  const { images, ...others } = Object.getOwnPropertyDescriptors(row)
  return { ...Object.defineProperties({} as ListedMessage, others), ...(images?.get && { hasImages: true }) }
}

function storedTextOf(row: BotMessage): Buffer {
  const text = texts.get(row) ?? jsonOf(row)
  texts.set(row, text)
  return text
}

function jsonOf(message: unknown): Buffer {
  const text = `    ${JSON.stringify(message, null, 2).replaceAll('\n', '\n    ')}`
  // `Buffer.from` would cut it from a shared block of 64 KB, which then stays in memory as long as the row.
  const bytes = Buffer.allocUnsafeSlow(Buffer.byteLength(text))
  bytes.write(text)
  return bytes
}

export function writeRows(path: string, rows: readonly BotMessage[]): Promise<void> {
  const parts = rows.flatMap((row, at) => (at === 0 ? [storedTextOf(row)] : [BETWEEN, storedTextOf(row)]))
  return writeFileInBackground(path, [BEGINNING, ...parts, END])
}

/** Copies a damaged file, before anything overwrites it. */
export async function keepAside(path: string): Promise<void> {
  try {
    await copyFile(path, `${path}.bad-${Date.now()}`)
  } catch (error) {
    // There is nothing to copy when the user has removed the file.
    if (existsSync(path)) throw notSaved(path, error)
  }
}
