// The history of dictations, newest first. Whatever has come of a dictation passes through here, and so each text that it
// has brought also gets onto the page of its day, and leaves it with the dictation.

import { randomUUID } from 'node:crypto'
import type { DictationHistoryEntry } from '../../shared/contract/history.ts'
import { isRecord } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { createHook } from '../foundation/hook.ts'
import { readSetting } from '../foundation/settings.ts'
import { listFile } from '../foundation/state-file.ts'
import { appendJournalEntry, deleteJournalEntry, replaceJournalEntry } from '../knowledge/journal.ts'
import { queueWork } from '../tasks/work-queue.ts'
import { pushToAll } from '../windows/push.ts'
import { isDictationMode } from './current-dictation.ts'
import { runModel } from './run-model.ts'

const MAX_ENTRIES = 2000
const STATUSES: unknown[] = ['ok', 'empty', 'error']

/** The outcome of a dictation, from which an entry is made. */
export type Outcome = Omit<DictationHistoryEntry, 'id' | 'ts' | 'retriedAt'>

const stored = listFile(() => dataPath('data', 'dictation-history.json'), newestFirst)

function newestFirst(entries: unknown[]): DictationHistoryEntry[] {
  return entries
    .filter(isEntry)
    .sort((one, other) => other.ts - one.ts)
    .slice(0, MAX_ENTRIES)
}

function isEntry(value: unknown): value is DictationHistoryEntry {
  if (!isRecord(value)) return false
  const { id, ts, mode, raw, result, status } = value
  const hasTexts = [id, raw, result].every((text) => typeof text === 'string')
  return hasTexts && typeof ts === 'number' && isDictationMode(mode) && STATUSES.includes(status)
}

export function listHistory(): DictationHistoryEntry[] {
  return stored.read()
}

export function appendHistoryEntry(outcome: Outcome): DictationHistoryEntry {
  const entry = { id: randomUUID(), ts: Date.now(), ...outcome }
  noteOnDailyPage(entry)
  stored.change((entries) => {
    entries.unshift(entry)
    entries.splice(MAX_ENTRIES)
  })
  pushToAll('history:changed')
  return entry
}

/**
 * Changes an entry and returns it, or null if it doesn't exist any more. Fields with the value undefined are removed.
 */
export function updateHistoryEntry(
  id: string,
  patch: Partial<Omit<DictationHistoryEntry, 'id' | 'ts'>>,
): DictationHistoryEntry | null {
  const entries = stored.read()
  const entry = entries.find((one) => one.id === id)
  if (!entry) return null
  const before = { ...entry }
  Object.assign(entry, patch)
  noteOnDailyPage(entry, before)
  stored.write(entries)
  pushToAll('history:changed')
  return entry
}

function noteOnDailyPage({ ts, ...now }: DictationHistoryEntry, before?: Outcome): void {
  if (now.status !== 'ok' || now.mode === 'ask' || !readSetting('dictation').journal) return
  if (before?.status !== 'ok') appendJournalEntry(now.result, new Date(ts))
  else if (before.result !== now.result) replaceJournalEntry(before.result, now.result, new Date(ts))
}

/** Called when the user has deleted a dictation for good, so that other rooms delete what they have made of it. */
export const dictationDeleted = createHook<[entry: DictationHistoryEntry]>()

/** After this time, nobody is offered any more to undo a deletion. */
const UNDO_MS = 2 * 60_000

/** The removed entries whose texts were on the page of their day. */
const offPage = new Set<string>()

export function removeHistoryEntry(id: string): void {
  const entries = stored.read()
  const removed = entries.find((entry) => entry.id === id)
  if (!removed) return
  stored.write(entries.filter((entry) => entry !== removed))
  if (deleteJournalEntry(removed.result, new Date(removed.ts))) offPage.add(id)
  const now = Date.now()
  queueWork('dictation-deleted', `dictation:${id} deleted:${now}`, {
    payload: removed,
    notBefore: now + UNDO_MS,
  })
  pushToAll('history:changed')
}

/** Adds a removed entry again, in its old place. */
export function restoreHistoryEntry(removed: unknown): void {
  const entries = stored.read()
  if (!isEntry(removed) || entries.some(({ id }) => id === removed.id)) return
  stored.write(newestFirst([...entries, removed]))
  if (offPage.delete(removed.id)) appendJournalEntry(removed.result, new Date(removed.ts))
  pushToAll('history:changed')
}

/** To be called some time after an entry was removed. */
export function tellDeleted(removed: unknown): void {
  const isBack = ({ id }: DictationHistoryEntry) => listHistory().some((entry) => entry.id === id)
  if (isEntry(removed) && !isBack(removed)) dictationDeleted.emit(removed)
}

const NOT_FOUND = { en: 'History entry not found', zh: '这条记录已经不在了' }
const NOTHING = { en: 'Nothing was captured — nothing to retry', zh: '没录到内容，没有可重试的' }
const NO_REPLY = { en: "The model didn't return anything — try again", zh: '模型没有返回内容，再试一次' }

/**
 * Sends the recorded words to the model again, for instance after it has failed, and returns the changed entry. Throws a
 * sentence for the user if that fails.
 */
export async function retryDictation(id: string): Promise<DictationHistoryEntry> {
  const entry = listHistory().find((one) => one.id === id)
  if (!entry) throw new ErrorForUser(NOT_FOUND)
  if (!entry.raw.trim()) throw new ErrorForUser(NOTHING)
  const result = await runModel(entry.mode, entry.raw)
  if (!result) throw new ErrorForUser(NO_REPLY)
  const updated = updateHistoryEntry(id, { result, status: 'ok', error: undefined, retriedAt: Date.now() })
  if (!updated) throw new ErrorForUser(NOT_FOUND)
  return updated
}
