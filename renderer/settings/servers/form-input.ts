// Turns a saved tool server into what its form shows, and the form into what the core stores. The form shows a saved secret as
// `MCP_KEEP_SECRET`, and the core keeps the secret when it gets this back.

import { MCP_KEEP_SECRET, type McpServerInfo, type McpServerInput } from '../../../src/shared/contract/mcp.ts'
import { formatCommandLine, parseCommandLine, parsePairLines } from './command-line.ts'

export interface McpServerForm {
  name: string
  url: string
  token: string
  /** Lines such as "Name: value". */
  headers: string
  command: string
  /** Lines such as "NAME=value". */
  env: string
}

export const MCP_EMPTY_FORM: McpServerForm = {
  name: '',
  url: '',
  token: '',
  headers: '',
  command: '',
  env: '',
}

const isAuthorization = (header: string) => header.toLowerCase() === 'authorization'

export function mcpFormOf(saved: McpServerInfo): McpServerForm {
  const { name, url = '', command, args, headerNames, envNames } = saved
  // Nothing else is known of a server whose details can't be read.
  if (saved.locked) return { ...MCP_EMPTY_FORM, name }
  const others = headerNames.filter((header) => !isAuthorization(header))
  return {
    name,
    url,
    token: others.length < headerNames.length ? MCP_KEEP_SECRET : '',
    headers: others.map((header) => `${header}: ${MCP_KEEP_SECRET}`).join('\n'),
    command: command ? formatCommandLine(command, args) : '',
    env: envNames.map((variable) => `${variable}=${MCP_KEEP_SECRET}`).join('\n'),
  }
}

/** What is wrong with the form: no name, neither address nor command, unreadable lines, or a mask that was changed in part. */
export type FormProblem = 'name' | 'place' | 'headers' | 'env' | 'mask'

export function mcpInputOf(form: McpServerForm, saved?: McpServerInfo): McpServerInput | FormProblem {
  const name = form.name.trim()
  if (!name) return 'name'
  const url = form.url.trim()
  if (url) {
    const headers = headersOf(form, saved)
    if (!headers) return 'headers'
    return isMaskDamaged(headers) ? 'mask' : { name, url, headers }
  }
  const line = parseCommandLine(form.command)
  if (!line) return 'place'
  const entries = parsePairLines(form.env, '=')
  if (!entries) return 'env'
  const env = { ...line.env, ...entries }
  return isMaskDamaged(env) ? 'mask' : { name, command: line.command, args: line.args, env }
}

function headersOf({ token, headers }: McpServerForm, saved?: McpServerInfo): Record<string, string> | null {
  const lines = parsePairLines(headers, ':')
  if (!lines) return null
  const others = Object.entries(lines).filter(([header]) => !isAuthorization(header))
  const authorization = authorizationOf(token.trim())
  if (authorization) others.push([saved?.headerNames.find(isAuthorization) ?? 'Authorization', authorization])
  return Object.fromEntries(others)
}

function authorizationOf(token: string): string {
  const isWhole = !token || token === MCP_KEEP_SECRET || /^(?:bearer|basic|token) /i.test(token)
  return isWhole ? token : `Bearer ${token}`
}

/** Dots that the user has left beside typed text would be stored as a part of the secret. */
const isMaskDamaged = (secrets: Record<string, string>) =>
  Object.values(secrets).some((secret) => secret !== MCP_KEEP_SECRET && secret.includes(MCP_KEEP_SECRET[0]!))
