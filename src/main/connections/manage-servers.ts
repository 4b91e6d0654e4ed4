// What the settings do with the user's tool servers.

import type { McpServerInfo } from '../../shared/contract/mcp.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { normalize } from './check-server.ts'
import { hasOwnToken, shownProblem } from './connection-problem.ts'
import { maskedAddress, maskedArguments } from './masked-secrets.ts'
import { fingerprint } from './open-server.ts'
import {
  connectionOf,
  disconnect,
  endConnecting,
  failureOf,
  forgetConnecting,
  forgetFailure,
} from './server-connections.ts'
import {
  dropServer,
  entryOf,
  type McpServerConfig,
  readEntries,
  type ServerEntry,
  saveServer,
  switchServer,
} from './server-list.ts'
import { clearAuth, hasTokens, signInLapsed } from './sign-in-records.ts'

const LONGEST_ID = 40

export function listServers(): McpServerInfo[] {
  return readEntries().map(infoOf)
}

/** Throws an error that the user may read, as `updateServer` does. */
export function addServer(input: unknown): McpServerInfo {
  const checked = normalize(input)
  const cfg = { id: newId(checked.name), enabled: true, ...checked }
  saveServer(cfg)
  return infoOf({ cfg, locked: false })
}

const GONE = { en: 'That server is no longer in the list.', zh: '这个服务器已经不在列表里了。' }

export async function updateServer(id: string, input: unknown): Promise<McpServerInfo> {
  const entry = entryOf(id)
  if (!entry) throw new ErrorForUser(GONE)
  const cfg = { id, enabled: entry.cfg.enabled, ...normalize(input, entry.locked ? undefined : entry.cfg) }
  saveServer(cfg)
  if (cfg.url !== entry.cfg.url) clearAuth(id)
  forgetFailure(id)
  endConnecting(id, fingerprint(cfg))
  // A server that only got another name may be in the middle of a call.
  if (connectionOf(id)?.fingerprint !== fingerprint(cfg)) await disconnect(id)
  return infoOf({ cfg, locked: false })
}

/** Returns false when there is no such server. */
export async function removeServer(id: string): Promise<boolean> {
  if (!dropServer(id)) return false
  forgetFailure(id)
  forgetConnecting(id)
  clearAuth(id)
  await disconnect(id)
  return true
}

export async function setServerEnabled(id: string, enabled: boolean): Promise<void> {
  switchServer(id, enabled)
  forgetFailure(id)
  if (enabled) return
  forgetConnecting(id)
  await disconnect(id)
}

function newId(name: string): string {
  const words = name
    .toLowerCase()
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}]+/gu, '-')
  const base = words.replace(/^-|-$/g, '').slice(0, LONGEST_ID) || `server-${Date.now().toString(36)}`
  let id = base
  while (entryOf(id)) id = `${base}-${Math.random().toString(36).slice(2, 5)}`
  return id
}

function infoOf({ cfg, locked }: ServerEntry): McpServerInfo {
  const { id, name, enabled, url, command, args, headers = {}, env = {} } = cfg
  const connection = connectionOf(id)
  const failure = connection ? undefined : failureOf(cfg)
  return {
    id,
    name,
    enabled,
    ...(url && { url: maskedAddress(url) }),
    ...(command && { command }),
    ...(args && { args: maskedArguments(args) }),
    headerNames: Object.keys(headers),
    envNames: Object.keys(env),
    auth: authOf(cfg, failure?.problem.kind === 'sign-in'),
    ...(locked && { locked }),
    connected: Boolean(connection),
    ...(connection && { toolCount: connection.tools.length, transportKind: connection.transportKind }),
    ...(failure && { lastError: shownProblem(failure.problem) }),
  }
}

function authOf(cfg: McpServerConfig, wantsSignIn: boolean): McpServerInfo['auth'] {
  const { id, url } = cfg
  if (hasOwnToken(cfg)) return 'token'
  if (wantsSignIn || (url && signInLapsed(id, url))) return 'needs-sign-in'
  return url && hasTokens(id, url) ? 'signed-in' : 'none'
}
