// The one conversation with the assistant. Its file is read once; from then on it is here, and the file follows.

import type { BotMessage } from '../../shared/contract/chat.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { forgetAttachments } from './attachments.ts'
import { closeInterrupted } from './interrupted-runs.ts'
import { asRow, keepAside, readRows, writeRows } from './stored-rows.ts'
import { keepEarlierRecaps } from './weekly-recaps.ts'

const MOST_ROWS = 500
const SOON_MS = 2000

/** What the assistant says is never added without saying whether others may have had a word in it. */
export type NewMessage = Omit<BotMessage, 'ts' | 'role' | 'quotesOthers'> &
  ({ role: 'assistant'; quotesOthers: boolean } | { role: 'user' | 'system'; quotesOthers?: boolean })

export interface Conversation {
  /** Oldest first. Neither a row nor a list that was read changes later: a change makes new ones. */
  readonly rows: readonly BotMessage[]
  /** Stamps a row and adds it. Resolves once the disk has it, or has refused it: then the next write has it too. */
  add(message: NewMessage): Promise<BotMessage>
  /** The same for what its writer sends again when it could not be stored: it is then not there. */
  addIfStored(message: NewMessage): Promise<BotMessage>
  /** Does nothing when the row has gone. What calls it also has it stored. */
  change(row: BotMessage, changes: Partial<BotMessage>): void
  empty(): void
  /** Resolves once the conversation is on the disk as it is now. */
  store(): Promise<void>
  /** For changes in quick succession that a crash may take. */
  storeSoon(): void
}

const opened = new Map<string, Promise<Conversation>>()

/**
 * An account that is new on this machine takes the conversation along when it takes over the data folder; for any other
 * change of accounts Ombrel starts again.
 */
export function conversation(): Promise<Conversation> {
  const path = dataPath('bot', 'conversation.json')
  const already = opened.get(path)
  if (already) return already
  const opening = open(path)
  opened.set(path, opening)
  // Nothing is written over a file that can't be read for the moment: whoever asks next tries again.
  opening.catch(() => opened.delete(path))
  return opening
}

async function open(path: string): Promise<Conversation> {
  const stored = await readRows(path)
  if (!stored) console.warn(`[chat] ${path} is damaged; it is kept aside before the next write`)
  const chat = keep(path, withOwnStamps(stored ?? []), stored === null)
  closeInterrupted(chat)
  try {
    keepEarlierRecaps(chat.rows)
  } catch {
    // The chat works without them, and the next start tries again.
  }
  return chat
}

function keep(path: string, stored: BotMessage[], wasDamaged: boolean): Conversation {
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

  /** One write at a time. One that has not begun yet will have this change too. */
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
    empty() {
      rows = []
    },
    store,
    storeSoon() {
      soon ??= setTimeout(() => store().catch(() => {}), SOON_MS)
    },
  }
}

/** Where the copies of attached files lie. */
function attachmentsOf(rows: readonly BotMessage[]): string[] {
  return rows.flatMap(({ files }) => list(files).map((file) => text(record(file).path)))
}

/**
 * The stamp itself, or the next one that no row has. It need not be later than all others: after a clock that was ahead for
 * a while, every row would tell a wrong time.
 */
function freeStamp(ts: number, taken: ReadonlySet<number>): number {
  let free = ts
  while (taken.has(free)) free++
  return free
}

/** Earlier versions gave two rows of one moment the same stamp. */
function withOwnStamps(rows: BotMessage[]): BotMessage[] {
  const taken = new Set<number>()
  return rows.map((row) => {
    const ts = freeStamp(row.ts, taken)
    taken.add(ts)
    return ts === row.ts ? row : asRow({ ...row, ts })
  })
}
