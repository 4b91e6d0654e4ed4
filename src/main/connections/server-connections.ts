// The open connections to tool servers. Each is opened when it is first needed, serves all calls, and is closed when it
// hasn't been used for a while.

import type { McpTestResult } from '../../shared/contract/mcp.ts'
import { inTime } from '../../shared/in-time.ts'
import { clip, errMsg, inOneLine } from '../../shared/text.ts'
import { isWithin } from '../foundation/is-within.ts'
import { logFailure, McpProblem, problemOf, shownProblem, statusOf } from './connection-problem.ts'
import { fingerprint, type LiveConnection, openServer } from './open-server.ts'
import { factsOf, loadLibrary, REQUEST_TIMED_OUT } from './protocol-library.ts'
import { entryOf, type McpServerConfig } from './server-list.ts'

interface Failure {
  at: number
  problem: McpProblem
  fingerprint: string
}

const CALL_TIMEOUT_MS = 60_000
const CALL_MAX_MS = 5 * 60_000
const IDLE_MS = 10 * 60_000
const SWEEP_MS = 60_000
/** For this long, a server that can't be reached isn't tried again. */
const RETRY_AFTER_MS = 45_000
const END_SESSION_MS = 1500
const PING_TIMEOUT_MS = 5000
const LONGEST_DESCRIPTION = 160

const live = new Map<string, LiveConnection>()
const connecting = new Map<
  string,
  { fingerprint: string; connection: Promise<LiveConnection>; end: AbortController }
>()
const failed = new Map<string, Failure>()
/** Counts how often a server was removed or signed out of. What began to connect before that is closed. */
const epochs = new Map<string, number>()
let isSweeping = false

/** Returns the connection to a server, and opens it if necessary. Throws a `McpProblem` when that fails. */
export async function connectTo(id: string): Promise<LiveConnection> {
  const cfg = usableServer(id)
  const wanted = fingerprint(cfg)
  const current = live.get(id)
  if (current?.fingerprint === wanted) {
    current.lastUsed = Date.now()
    return current
  }
  if (current) void disconnect(id)
  const failure = failureOf(cfg)
  if (failure && isWithin(RETRY_AFTER_MS, failure.at)) throw failure.problem
  const begun = connecting.get(id)
  if (begun?.fingerprint === wanted) return begun.connection
  const end = new AbortController()
  const own = { fingerprint: wanted, connection: openNew(cfg, end.signal), end }
  connecting.set(id, own)
  try {
    return await own.connection
  } finally {
    if (connecting.get(id) === own) connecting.delete(id)
  }
}

async function openNew(cfg: McpServerConfig, end: AbortSignal): Promise<LiveConnection> {
  const isCurrent = changeWatcher(cfg)
  let connection: LiveConnection
  try {
    connection = await openServer(cfg, undefined, end)
  } catch (error) {
    if (end.aborted) throw changedMeanwhile(cfg)
    const problem = problemOf(error, cfg)
    logFailure(cfg, 'connect', error, problem)
    if (isCurrent()) recordFailure(cfg, problem)
    throw problem
  }
  if (!isCurrent()) {
    closeQuietly(connection)
    throw changedMeanwhile(cfg)
  }
  keepConnection(cfg.id, connection)
  return connection
}

const changedMeanwhile = ({ name }: McpServerConfig) =>
  new McpProblem('config', {
    en: `${name} was changed while it was connecting. Try again.`,
    zh: `${name} 在连接时被改动了。请再试一次。`,
  })

/** Returns a function that tells whether the server is still there, switched on and has the same details. */
export function changeWatcher(cfg: McpServerConfig): () => boolean {
  const [epoch, wanted] = [epochs.get(cfg.id), fingerprint(cfg)]
  return () => {
    const entry = entryOf(cfg.id)
    if (!entry || entry.locked || !entry.cfg.enabled) return false
    return epochs.get(cfg.id) === epoch && fingerprint(entry.cfg) === wanted
  }
}

/** Returns the details of a server that can be used. Throws a `McpProblem` for all others. */
export function usableServer(id: string): McpServerConfig {
  const entry = entryOf(id)
  if (!entry) {
    throw new McpProblem('config', {
      en: `There is no MCP server “${id}”. Servers are added under Settings → MCP servers.`,
      zh: `没有「${id}」这个 MCP 服务器。可以在「设置 → MCP 服务器」里添加。`,
    })
  }
  const { cfg, locked } = entry
  if (locked) {
    throw new McpProblem('config', {
      en: `${cfg.name}'s saved details could not be read on this Mac. Open Settings → MCP servers, choose Edit and enter them again.`,
      zh: `在这台 Mac 上读不出 ${cfg.name} 保存的内容。请打开「设置 → MCP 服务器」，点「编辑」重新填写。`,
    })
  }
  if (!cfg.enabled) {
    throw new McpProblem('config', {
      en: `${cfg.name} is turned off in Settings → MCP servers.`,
      zh: `${cfg.name} 已在「设置 → MCP 服务器」里关闭。`,
    })
  }
  return cfg
}

/** Makes a connection the one that all calls to this server use. */
export function keepConnection(id: string, connection: LiveConnection): void {
  const { client, transportKind, tools } = connection
  // Some servers end as soon as they have listed their tools. The next call then starts them again.
  if (client.transport) live.set(id, connection)
  failed.delete(id)
  let hasComplained = false
  client.onclose = () => {
    if (live.get(id) === connection) live.delete(id)
  }
  client.onerror = (error) => {
    // A server that sends nonsense would fill the log.
    if (hasComplained) return
    hasComplained = true
    const status = statusOf(error)
    console.warn(`[mcp] ${id}: connection error${status === undefined ? '' : ` (HTTP ${status})`}`)
  }
  if (!isSweeping) setInterval(closeIdle, SWEEP_MS).unref()
  isSweeping = true
  console.log(`[mcp] connected ${id} (${transportKind}, ${tools.length} tools)`)
}

export function connectionOf(id: string): LiveConnection | undefined {
  return live.get(id)
}

/** Calls a tool of a server. Returns what the server has sent, whatever that is. */
export async function callServerTool(
  connection: LiveConnection,
  name: string,
  args: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const { ResultSchema } = await loadLibrary()
  const used = () => {
    connection.lastUsed = Date.now()
  }
  connection.busy++
  try {
    return await connection.client.request(
      { method: 'tools/call', params: { name, arguments: args } },
      ResultSchema,
      {
        timeout: CALL_TIMEOUT_MS,
        resetTimeoutOnProgress: true,
        maxTotalTimeout: CALL_MAX_MS,
        onprogress: used,
      },
    )
  } finally {
    connection.busy--
    used()
  }
}

/** Returns the last failure of a server, unless its details were changed since. */
export function failureOf(cfg: McpServerConfig): Failure | undefined {
  const failure = failed.get(cfg.id)
  return failure?.fingerprint === fingerprint(cfg) ? failure : undefined
}

/** Remembers why a server can't be used. The settings show it, and calls get it for a while without another attempt. */
export function recordFailure(cfg: McpServerConfig, problem: McpProblem): void {
  failed.set(cfg.id, { at: Date.now(), problem, fingerprint: fingerprint(cfg) })
}

/** Forgets the last failure. The returned function puts it back. */
export function forgetFailure(id: string): () => void {
  const failure = failed.get(id)
  failed.delete(id)
  return () => {
    if (failure) failed.set(id, failure)
  }
}

/** Ends what connects right now, or closes it as soon as it has connected. */
export function forgetConnecting(id: string): void {
  epochs.set(id, (epochs.get(id) ?? 0) + 1)
  endConnecting(id)
}

/**
 * Ends the program of a server that is just starting, since one that hangs would go on until the time is up. One that starts with
 * the details `wanted` may go on.
 */
export function endConnecting(id: string, wanted?: string): void {
  const begun = connecting.get(id)
  if (!begun || begun.fingerprint === wanted) return
  begun.end.abort()
  connecting.delete(id)
}

/** Closes the connection to a server. With `only`, a newer connection stays open. */
export async function disconnect(id: string, only?: LiveConnection): Promise<void> {
  const connection = live.get(id)
  if (!connection || (only && only !== connection)) return
  live.delete(id)
  const ended = connection.endSession?.() ?? Promise.resolve()
  await inTime(END_SESSION_MS, ended).catch(() => {})
  await connection.client.close().catch(() => {})
}

/**
 * Closes a connection that has stopped answering, for example since the computer has slept, so that the next call opens
 * another. To be called after a call has got no answer.
 */
export async function closeIfSilent(id: string, connection: LiveConnection): Promise<void> {
  const error = await connection.client.ping({ timeout: PING_TIMEOUT_MS }).catch((error) => error)
  const isSilent = factsOf(error).protocolCode === REQUEST_TIMED_OUT
  if (isSilent && connection.busy === 0) await disconnect(id, connection)
}

export function closeQuietly({ client }: LiveConnection): void {
  client.close().catch(() => {})
}

function closeIdle(): void {
  for (const [id, { busy, lastUsed }] of live) {
    if (busy === 0 && Date.now() - lastUsed > IDLE_MS) void disconnect(id)
  }
}

export function closeAllMcp(): void {
  for (const id of live.keys()) void disconnect(id)
}

export async function testServer(id: string): Promise<McpTestResult> {
  forgetFailure(id)
  await disconnect(id)
  try {
    return testResult(await connectTo(id))
  } catch (error) {
    return failedTest(error)
  }
}

export function testResult({ tools, transportKind }: LiveConnection): McpTestResult {
  const described = tools.map(({ name, description }) => ({
    name,
    description: clip(inOneLine(description), LONGEST_DESCRIPTION),
  }))
  return { ok: true, tools: described, transportKind }
}

export function failedTest(error: unknown): McpTestResult {
  if (!(error instanceof McpProblem)) return { ok: false, error: errMsg(error) }
  const needsSignIn = error.kind === 'sign-in'
  return { ok: false, error: shownProblem(error), ...(needsSignIn && { needsSignIn }) }
}
