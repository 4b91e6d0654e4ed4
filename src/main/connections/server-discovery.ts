// Tells the model which tool servers the user has, and for what. It can then ask each server for more.

import { inTime } from '../../shared/in-time.ts'
import { clip, inOneLine, lowerCase } from '../../shared/text.ts'
import { hasChinese } from '../../shared/words/language-of-text.ts'
import { terms } from '../../shared/words/terms.ts'
import { plainNames, skillIdOf } from './call-server.ts'
import { problemOf } from './connection-problem.ts'
import { fingerprint } from './open-server.ts'
import { changeWatcher, connectionOf, connectTo } from './server-connections.ts'
import { enabledConfigs, type McpServerConfig } from './server-list.ts'
import type { ToolInfo } from './tool-listing.ts'

const PATIENCE_MS = 8000
const NAMES_IN_SEARCH = 12
const NAMES_IN_LINE = 10
const LONGEST_NAME = 60

const HEADING = `EXTERNAL MCP SERVERS (call with call_skill, skill_id as shown; tool_name '' lists a server's tools with their parameters, and tool_name '' with arguments {"tool": "<name>"} gives one tool in full):`

/** Returns the servers that may serve a purpose, as an addition to the list of skills. Empty if there are none. */
export async function discoverBlock(query: string): Promise<string> {
  const lines = await Promise.all(enabledConfigs().map((cfg) => foundLine(cfg, query)))
  const found = lines.filter(Boolean)
  return found.length > 0 ? `\n\n${[HEADING, ...found].join('\n')}` : ''
}

async function foundLine(cfg: McpServerConfig, query: string): Promise<string> {
  const name = nameOf(cfg)
  const line = (state: string) => `- ${skillIdOf(cfg.id)} — ${name} (external MCP server${state}`
  try {
    const tools = await toolsInTime(cfg)
    if (!tools) return line('; still starting — its tools will be listed when you call it)')
    const about = [name, ...tools.flatMap((tool) => [tool.name, tool.description])].join('\n')
    return serves(query, about) ? line(`, ${tools.length} tools): ${firstNames(tools, NAMES_IN_SEARCH)}`) : ''
  } catch (error) {
    return line(`; not available right now: ${problemOf(error, cfg).ownWords})`)
  }
}

/** Whether a text has one of the words of a query, perhaps with another ending. */
function serves(query: string, about: string): boolean {
  const words = terms(query).map((word) => word.slice(0, Math.max(4, word.length - 3)))
  // Hardly any server describes its tools in Chinese.
  if (words.length === 0 || (hasChinese(query) && !hasChinese(about))) return true
  const searched = lowerCase(about)
  return words.some((word) => searched.includes(word))
}

/** Returns a line that names all servers. Never connects to any of them, since it is needed for each message. */
export function connectedLine(): string {
  const items = enabledConfigs().map((cfg) => {
    const tools = knownTools(cfg)
    const names = tools ? firstNames(tools, NAMES_IN_LINE) : 'tools listed on first call'
    return `${skillIdOf(cfg.id)} (${nameOf(cfg)}): ${names}`
  })
  if (items.length === 0) return ''
  return `Connected external MCP servers — use call_skill with these skill ids for anything they cover: ${items.join(' · ')}`
}

const nameOf = ({ name }: McpServerConfig) => clip(inOneLine(name), LONGEST_NAME)

function firstNames(tools: ToolInfo[], most: number): string {
  return plainNames(tools).slice(0, most).join(', ') + (tools.length > most ? ', …' : '')
}

/**
 * The tools that servers had when they were last connected, so that not every search has to start all servers again. Another account
 * may have others.
 */
const lastTools = new Map<string, { isCurrent: () => boolean; tools: ToolInfo[] }>()

function knownTools(cfg: McpServerConfig): ToolInfo[] | undefined {
  const connection = connectionOf(cfg.id)
  if (connection?.fingerprint === fingerprint(cfg)) {
    lastTools.set(cfg.id, { isCurrent: changeWatcher(cfg), tools: connection.tools })
  }
  const known = lastTools.get(cfg.id)
  return known?.isCurrent() ? known.tools : undefined
}

/** Servers that were still connecting when an earlier search gave up waiting for them. */
const slow = new Set<string>()

/** Returns null if the server needs too long to connect. It goes on connecting then. */
async function toolsInTime(cfg: McpServerConfig): Promise<ToolInfo[] | null> {
  const known = knownTools(cfg)
  if (known) return known
  const { id } = cfg
  let isWaiting = true
  const connecting = connectTo(id).finally(() => {
    isWaiting = false
    slow.delete(id)
  })
  const connection = await inTime(slow.has(id) ? 0 : PATIENCE_MS, connecting)
  if (isWaiting) slow.add(id)
  return connection?.tools ?? null
}
