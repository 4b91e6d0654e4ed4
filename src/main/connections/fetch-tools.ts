// Reads the list of tools that a server offers, and reads it again when the server says that it has changed.

import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { isRecord, list, onlyText, record } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import { factsOf, loadLibrary, METHOD_NOT_FOUND } from './protocol-library.ts'
import type { ToolInfo } from './tool-listing.ts'

const LIST_TIMEOUT_MS = 20_000
/** Some servers announce new tools all the time, or whenever somebody reads the list. */
const REST_MS = 1000
const MOST_PAGES = 20
const MOST_TOOLS = 1000
const LONGEST_DESCRIPTION = 1200

/** Returns a function that reads the tools again: at once, or as soon as an earlier reading has ended. */
export function relister(connection: { client: Client; tools: ToolInfo[] }): () => Promise<void> {
  let [isReading, isOutdated] = [false, false]
  return async () => {
    isOutdated = true
    if (isReading) return
    isReading = true
    while (isOutdated) {
      isOutdated = false
      connection.tools = await fetchTools(connection.client).catch(() => connection.tools)
      await delay(REST_MS)
    }
    isReading = false
  }
}

export async function fetchTools(client: Client): Promise<ToolInfo[]> {
  const { ResultSchema } = await loadLibrary()
  const tools: ToolInfo[] = []
  const end = Date.now() + LIST_TIMEOUT_MS
  let cursor: string | undefined
  for (let page = 0; page < MOST_PAGES && tools.length < MOST_TOOLS; page++) {
    const request = { method: 'tools/list' as const, ...(cursor && { params: { cursor } }) }
    const answer = await client
      .request(request, ResultSchema, { timeout: LIST_TIMEOUT_MS })
      .catch((error): Record<string, unknown> => {
        // A server that offers only prompts or files has no such list.
        if (factsOf(error).protocolCode === METHOD_NOT_FOUND) return {}
        throw error
      })
    tools.push(...list(answer.tools).filter(isRecord).flatMap(toolInfo))
    cursor = onlyText(answer.nextCursor)
    // With a slow server, the tools so far have to do.
    if (!cursor || Date.now() > end) break
  }
  return tools.slice(0, MOST_TOOLS)
}

function toolInfo(tool: Record<string, unknown>): ToolInfo[] {
  const { name, description, inputSchema } = tool
  if (typeof name !== 'string' || !name) return []
  const { readOnlyHint, destructiveHint, openWorldHint } = record(tool.annotations)
  const info = {
    name,
    description: (onlyText(description) ?? '').slice(0, LONGEST_DESCRIPTION),
    inputSchema: isRecord(inputSchema) ? inputSchema : { type: 'object' },
    ...(typeof readOnlyHint === 'boolean' && { readOnly: readOnlyHint }),
    ...(typeof destructiveHint === 'boolean' && { destructive: destructiveHint }),
    ...(typeof openWorldHint === 'boolean' && { openWorld: openWorldHint }),
  }
  return [info]
}
