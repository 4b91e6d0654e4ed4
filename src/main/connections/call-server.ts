// The assistant's calls to the tool servers of the user. For the assistant, such a server is a skill whose id begins with "mcp:".
// Nothing here throws: the model reads what went wrong, and whether the call may have gone through all the same.

import { clip, errMsg, inOneLine } from '../../shared/text.ts'
import { onlyText, record, trimmed } from '../../shared/untrusted.ts'
import { causeCode, logFailure, McpProblem, problemOf, statusOf } from './connection-problem.ts'
import { hasFlooded } from './flood-limit.ts'
import { fingerprint, type LiveConnection } from './open-server.ts'
import { CONNECTION_CLOSED, factsOf, INVALID_PARAMETERS, REQUEST_TIMED_OUT } from './protocol-library.ts'
import {
  callServerTool,
  closeIfSilent,
  connectionOf,
  connectTo,
  disconnect,
  recordFailure,
} from './server-connections.ts'
import { entryOf, type McpServerConfig, readEntries } from './server-list.ts'
import { keysOf, secretsOf, withoutSecrets } from './server-secrets.ts'
import { classifyExternalTool, isPlainToolName, type ToolKind } from './tool-kind.ts'
import {
  nearestNames,
  paramSummary,
  quotedInstructions,
  type ToolInfo,
  toolDetails,
  toolListing,
} from './tool-listing.ts'
import { renderToolResult } from './tool-result.ts'

export interface McpCallResult {
  text: string
  isError: boolean
  /**
   * Whose words the text contains: "own" are only those of Ombrel, "server" also those of the server about itself, such as the
   * names of its tools, and "content" whatever a tool has found or done.
   */
  from: 'own' | 'server' | 'content'
  /** Set when the call may have gone through, although it got no answer. */
  isUnsure?: true
}

const PREFIX = 'mcp:'
const LONGEST_WANTED = 80
const LONGEST_ERROR = 600
/** An error can be as long as the server likes. */
const LOOKED_AT = 10_000
const MOST_PARAMETERS = 30

export function isExternalSkill(skillId: string): boolean {
  return skillId.startsWith(PREFIX)
}

export const skillIdOf = (serverId: string) => PREFIX + serverId
export const serverIdOf = (skillId: string) => skillId.slice(PREFIX.length)

/** Returns the name that the user has given to a server, with its id if another one has the same name. */
export function nameOfServer(skillId: string): string | undefined {
  const id = serverIdOf(skillId)
  const name = entryOf(id)?.cfg.name
  return readEntries().filter(({ cfg }) => cfg.name === name).length > 1 ? `${name} (${id})` : name
}

/**
 * Returns a short text that changes with the details of a server. A new server can have the id of one that was removed, but not its
 * details.
 */
export function detailsOfServer(skillId: string): string | undefined {
  const entry = entryOf(serverIdOf(skillId))
  return entry && fingerprint(entry.cfg)
}

/** Connects to the server, so that `externalCallKind` knows what it says about its tools. */
export async function readyExternal(skillId: string): Promise<void> {
  await connectTo(serverIdOf(skillId)).catch(() => {})
}

/** What a call does, as far as that can be told before it runs. `said` is what the user has written. */
export function externalCallKind(
  skillId: string,
  toolName: string,
  args: Record<string, unknown>,
  said = '',
): ToolKind {
  const id = serverIdOf(skillId)
  const tool = toolOf(connectionOf(id), toolName) ?? { name: toolName }
  const host = URL.parse(entryOf(id)?.cfg.url ?? '')?.hostname
  return classifyExternalTool({ ...tool, owner: id, host }, args, said)
}

/** Calls a tool. Without a name, it describes the tools, or the one that the arguments name. */
export async function callExternal(
  skillId: string,
  toolName: string,
  args: Record<string, unknown>,
): Promise<McpCallResult> {
  const id = serverIdOf(skillId)
  const cfg = entryOf(id)?.cfg ?? { id, name: id, enabled: false }
  const connection = await connectTo(id).catch((error) => problemOf(error, cfg))
  if (connection instanceof McpProblem) {
    const { kind, message } = connection
    return { text: message, isError: true, from: kind === 'config' ? 'own' : 'server' }
  }
  const wanted = toolName || trimmed(args.tool)
  if (!wanted) {
    const listing = toolListing(skillId, connection.tools, { query: onlyText(args.query) })
    const text = listing + quotedInstructions(connection.client.getInstructions())
    return { text, isError: false, from: 'server' }
  }
  const tool = toolOf(connection, wanted)
  if (!tool) {
    const nearest = nearestNames(wanted, plainNames(connection.tools)).join(', ') || '(none)'
    const rest = toolName && ' tool_name "" lists them all.'
    const text = `${skillId} has no tool named "${clip(inOneLine(wanted), LONGEST_WANTED)}". Closest: ${nearest}.${rest}`
    return { text, isError: true, from: 'server' }
  }
  if (!toolName) return { text: toolDetails(skillId, tool), isError: false, from: 'server' }
  return makeCall(cfg, connection, tool, args)
}

/** The names of the arguments that the tools of a server take. */
export function fieldsOfServer(skillId: string): Set<string> {
  const { tools = [] } = connectionOf(serverIdOf(skillId)) ?? {}
  return new Set(tools.flatMap(({ inputSchema }) => Object.keys(record(inputSchema.properties))))
}

const toolOf = (connection: LiveConnection | undefined, wanted: string) =>
  connection?.tools.find(({ name }) => name === wanted)

/** The names that may stand among Ombrel's own words to the model. */
export function plainNames(tools: ToolInfo[]): string[] {
  return tools.map(({ name }) => name).filter(isPlainToolName)
}

/** Makes a call. If the server has forgotten the session and so refuses the call, it is made once more in a new one. */
async function makeCall(
  cfg: McpServerConfig,
  connection: LiveConnection,
  tool: ToolInfo,
  args: Record<string, unknown>,
): Promise<McpCallResult> {
  let used = connection
  try {
    const result = await callServerTool(used, tool.name, args).catch(async (error) => {
      if (!isSessionGone(error)) throw error
      await disconnect(cfg.id, used)
      used = await connectTo(cfg.id)
      return callServerTool(used, tool.name, args)
    })
    const { text, isError } = renderToolResult(result)
    // What a tool has found is the user's own, and the assistant may write it into a file: there, a password can be any word.
    return { text: isError ? withoutSecrets(text, keysOf(cfg)) : text, isError, from: 'content' }
  } catch (error) {
    return callFailure(error, cfg, tool, used)
  }
}

/** Whether a call was refused, or not even sent, because its connection is no longer valid. */
function isSessionGone(error: unknown): boolean {
  const status = statusOf(error)
  if (status !== undefined) return status === 404 || (status === 400 && /session/i.test(errMsg(error)))
  return /^not connected$/i.test(errMsg(error).trim())
}

/** `used` is the connection of the call. By now, the server may have another one, which serves other calls. */
function callFailure(
  error: unknown,
  cfg: McpServerConfig,
  tool: ToolInfo,
  used: LiveConnection,
): McpCallResult {
  const { id, name } = cfg
  const { protocolCode } = factsOf(error)
  const failed = { isError: true } as const
  if (protocolCode === undefined) return connectionFailure(error, cfg, tool, used)
  // Servers use the codes of the library for errors of their own too.
  if (protocolCode === REQUEST_TIMED_OUT && /time(?:d out|out)/i.test(errMsg(error))) {
    void closeIfSilent(id, used)
    const text = `${tool.name} did not answer in time and was stopped. It may or may not have gone through on ${name}'s side — check before trying it again.`
    return { ...failed, text, from: 'server', isUnsure: true }
  }
  if (protocolCode === CONNECTION_CLOSED && /connection closed/i.test(errMsg(error))) {
    void disconnect(id, used)
    const what = hasFlooded(used.transport)
      ? `${tool.name} answered with far more than Ombrel can read, so the connection to ${name} was closed. Ask for less at a time.`
      : `The connection to ${name} dropped during ${tool.name}.`
    const text = `${what} ${MAY_BE_DONE}`
    return { ...failed, text, from: 'server', isUnsure: true }
  }
  const message = errMsg(error)
    .slice(0, LOOKED_AT)
    .replace(/^MCP error -?\d+:\s*/, '')
  const said = clip(inOneLine(withoutSecrets(message, secretsOf(cfg))), LONGEST_ERROR)
  if (protocolCode !== INVALID_PARAMETERS) {
    return { ...failed, text: `${tool.name} failed: ${said}`, from: 'content' }
  }
  const parameters = paramSummary(tool.inputSchema, MOST_PARAMETERS) || '(none)'
  const text = `${tool.name} did not accept those arguments: ${said}\nIts parameters: ${parameters}. For the full details: tool_name "" with arguments {"tool": "${tool.name}"}.`
  return { ...failed, text, from: 'content' }
}

const MAY_BE_DONE = 'It may or may not have gone through — check before trying it again.'

function connectionFailure(
  error: unknown,
  cfg: McpServerConfig,
  tool: ToolInfo,
  used: LiveConnection,
): McpCallResult {
  const problem = problemOf(error, cfg)
  const { kind, message } = problem
  logFailure(cfg, 'call', error, problem)
  const wantsSignIn = kind === 'sign-in' || kind === 'token'
  // The settings then show that the user has to sign in, unless they have done so during the call.
  if (wantsSignIn && connectionOf(cfg.id) === used) recordFailure(cfg, problem)
  void disconnect(cfg.id, used)
  const failed = { isError: true, from: 'server' } as const
  if (wantsSignIn || neverBegan(error)) return { ...failed, text: message }
  return { ...failed, text: `${message} This happened during ${tool.name}. ${MAY_BE_DONE}`, isUnsure: true }
}

const NEVER_SENT = 'ECONNREFUSED ENOTFOUND EAI_AGAIN EHOSTUNREACH ENETUNREACH UND_ERR_CONNECT_TIMEOUT'.split(
  ' ',
)

/** Whether the server has refused a call or never got it. */
function neverBegan(error: unknown): boolean {
  const status = statusOf(error) ?? 0
  // While a call runs, only a new connection fails with such a problem.
  if (error instanceof McpProblem) return true
  // With 408, something on the way has given up waiting.
  return (status >= 400 && status < 500 && status !== 408) || NEVER_SENT.includes(causeCode(error))
}
