import { appendLine } from '../append-line.ts'
import { dataPath } from '../data-folder.ts'

const MAX_BYTES = 1024 * 1024
/** What became of all suggestions is of use only as a whole. */
const KEPT_WHOLE = ['live-actions']

/**
 * Notes what one of the assistant's own decisions came to, for whoever wants to judge them later. These files hold the
 * user's words: they stay on this machine, and Ombrel never reads them back.
 */
export function logDecision(
  log: 'memory' | 'outbox' | 'follow-ups' | 'approvals' | 'live-actions',
  decision: { kind: string; [field: string]: unknown },
): void {
  const line = JSON.stringify({ at: new Date().toISOString(), ...decision })
  appendLine(dataPath('eval', `${log}.jsonl`), line, KEPT_WHOLE.includes(log) ? undefined : MAX_BYTES)
}
