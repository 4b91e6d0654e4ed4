// Earlier versions kept the tool servers of all accounts in one readable file. The first account that looks for its
// servers takes them over.

import { rmSync } from 'node:fs'
import { isRecord, list, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readJson } from '../foundation/read-text.ts'

/** Deletes the earlier file once `store` has stored its servers. */
export function takeOverEarlierServers(store: (servers: Record<string, unknown>[]) => void): void {
  const path = dataPath('mcp-servers.json')
  const servers = list(record(readJson(path)).servers)
    .filter(isRecord)
    .filter(({ id }) => typeof id === 'string')
  if (servers.length === 0) return
  try {
    store(servers)
    rmSync(path)
    console.log(`[mcp] moved ${servers.length} server(s) into the account's own folder`)
  } catch (error) {
    console.warn('[mcp] the earlier list of servers stays where it is:', error)
  }
}
