// Reads the conversations in a data export of the hosted Claude chat. The file can be a gigabyte long, so only the list
// of the conversations stays in memory, with the place of each one in the file.

import { statSync } from 'node:fs'
import type { AiSessionRow } from '../../../shared/contract/ai.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { excerpt } from '../../../shared/text.ts'
import { list, record, text, trimmed } from '../../../shared/untrusted.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { previewOf, type Turn } from './dialogue.ts'
import { type Element, listElements, readElement } from './long-json.ts'

export const CHAT_SERVICE = 'claude.ai'
const EXPORT_ID_PREFIX = 'claude-export|'

interface Conversation extends Omit<Element, 'value'> {
  uuid: string
  row: AiSessionRow
}

interface Export {
  mtimeMs: number
  size: number
  conversations: Conversation[]
}

/**
 * The files that the user has chosen since the start, by their path. The id of a conversation contains a path and comes
 * from a window. No other file may be read for it.
 */
const chosenExports = new Map<string, Export>()

const NO_EXPORT: Texts = {
  en: "That file isn't a readable conversations.json export.",
  zh: '这个文件不是能读的 conversations.json 导出文件。',
}

/** Returns the conversations of an export, the latest first. Throws a sentence for the user if the file isn't one. */
export async function listExport(path: string): Promise<AiSessionRow[]> {
  try {
    const { conversations } = await loadExport(path)
    // ChatGPT also exports a conversations.json, which has another form.
    if (conversations.length === 0) throw new Error('The file has no conversations of the Claude chat.')
    return conversations.map(({ row }) => row).sort((one, other) => other.mtime - one.mtime)
  } catch (error) {
    throw new ErrorForUser(NO_EXPORT, { cause: error })
  }
}

/** Reads the file again only if it has changed, as when a newer export has replaced it under the same name. */
async function loadExport(path: string): Promise<Export> {
  const { mtimeMs, size } = statSync(path)
  const known = chosenExports.get(path)
  if (known?.mtimeMs === mtimeMs && known.size === size) return known
  const conversations: Conversation[] = []
  for await (const { start, end, value } of listElements(path)) {
    const conversation = record(value)
    const uuid = text(conversation.uuid)
    const row = uuid && rowOf(`${EXPORT_ID_PREFIX}${path}|${uuid}`, conversation)
    if (row) conversations.push({ uuid, start, end, row })
  }
  const loaded = { mtimeMs, size, conversations }
  chosenExports.set(path, loaded)
  return loaded
}

/** Returns null for a conversation without an answer. */
function rowOf(id: string, conversation: Record<string, unknown>): AiSessionRow | null {
  const messages = list(conversation.chat_messages).map(record)
  if (messages.length < 2) return null
  const first = messages.find(({ sender, text }) => sender === 'human' && trimmed(text))
  const preview = previewOf(trimmed(first?.text))
  const changed = text(conversation.updated_at) || text(conversation.created_at)
  const characters = messages.reduce((sum, message) => sum + text(message.text).length, 0)
  return {
    id,
    tool: 'claude-desktop',
    project: CHAT_SERVICE,
    title: trimmed(conversation.name) || excerpt(preview, 0, 80) || 'Untitled chat',
    preview,
    mtime: Date.parse(changed) || 0,
    sizeKb: Math.round(characters / 1024),
  }
}

export function isExportId(id: string): boolean {
  return id.startsWith(EXPORT_ID_PREFIX)
}

export interface ExportedChat {
  turns: Turn[]
  name: string
  uuid: string
}

export async function readExportedChat(id: string): Promise<ExportedChat> {
  const split = id.lastIndexOf('|')
  const path = id.slice(EXPORT_ID_PREFIX.length, split)
  const uuid = id.slice(split + 1)
  const conversation = record(await findConversation(path, uuid))
  const turns = list(conversation.chat_messages)
    .map(record)
    .map(({ sender, text }) => ({ isUser: sender === 'human', text: trimmed(text) }))
    .filter(({ text }) => text)
  return { turns, name: trimmed(conversation.name), uuid }
}

const CHOOSE_AGAIN: Texts = {
  en: "Couldn't read that conversations.json export any more — choose the file again.",
  zh: '这个 conversations.json 已经读不出来了——请重新选择文件。',
}

async function findConversation(path: string, uuid: string): Promise<unknown> {
  let found: Conversation | undefined
  try {
    if (!chosenExports.has(path)) throw new Error(`${path} was not chosen`)
    found = (await loadExport(path)).conversations.find((one) => one.uuid === uuid)
    if (found) return await readElement(path, found)
  } catch (error) {
    throw new ErrorForUser(CHOOSE_AGAIN, { cause: error })
  }
  throw new Error('Conversation not found in the export file.')
}
