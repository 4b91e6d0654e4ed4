// The one conversation with the assistant. Its file is read once. After that the rows are kept in memory, and each change
// is written to the file in the background.

import { stat } from 'node:fs/promises'
import type { BotMessage } from '../../shared/contract/chat.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { forgetAttachments } from './attachments.ts'
import { closeInterrupted } from './interrupted-runs.ts'
import { asRow, keepAside, readRows, writeRows } from './stored-rows.ts'
import { saveEarlierRecaps } from './weekly-recaps.ts'

const MOST_ROWS = 500
const SOON_MS = 2000

/** Whoever adds a row of the assistant has to say whether other people's words may be in it (`quotesOthers`). */
export type NewMessage = Omit<BotMessage, 'ts' | 'role' | 'quotesOthers'> &
  ({ role: 'assistant'; quotesOthers: boolean } | { role: 'user' | 'system'; quotesOthers?: boolean })

export interface Conversation {
  /** Oldest first. Rows and lists are never modified: a change replaces them, so a caller can keep what it has read. */
  readonly rows: readonly BotMessage[]
  /**
   * Adds a row with a timestamp. Resolves once it is stored. When that fails, the row stays and goes with the next write.
   */
  add(message: NewMessage): Promise<BotMessage>
  /** Adds a row, or throws and removes it again when it can't be stored, so that the user can send it once more. */
  addIfStored(message: NewMessage): Promise<BotMessage>
  /** Changes a row, if it is still there. The caller then stores the conversation. */
  change(row: BotMessage, changes: Partial<BotMessage>): void
  /** Removes a row. The caller then stores the conversation. */
  remove(row: BotMessage): void
  empty(): void
  /** Resolves once the conversation is stored as it is now. */
  store(): Promise<void>
  /** Stores many quick changes together, a little later. A crash may lose them. */
  storeSoon(): void
}

/**
 * By the path of the file, since tests change the home folder. The application itself opens only one: it restarts for
 * another account, unless that is new and takes over this data folder with its conversation.
 */
const opened = new Map<string, Promise<Conversation>>()

export function conversation(): Promise<Conversation> {
  const path = dataPath('bot', 'conversation.json')
  const already = opened.get(path)
  if (already) return already
  const opening = open(path)
  opened.set(path, opening)
  // The file may be unreadable only for the moment. Nothing is written over it, and the next call reads it again.
  opening.catch(() => opened.delete(path))
  return opening
}

async function open(path: string): Promise<Conversation> {
  const storedAt = (await stat(path).catch(() => null))?.mtimeMs ?? Date.now()
  const stored = await readRows(path)
  if (!stored) console.warn(`[chat] ${path} is damaged; it is kept aside before the next write`)
  const chat = createConversation(path, withUniqueStamps(stored ?? []), stored === null)
  closeInterrupted(chat, storedAt)
  try {
    saveEarlierRecaps(chat.rows)
  } catch {
    // The chat works without the recaps, and the next start tries again.
  }
  return chat
}

function createConversation(path: string, stored: BotMessage[], wasDamaged: boolean): Conversation {
  let rows = stored
  let attached = attachmentsOf(rows)
  let isDamaged = wasDamaged
  let soon: NodeJS.Timeout | undefined
  let lastWrite = Promise.resolve()
  let nextWrite: Promise<void> | null = null

  async function write(): Promise<void> {
    nextWrite = null
    clearTimeout(soon)
    soon = undefined
    rows = rows.slice(-MOST_ROWS)
    if (isDamaged) await keepAside(path)
    isDamaged = false
    const needed = attachmentsOf(rows)
    await writeRows(path, rows)
    await forgetAttachments(attached.filter((copy) => !needed.includes(copy)))
    attached = needed
  }

  /** Only one write runs at a time. All changes until the next one begins are written together. */
  function store(): Promise<void> {
    if (!nextWrite) {
      nextWrite = lastWrite.then(write)
      lastWrite = nextWrite.catch(() => {})
    }
    return nextWrite
  }

  function append({ quotesOthers, ...message }: NewMessage): BotMessage {
    const marks = quotesOthers || message.role === 'assistant' ? { quotesOthers } : {}
    const row = asRow({ ...message, ...marks, ts: freeStamp(Date.now(), new Set(rows.map(({ ts }) => ts))) })
    rows = [...rows, row]
    return row
  }

  return {
    get rows() {
      return rows
    },
    async add(message) {
      const row = append(message)
      await store().catch(() => {})
      return row
    },
    async addIfStored(message) {
      const row = append(message)
      try {
        await store()
      } catch (error) {
        rows = rows.filter(({ ts }) => ts !== row.ts)
        await forgetAttachments(attachmentsOf([row]))
        throw error
      }
      return row
    },
    change(row, changes) {
      rows = rows.map((other) => (other.ts === row.ts ? asRow({ ...other, ...changes }) : other))
    },
    remove(row) {
      rows = rows.filter(({ ts }) => ts !== row.ts)
    },
    empty() {
      rows = []
    },
    store,
    storeSoon() {
      soon ??= setTimeout(() => store().catch(() => {}), SOON_MS)
    },
  }
}

/** The paths of the copies of all files attached to these rows. */
function attachmentsOf(rows: readonly BotMessage[]): string[] {
  return rows.flatMap(({ files }) => list(files).map((file) => text(record(file).path)))
}

/**
 * Returns the stamp itself, or the next one that no row has. A new row may get an earlier stamp than the rows above it:
 * otherwise one row from a clock that was wrong would give all later rows a wrong time.
 */
function freeStamp(ts: number, taken: ReadonlySet<number>): number {
  let free = ts
  while (taken.has(free)) free++
  return free
}

/** Rows are found by their stamp, but earlier versions could give two rows the same one. */
function withUniqueStamps(rows: BotMessage[]): BotMessage[] {
  const taken = new Set<number>()
  return rows.map((row) => {
    const ts = freeStamp(row.ts, taken)
    taken.add(ts)
    return ts === row.ts ? row : asRow({ ...row, ts })
  })
}
