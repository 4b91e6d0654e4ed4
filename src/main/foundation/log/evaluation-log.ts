import { dataPath } from '../data-folder.ts'
import { appendLine } from './append-line.ts'

const MAX_BYTES = 1024 * 1024
/** These logs are useful only as a whole, so they may grow without a limit. */
const KEPT_WHOLE = ['live-actions']

/**
 * Records a decision that the assistant made by itself, so that somebody can evaluate it later. These files contain the
 * user's words: they stay on this machine, and Ombrel never reads them.
 */
export function logDecision(
  log: 'memory' | 'outbox' | 'follow-ups' | 'approvals' | 'live-actions' | 'daily-review',
  decision: Record<string, unknown> & ({ kind: string } | { leg: 'review' | 'deliver' }),
): void {
  const line = JSON.stringify({ at: new Date().toISOString(), ...decision })
  appendLine(dataPath('eval', `${log}.jsonl`), line, KEPT_WHOLE.includes(log) ? undefined : MAX_BYTES)
}
