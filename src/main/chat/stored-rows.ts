// The file of the conversation. Pictures lie inside it, so it can have tens of megabytes: each row's text is made once
// and kept, and storing a new row only joins texts.

import { copyFile, readFile } from 'node:fs/promises'
import type { BotMessage } from '../../shared/contract/chat.ts'
import { isRecord, list, parsedJson, record } from '../../shared/untrusted.ts'
import { writeFileInBackground } from '../foundation/atomic-write.ts'
import { givingWay } from '../foundation/give-way.ts'
import { notSaved } from '../foundation/system-errors.ts'

const BEGINNING = Buffer.from('{\n  "messages": [\n')
const BETWEEN = Buffer.from(',\n')
const END = Buffer.from('\n  ]\n}')

const ROLES: unknown[] = ['user', 'assistant', 'system']

const texts = new WeakMap<BotMessage, Buffer>()

/** Null when the file is damaged; a missing one holds nothing yet. Throws when it can't be read for the moment. */
export async function readRows(path: string): Promise<BotMessage[] | null> {
  const content = await readFile(path).catch(emptyIfMissing)
  if (!content) return []
  const { messages } = record(parsedJson(new TextDecoder().decode(content)))
  if (!Array.isArray(messages)) return null
  const giveWay = givingWay()
  const rows: BotMessage[] = []
  for (const message of list(messages)) {
    if (isMessage(message)) rows.push(asRow(message))
    await giveWay()
  }
  return rows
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

/**
 * Pictures are nearly all of a conversation and few of its readers look at them. They stay in the row's text until
 * somebody does, and so are in memory once.
 */
export function asRow(message: BotMessage): BotMessage {
  if (!message.images) return message
  const text = textOf(message)
  const images = { enumerable: true, get: () => JSON.parse(text.toString()).images }
  const row = Object.defineProperty({ ...message }, 'images', images)
  texts.set(row, text)
  return row
}

function textOf(row: BotMessage): Buffer {
  const made = texts.get(row)
  if (made) return made
  const text = Buffer.from(`    ${JSON.stringify(row, null, 2).replaceAll('\n', '\n    ')}`)
  texts.set(row, text)
  return text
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
    throw notSaved(path, error)
  }
}
