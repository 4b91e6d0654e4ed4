// Stores the task that one agent is working on, so that the next start can run it again when Ombrel ends meanwhile.

import { existsSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { type AgentId, isAgentId } from '../../../shared/agent-profiles.ts'
import type { ChatAttachment } from '../../../shared/contract/bot-chat.ts'
import { list, number, onlyText, record, text, trimmed } from '../../../shared/untrusted.ts'
import { presentPath } from '../../chat/attachments.ts'
import { flushSoon, writeJsonAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readJson } from '../../foundation/read-text.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'

export interface PendingRun {
  text: string
  /** The task as the card shows it, if that differs. */
  label?: string
  backend: AgentId
  files: readonly ChatAttachment[]
  startedAt: number
  workspaceId?: string
  /** The agent may only read the folder, whatever the level of the workspace is. */
  isReadOnly?: boolean
  /** The run's card. */
  runId?: string
}

const LONGEST_WAIT_MS = 24 * 60 * 60_000

const pendingFile = () => dataPath('bot', 'pending-run.json')

/**
 * Stores a run that begins. Returns a function that forgets it. A run that was interrupted before this start, and still
 * waits to be resumed, is never replaced.
 */
export function recordPendingRun(run: PendingRun): () => void {
  const path = pendingFile()
  if (existsSync(path)) return () => {}
  // The run doesn't need this. Only an interruption would lose it.
  tryOrLog("[bot] a run can't be resumed later", () => writeJsonAtomicSync(path, run))
  return forget
}

/** After a power cut, a run that has ended must not begin again. */
function forget(): void {
  rmSync(pendingFile(), { force: true })
  flushSoon(dirname(pendingFile()))
}

/** Returns the run that was interrupted, if it isn't too old to be wanted, and forgets it: it is resumed only once. */
export function takePendingRun(): PendingRun | null {
  const stored = record(readJson(pendingFile()))
  forget()
  const startedAt = number(stored.startedAt)
  const backend = text(stored.backend)
  if (!trimmed(stored.text) || !isAgentId(backend) || Date.now() - startedAt > LONGEST_WAIT_MS) return null
  return {
    text: trimmed(stored.text),
    label: onlyText(stored.label),
    backend,
    files: list(stored.files).map(record).map(attachment),
    startedAt,
    workspaceId: onlyText(stored.workspaceId),
    isReadOnly: stored.isReadOnly === true,
    runId: onlyText(stored.runId),
  }
}

function attachment({ name, path, size }: Record<string, unknown>): ChatAttachment {
  return { name: text(name), path: presentPath(text(path)), size: number(size) }
}
