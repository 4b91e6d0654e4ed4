// The list of the user's tool servers. Only their names can be read in its file: addresses, commands and keys are sealed.
// A server that was sealed on another machine stays in the file as it is, until the user enters its details again.

import { rmSync } from 'node:fs'
import { isRecord, list, onlyText, parsedJson, record, rowsOf, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readJson } from '../foundation/read-text.ts'
import { rereadChanged } from '../foundation/reread-changed.ts'
import { stateFile } from '../foundation/state-file.ts'
import { seal, unseal } from './sealed-text.ts'

export interface McpServerConfig {
  id: string
  name: string
  enabled: boolean
  url?: string
  headers?: Record<string, string>
  command?: string
  args?: string[]
  env?: Record<string, string>
}

interface StoredMcpServer {
  id: string
  name: string
  enabled: boolean
  sealed: unknown
}

/** A server of the list. If it is locked, its details can't be read on this machine. */
export interface ServerEntry {
  cfg: McpServerConfig
  locked: boolean
}

const path = () => dataPath('bot', 'mcp-servers.json')
const file = stateFile(path, storedServers, 0o600)

function storedServers(stored: Record<string, unknown>): { version: 2; servers: StoredMcpServer[] } {
  const servers = list(stored.servers)
    .filter(isRecord)
    .filter(({ id }) => typeof id === 'string')
  return { version: 2, servers: servers as unknown as StoredMcpServer[] }
}

/** Every call of a tool looks up its server here, so the file is only read again when it has changed. */
const knownServers = rereadChanged(() =>
  file.read().servers.map((stored) => ({ stored, entry: entryFor(stored) })),
)

/** Callers share the entries, so they must not change them. */
export function readEntries(): ServerEntry[] {
  if (!knownServers(path())) takeOverEarlier()
  const known = knownServers(path()) ?? []
  return known.map(({ stored, entry }) => (entry.locked ? entryFor(stored) : entry))
}

/**
 * Earlier versions kept the servers of all accounts in one readable file. The first account that looks for its servers takes them over.
 */
function takeOverEarlier(): void {
  const earlier = dataPath('mcp-servers.json')
  const { servers } = storedServers(record(readJson(earlier)))
  if (servers.length === 0) return
  try {
    file.write({ version: 2, servers: servers.map((server) => storedFrom({ ...server })) })
    rmSync(earlier)
    console.log(`[mcp] moved ${servers.length} server(s) into the account's own folder`)
  } catch (error) {
    console.warn('[mcp] the earlier list of servers stays where it is:', error)
  }
}

function storedFrom(earlier: Record<string, unknown>): StoredMcpServer {
  const { id, name, enabled } = earlier
  const named = { id: String(id), name: onlyText(name) || String(id), enabled: enabled !== false }
  return toStored({ ...named, ...detailsIn(earlier) })
}

export function entryOf(id: string): ServerEntry | undefined {
  return readEntries().find(({ cfg }) => cfg.id === id)
}

/** Returns the servers that can be used: those that are switched on and can be read. */
export function enabledConfigs(): McpServerConfig[] {
  return readEntries().flatMap(({ cfg, locked }) => (locked || !cfg.enabled ? [] : cfg))
}

function entryFor({ id, name, enabled, sealed }: StoredMcpServer): ServerEntry {
  const base = { id, name: onlyText(name) || id, enabled: enabled !== false }
  const details = parsedJson(unseal(sealed) ?? '')
  if (!isRecord(details)) return { cfg: base, locked: true }
  return { cfg: { ...base, ...detailsIn(details) }, locked: false }
}

type Details = Pick<McpServerConfig, 'url' | 'headers' | 'command' | 'args' | 'env'>

/** Returns the details that a record holds, without the empty ones. */
function detailsIn(stored: Record<string, unknown>): Details {
  const [url, command, args] = [onlyText(stored.url), onlyText(stored.command), texts(stored.args)]
  const [headers, env] = [textsByName(stored.headers), textsByName(stored.env)]
  return {
    ...(url && { url }),
    ...(Object.keys(headers).length > 0 && { headers }),
    ...(command && { command }),
    ...(args.length > 0 && { args }),
    ...(Object.keys(env).length > 0 && { env }),
  }
}

export function textsByName(value: unknown): Record<string, string> {
  return rowsOf(record(value), onlyText)
}

function toStored(cfg: McpServerConfig): StoredMcpServer {
  const sealed = seal(JSON.stringify(detailsIn({ ...cfg })))
  return { id: cfg.id, name: cfg.name, enabled: cfg.enabled, sealed }
}

/** Adds a server to the list, or replaces the one with the same id. */
export function saveServer(cfg: McpServerConfig): void {
  file.change(({ servers }) => {
    const at = servers.findIndex(({ id }) => id === cfg.id)
    servers.splice(at < 0 ? servers.length : at, 1, toStored(cfg))
  })
}

/** Returns false when there is no such server. */
export function dropServer(id: string): boolean {
  if (!entryOf(id)) return false
  file.change((state) => {
    state.servers = state.servers.filter((server) => server.id !== id)
  })
  return true
}

export function switchServer(id: string, enabled: boolean): void {
  if (!entryOf(id)) return
  file.change(({ servers }) => {
    for (const server of servers) if (server.id === id) server.enabled = enabled
  })
}
