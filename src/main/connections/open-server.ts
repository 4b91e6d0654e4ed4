// Opens a connection to a tool server: by running its command, or at its address. Older servers have an address that
// speaks only through a stream of events.

import { createHash } from 'node:crypto'
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { desktop } from '../../platform/desktop.ts'
import { inTime } from '../../shared/in-time.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { byCharacters } from '../../shared/text.ts'
import { plainHttpOk } from './check-server.ts'
import { commandTransport } from './command-server.ts'
import { hasOwnToken, LONGEST_START_QUOTE, McpProblem, problemOf, statusOf } from './connection-problem.ts'
import { fetchTools, relister } from './fetch-tools.ts'
import { floodLimit, hasFlooded } from './flood-limit.ts'
import { factsOf, loadLibrary, REQUEST_TIMED_OUT } from './protocol-library.ts'
import { serverFetch } from './server-fetch.ts'
import type { McpServerConfig } from './server-list.ts'
import { quoted } from './server-secrets.ts'
import { quietProvider, type StoredProvider } from './sign-in-provider.ts'
import type { ToolInfo } from './tool-listing.ts'

export interface LiveConnection {
  client: Client
  /** The client forgets its transport when that is closed. */
  transport: Transport
  /** Ends the session on the server, if there is one. */
  endSession?: () => Promise<void>
  /** In the order of the server. */
  tools: ToolInfo[]
  lastUsed: number
  /** How many calls are running. */
  busy: number
  transportKind: 'stdio' | 'http' | 'sse'
  /** The details with which it was opened. */
  fingerprint: string
}

/** A sign-in that waits for the user, who is in the browser. */
export interface SignInSession {
  provider: StoredProvider
  /** Resolves to the code that the browser brings back. Rejects when the sign-in ends without one. */
  code(): Promise<string>
  close(): void
}

export const URL_CONNECT_TIMEOUT_MS = 20_000
const COMMAND_CONNECT_TIMEOUT_MS = 90_000
/** Some transports never answer at all, not even with the library's own time limit. */
const GUARD_MS = 2000

/** Throws a `McpProblem`, whose message the user may read. */
export async function openServer(
  cfg: McpServerConfig,
  signIn?: SignInSession,
  end?: AbortSignal,
): Promise<LiveConnection> {
  return cfg.command ? openCommand(cfg, end) : openAddress(cfg, signIn)
}

const fingerprints = new WeakMap<McpServerConfig, string>()

/** Returns a short text that changes with the details of a server, but not with its name. */
export function fingerprint(cfg: McpServerConfig): string {
  const known = fingerprints.get(cfg)
  if (known) return known
  const { url = '', headers, command = '', args = [], env } = cfg
  const details = JSON.stringify([url, sorted(headers), command, args, sorted(env)])
  const made = createHash('sha256').update(details).digest('hex').slice(0, 16)
  fingerprints.set(cfg, made)
  return made
}

function sorted(values: Record<string, string> = {}): [string, string][] {
  return Object.entries(values).sort(([one], [other]) => byCharacters(one, other))
}

async function openCommand(cfg: McpServerConfig, end?: AbortSignal): Promise<LiveConnection> {
  const transport = await commandTransport(cfg)
  try {
    return await connect(cfg, transport, 'stdio', COMMAND_CONNECT_TIMEOUT_MS, end)
  } catch (error) {
    const said = transport.lastWords()
    if (factsOf(error).protocolCode !== REQUEST_TIMED_OUT && !isGuard(error)) {
      throw problemOf(error, cfg, said)
    }
    const quote = quoted(cfg, said, LONGEST_START_QUOTE)
    throw new McpProblem(
      'timeout',
      {
        en: `${cfg.name} took too long to start. A first run can be slow while it downloads — try again in a minute.`,
        zh: `${cfg.name} 启动得太久。第一次运行要下载，可能比较慢——请过一分钟再试。`,
      },
      { said: quote },
    )
  }
}

function isGuard(error: unknown): boolean {
  return error instanceof McpProblem && error.kind === 'timeout'
}

async function openAddress(cfg: McpServerConfig, signIn?: SignInSession): Promise<LiveConnection> {
  const address = addressOf(cfg)
  const provider = hasOwnToken(cfg) ? undefined : (signIn?.provider ?? quietProvider(cfg.id, address.href))
  try {
    return await attempt(cfg, address, 'http', provider, signIn)
  } catch (error) {
    if (!mayBeOlder(statusOf(error))) throw problemOf(error, cfg)
    return attempt(cfg, address, 'sse', provider, signIn).catch((second) => {
      const problem = problemOf(second, cfg)
      throw problem.kind === 'other' || problem.kind === 'unreachable' ? problemOf(error, cfg) : problem
    })
  }
}

/** Returns whether a refusal may come from an older server, which doesn't know the current way to connect. */
function mayBeOlder(status = 0): boolean {
  return status === -1 || (status >= 400 && status < 500 && ![401, 403, 407, 408, 429].includes(status))
}

function addressOf({ name, url }: McpServerConfig): URL {
  const edit = { en: 'Edit it under Settings → MCP servers', zh: '请在「设置 → MCP 服务器」里修改' }
  if (!url) {
    throw new McpProblem('config', {
      en: `${name} has no address and no command. ${edit.en}.`,
      zh: `${name} 既没有地址，也没有命令。${edit.zh}。`,
    })
  }
  const address = URL.parse(url)
  if (!address) {
    throw new McpProblem('config', {
      en: `${name}'s address is not a web address. ${edit.en}.`,
      zh: `${name} 的地址不是网址。${edit.zh}。`,
    })
  }
  const isLocal = address.protocol === 'http:' && plainHttpOk(address.hostname)
  if (address.protocol === 'https:' || isLocal) return address
  throw new McpProblem('config', {
    en: `${name} has a plain http:// address on the internet, where a token can be read on the way. ${edit.en} to use https://.`,
    zh: `${name} 用的是互联网上的 http:// 地址，令牌在路上可能被人看到。${edit.zh}，改用 https://。`,
  })
}

/** Tries one kind of transport. If the server sends the user to the browser, the connection is made after that. */
async function attempt(
  cfg: McpServerConfig,
  address: URL,
  kind: 'http' | 'sse',
  provider?: StoredProvider,
  signIn?: SignInSession,
): Promise<LiveConnection> {
  const { StreamableHTTPClientTransport, SSEClientTransport } = await loadLibrary()
  const newTransport = () => {
    const limit = floodLimit(() => void transport.close())
    const options = { authProvider: provider, fetch: serverFetch(cfg, limit, provider) }
    const transport =
      kind === 'http'
        ? new StreamableHTTPClientTransport(address, options)
        : new SSEClientTransport(address, options)
    return limit.watch(transport)
  }
  const first = newTransport()
  try {
    return await connect(cfg, first, kind, URL_CONNECT_TIMEOUT_MS)
  } catch (error) {
    if (!signIn?.provider.redirected || !factsOf(error).isUnauthorized) throw error
  }
  const code = await signIn.code()
  const late = {
    en: `${cfg.name} took too long to finish the sign-in. Try Sign in again.`,
    zh: `${cfg.name} 太久没有完成登录。请再点「登录」。`,
  }
  await within(URL_CONNECT_TIMEOUT_MS, first.finishAuth(code), late)
  signIn.provider.redirected = false
  return connect(cfg, newTransport(), kind, URL_CONNECT_TIMEOUT_MS)
}

async function connect(
  cfg: McpServerConfig,
  transport: Transport & { terminateSession?: () => Promise<void> },
  transportKind: LiveConnection['transportKind'],
  timeout: number,
  signal?: AbortSignal,
): Promise<LiveConnection> {
  const { Client, ToolListChangedNotificationSchema } = await loadLibrary()
  const client = new Client({ name: 'ombrel', version: desktop.application.version }, { capabilities: {} })
  try {
    const late = { en: `${cfg.name} took too long to answer.`, zh: `${cfg.name} 太久没有回应。` }
    await within(timeout + GUARD_MS, client.connect(transport, { timeout, signal }), late)
    const connection: LiveConnection = {
      client,
      transport,
      endSession: transport.terminateSession && (() => transport.terminateSession!()),
      tools: await fetchTools(client),
      lastUsed: Date.now(),
      busy: 0,
      transportKind,
      fingerprint: fingerprint(cfg),
    }
    client.setNotificationHandler(ToolListChangedNotificationSchema, relister(connection))
    return connection
  } catch (error) {
    client.close().catch(() => {})
    transport.close().catch(() => {})
    if (!hasFlooded(transport)) throw error
    throw new McpProblem('server', {
      en: `${cfg.name} sent far more than Ombrel had asked for, so the connection was closed. If this happens again, turn it off under Settings → MCP servers.`,
      zh: `${cfg.name} 发来的内容远远超出 Ombrel 的请求，所以断开了连接。如果再次发生，请在「设置 → MCP 服务器」里关闭它。`,
    })
  }
}

/** Waits for work for at most `ms`, and then throws a problem with this message. */
export async function within<Result>(ms: number, work: Promise<Result>, late: Texts): Promise<Result> {
  const result = await inTime(ms, work)
  if (result === null) throw new McpProblem('timeout', late)
  return result
}
