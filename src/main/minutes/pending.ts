// Meetings that wait for their minutes, from the end of the recording until a run has dealt with them. What one run of
// the application can't finish, the next one takes up from this list.

import { number, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import type { SummaryFailure } from './summary-failure.ts'

interface PendingSummaryEntry {
  since: number
  /** Why the last try failed. */
  notified?: SummaryFailure
  /** When the gateway last refused to write it. */
  refusedAt?: number
}

type PendingSummaries = Record<string, PendingSummaryEntry>

const stored = stateFile(() => dataPath('data', 'pending-summaries.json'), pendingSummaries)

function pendingSummaries(entries: Record<string, unknown>): PendingSummaries {
  return Object.fromEntries(Object.entries(entries).map(([id, entry]) => [id, entryOf(record(entry))]))
}

/** A refusal was called "quota" once. */
function entryOf(entry: Record<string, unknown>): PendingSummaryEntry {
  const told = entry.notified === 'quota' ? 'refused' : entry.notified
  const notified = (['auth', 'refused', 'error'] as const).find((reason) => reason === told)
  const refusedAt = number(entry.refusedAt ?? entry.quotaFailedAt)
  return { since: number(entry.since), ...(notified && { notified }), ...(refusedAt && { refusedAt }) }
}

export function readPending(): PendingSummaries {
  return stored.read()
}

export function markSummaryPending(id: string): void {
  updatePending(id, {})
}

export function clearSummaryPending(id: string): void {
  if (id in readPending()) change((pending) => delete pending[id])
}

export function updatePending(id: string, fields: Partial<PendingSummaryEntry>): void {
  change((pending) => {
    pending[id] = { since: Date.now(), ...pending[id], ...fields }
  })
}

/** The list is a reminder: whoever writes or records must not fail because it can't be kept. */
function change(edit: (pending: PendingSummaries) => void): void {
  try {
    stored.change(edit)
  } catch {
    // The store has logged it.
  }
}

/** Keeps why a meeting has no summary yet; it decides how long it is tried for. */
export function noteFailure(id: string, reason: SummaryFailure): void {
  if (readPending()[id]?.notified !== reason) updatePending(id, { notified: reason })
}
