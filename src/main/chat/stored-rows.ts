// The file of the conversation. Pictures lie inside it, so it can have tens of megabytes: each row's text is made once
// and kept, and storing a new row only joins texts.

import { existsSync } from 'node:fs'
import { copyFile, readFile } from 'node:fs/promises'
import type { BotMessage, ListedMessage } from '../../shared/contract/chat.ts'
import { isRecord, parsedJson, record } from '../../shared/untrusted.ts'
import { writeFileInBackground } from '../foundation/atomic-write.ts'
import { givingWay } from '../foundation/give-way.ts'
import { notSaved } from '../foundation/system/system-errors.ts'

const BEGINNING = Buffer.from('{\n  "messages": [\n')
const BETWEEN = Buffer.from(',\n')
const ROW_END = Buffer.from('\n    }')
const END = Buffer.from('\n  ]\n}')

const ROLES: unknown[] = ['user', 'assistant', 'system']

const texts = new WeakMap<BotMessage, Buffer>()

/** Null when the file is damaged; a missing one holds nothing yet. Throws when it can't be read for the moment. */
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
    if (isMessage(message)) rows.push(withLatePictures(message, text))
    await giveWay()
  }
  return rows
}

/** To parse all in one go would hold up the core. Null when the file is not laid out as it is written here. */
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
  return Array.isArray(messages) ? messages.map(textFor) : null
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

/** A row as the conversation has it. */
export function asRow(message: BotMessage): BotMessage {
  return message.images ? withLatePictures(message, textFor(message)) : message
}

/**
 * Pictures are nearly all of a conversation and few of its readers look at them. They stay in the row's text until
 * somebody does, and so are in memory once.
 */
function withLatePictures(message: BotMessage, text: Buffer): BotMessage {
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

function textOf(row: BotMessage): Buffer {
  const text = texts.get(row) ?? textFor(row)
  texts.set(row, text)
  return text
}

function textFor(message: unknown): Buffer {
  return Buffer.from(`    ${JSON.stringify(message, null, 2).replaceAll('\n', '\n    ')}`)
}

export function writeRows(path: string, rows: readonly BotMessage[]): Promise<void> {
  const parts = rows.flatMap((row, at) => (at === 0 ? [textOf(row)] : [BETWEEN, textOf(row)]))
  return writeFileInBackground(path, [BEGINNING, ...parts, END])
}

/** Before anything replaces a damaged file. */
export async function keepAside(path: string): Promise<void> {
  try {
    await copyFile(path, `${path}.bad-${Date.now()}`)
  } catch (error) {
    // The user may have taken it away.
    if (existsSync(path)) throw notSaved(path, error)
  }
}
