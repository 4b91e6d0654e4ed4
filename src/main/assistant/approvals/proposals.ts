// Stores the actions that the assistant has prepared while the user was away (proposals) until the user approves or
// declines them. Declined actions are remembered too, so that they aren't offered again for two weeks.

import { randomBytes } from 'node:crypto'
import { errMsg } from '../../../shared/text.ts'
import { isRecord, list, record } from '../../../shared/untrusted.ts'
import { type Marks, storedMarks } from '../../chat/marks.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { logDecision } from '../../foundation/log/evaluation-log.ts'
import { readSetting } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { destinationOf } from '../skills/destination.ts'
import { writingToolNamed } from '../tools/tools.ts'
import type { HeldCall, PreparedCall, ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'

const MINUTE_MS = 60_000
/** The most actions that one turn may prepare. */
export const MOST_PER_RUN = 2
const MOST_WAITING = 4
const LONGEST_WAIT_MS = 72 * 60 * MINUTE_MS
const REFUSAL_LIVES_MS = 14 * 24 * 60 * MINUTE_MS

export interface Proposal extends Pick<HeldCall, 'name' | 'args' | 'behind'>, Marks {
  /** Eight letters from a to z. */
  id: string
  /** The kind of turn that prepared it. */
  origin: ProposalOrigin
  fp: string
  /** Tells where the action would have gone when it was prepared. Earlier versions didn't store this. */
  destination?: string[]
  createdAt: number
  expiresAt: number
  /** The number of failed tries. */
  tries?: number
  /** Set while the action is being carried out. If a crash interrupts it, this stays. */
  startedAt?: number
}

type ProposalOrigin = 'check-in' | 'follow-ups' | 'schedule'

/**
 * How a proposal ends. After "failed" it stays and can be tried again. "interrupted" means that nobody knows whether the
 * action went through, and "moved" that it would have gone to another account than the one it was prepared for.
 */
export type Closing = 'done' | 'declined' | 'superseded' | 'interrupted' | 'failed' | 'moved'

interface Refusal {
  fp: string
  at: number
}

interface Approvals {
  v: 1
  pending: Proposal[]
  declined: Refusal[]
}

const file = stateFile<Approvals>(
  () => dataPath('bot', 'approvals.json'),
  ({ pending, declined }) => ({
    v: 1,
    pending: list(pending)
      .filter(isProposal)
      .map((proposal) => ({ ...proposal, ...storedMarks(proposal) })),
    declined: list(declined).filter(isRefusal),
  }),
)

function isProposal(stored: unknown): stored is Proposal {
  const { id, name, args } = record(stored)
  return typeof id === 'string' && typeof name === 'string' && isRecord(args) && isLive(stored as Proposal)
}

/** An action that has begun is kept longer, since the user must still be told how it ended. */
function isLive({ expiresAt, startedAt }: Proposal): boolean {
  return Math.max(expiresAt, startedAt ? startedAt + LONGEST_WAIT_MS : 0) > Date.now()
}

function isRefusal(stored: unknown): stored is Refusal {
  const { fp, at } = record(stored)
  return typeof fp === 'string' && typeof at === 'number' && Date.now() - at < REFUSAL_LIVES_MS
}

/** Whether the assistant may prepare actions while the user is away. `OMBREL_APPROVALS` overrules the settings. */
export function approvalsEnabled(): boolean {
  const forced = process.env.OMBREL_APPROVALS?.trim()
  if (forced === '0' || forced === '1') return forced === '1'
  const { enabled, approvals } = readSetting('heartbeat')
  return enabled && approvals
}

/** Stores the prepared calls that may be offered to the user, and returns them as proposals. */
export function fileProposals(calls: PreparedCall[], origin: ProposalOrigin): Proposal[] {
  if (calls.length === 0) return []
  const approvals = current()
  const admitted = admit(calls, approvals)
  const filed = admitted.map((call) => proposalOf(call, origin)).filter(isLive)
  if (filed.length === 0) return []
  approvals.pending.push(...filed)
  store(approvals)
  const [tools, ids] = [filed.map(({ name }) => name), filed.map(({ id }) => id)]
  logDecision('approvals', { kind: 'prepared', origin, tools, ids, offered: calls.length })
  return filed
}

/** Leaves out calls that are already waiting, were declined or come twice, and those above the limits. */
function admit(calls: PreparedCall[], { pending, declined }: Approvals): PreparedCall[] {
  const seen = new Set([...pending, ...declined].map(({ fp }) => fp))
  const isNew = (call: ToolCall) => {
    const fp = fingerprint(call)
    return !seen.has(fp) && seen.add(fp)
  }
  return calls.filter(isNew).slice(0, Math.max(0, Math.min(MOST_PER_RUN, MOST_WAITING - pending.length)))
}

function proposalOf({ name, args, behind, ...marks }: PreparedCall, origin: ProposalOrigin): Proposal {
  const now = Date.now()
  const id = [...randomBytes(8)].map((byte) => String.fromCharCode(97 + (byte % 26))).join('')
  const latest = writingToolNamed(name)?.expiresAt?.(args) ?? Number.POSITIVE_INFINITY
  const expiresAt = Math.min(now + LONGEST_WAIT_MS, latest)
  const call = { name, args }
  const [fp, destination] = [fingerprint(call), destinationOf(call)]
  return { id, ...call, behind, ...storedMarks(marks), origin, fp, destination, createdAt: now, expiresAt }
}

/** All open proposals, oldest first. */
export function pendingProposals(): Proposal[] {
  return current().pending
}

/** The open proposals with these ids, in the order of the ids. */
export function proposalsById(ids: string[]): Proposal[] {
  const pending = pendingProposals()
  return ids.flatMap((id) => pending.find((proposal) => proposal.id === id) ?? [])
}

/** Gives approved proposals more time, so that they don't expire while the assistant is busy. */
export function extendApproved(ids: string[]): void {
  const approvals = current()
  for (const proposal of approvals.pending) {
    if (ids.includes(proposal.id)) proposal.expiresAt = Date.now() + LONGEST_WAIT_MS
  }
  store(approvals)
}

/**
 * Records that a proposal is about to be carried out. Throws when that can't be stored. The action must not begin then,
 * since it would be repeated after a crash.
 */
export function markStarted(id: string): void {
  const approvals = current()
  for (const proposal of approvals.pending) if (proposal.id === id) proposal.startedAt = Date.now()
  store(approvals)
}

/** Never throws. If the change can't be stored now, it is kept in memory and stored later. */
export function closeProposals(ids: string[], reason: Closing): void {
  if (ids.length === 0) return
  const at = Date.now()
  unstored.push((approvals) => close(approvals, ids, reason, at))
  storeClosings()
  logDecision('approvals', { kind: reason, ids })
}

function close(approvals: Approvals, ids: string[], reason: Closing, at: number): void {
  const closed = approvals.pending.filter(({ id }) => ids.includes(id))
  if (reason === 'failed') {
    for (const proposal of closed) {
      proposal.tries = (proposal.tries ?? 0) + 1
      delete proposal.startedAt
    }
    return
  }
  if (reason === 'declined') approvals.declined.push(...closed.map(({ fp }) => ({ fp, at })))
  approvals.pending = approvals.pending.filter((proposal) => !closed.includes(proposal))
}

/** Changes by `closeProposals` that could not be stored yet, such as on a full disk. They are applied to each read. */
let unstored: ((approvals: Approvals) => void)[] = []

function current(): Approvals {
  const approvals = file.read()
  for (const closing of unstored) closing(approvals)
  return approvals
}

function store(approvals: Approvals): void {
  file.write(approvals)
  unstored = []
}

function storeClosings(): void {
  if (unstored.length === 0) return
  try {
    store(current())
  } catch (error) {
    console.error(`[approvals] an answer waits to be stored: ${errMsg(error)}`)
    setTimeout(storeClosings, MINUTE_MS).unref()
  }
}
