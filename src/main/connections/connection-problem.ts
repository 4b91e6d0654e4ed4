// Puts every way in which a tool server can fail into a sentence for the user, who also reads where to mend it.

import { errMsg } from '../../shared/text.ts'
import { CONNECTION_CLOSED, factsOf, METHOD_NOT_FOUND, REQUEST_TIMED_OUT } from './protocol-library.ts'
import { quoted } from './server-secrets.ts'
import { hasTokens, signInLapsed } from './sign-in-records.ts'
import type { McpServerConfig } from './tool-servers.ts'

export type ProblemKind =
  | 'config'
  | 'start'
  | 'timeout'
  | 'unreachable'
  | 'not-mcp'
  | 'sign-in'
  | 'token'
  | 'registration'
  | 'cancelled'
  | 'forbidden'
  | 'busy'
  | 'server'
  | 'other'

/** Its message is shown to the user as it is, and holds no secret. */
export class McpProblem extends Error {
  readonly kind: ProblemKind

  constructor(kind: ProblemKind, message: string) {
    super(message)
    this.name = 'McpProblem'
    this.kind = kind
  }
}

/** How a sign-in in the browser ends without success. "needed" also stands for one that Ombrel may not begin by itself. */
export class SignInEnded extends Error {
  readonly reason: 'needed' | 'cancelled' | 'repeated' | 'timed-out'

  constructor(reason: SignInEnded['reason']) {
    super(`sign-in ${reason}`)
    this.name = 'SignInEnded'
    this.reason = reason
  }
}

const WHERE = 'Settings → MCP servers'
const LONGEST_START_QUOTE = 400

const CERTIFICATE = /CERT|SELF_SIGNED|UNABLE_TO_VERIFY/i
const NO_SUCH_NAME = ['ENOTFOUND', 'EAI_AGAIN']
const NO_CONNECTION = [
  'ECONNREFUSED',
  'ECONNRESET',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_HEADERS_TIMEOUT',
  'UND_ERR_SOCKET',
]
const NETWORK_WORDS = /fetch failed|network|socket hang up|terminated/i

/** `stderr` is what the program of a server has last said about itself. */
export function problemOf(error: unknown, cfg: McpServerConfig, stderr = ''): McpProblem {
  if (error instanceof McpProblem) return error
  return (
    signInProblem(error, cfg) ??
    answerProblem(error, cfg) ??
    (cfg.command ? startProblem(error, cfg, stderr) : addressProblem(error, cfg))
  )
}

/** Returns the status of the HTTP answer that an error stands for; -1 if the answer had an unexpected type. */
export function statusOf(error: unknown): number | undefined {
  return factsOf(error).status
}

export function hasOwnToken({ headers = {} }: McpServerConfig): boolean {
  return Object.keys(headers).some((name) => name.toLowerCase() === 'authorization')
}

function signInProblem(error: unknown, cfg: McpServerConfig): McpProblem | null {
  const { id, name, url = '' } = cfg
  const reason = error instanceof SignInEnded ? error.reason : null
  if (reason === 'cancelled') return new McpProblem('cancelled', `Sign-in to ${name} was not finished.`)
  if (reason === 'timed-out') {
    return new McpProblem(
      'cancelled',
      `Sign-in to ${name} was not finished in the browser. Choose Sign in to try again.`,
    )
  }
  if (/dynamic client registration/i.test(errMsg(error))) {
    return new McpProblem(
      'registration',
      `${name} only lets apps it already knows sign in, so Ombrel cannot sign in to it on its own. If it offers a personal access token or API key, paste that into the token field instead.`,
    )
  }
  if (reason === 'repeated') {
    return new McpProblem(
      'sign-in',
      `${name} asked for the sign-in again as soon as it was done, so Ombrel stopped there. Try Sign in once more — or paste a token under ${WHERE} if it gave you one.`,
    )
  }
  const { isUnauthorized, status } = factsOf(error)
  if (reason !== 'needed' && !isUnauthorized && status !== 401) return null
  if (hasOwnToken(cfg)) {
    return new McpProblem('token', `${name} did not accept the token. Check it under ${WHERE}.`)
  }
  if (hasTokens(id, url) || signInLapsed(id, url)) {
    return new McpProblem('sign-in', `${name} needs you to sign in again. Open ${WHERE} and choose Sign in.`)
  }
  return new McpProblem(
    'sign-in',
    `${name} needs you to sign in. Open ${WHERE} and choose Sign in — or paste a token there if it gave you one.`,
  )
}

function answerProblem(error: unknown, { name }: McpServerConfig): McpProblem | null {
  const { status, protocolCode } = factsOf(error)
  if (protocolCode === REQUEST_TIMED_OUT) return new McpProblem('timeout', `${name} took too long to answer.`)
  if (status === undefined) return null
  if (status === 403) {
    return new McpProblem('forbidden', `${name} says this account is not allowed to do that.`)
  }
  if (status === 429) return new McpProblem('busy', `${name} is asking for a pause. Try again in a minute.`)
  if (status >= 500) {
    return new McpProblem(
      'server',
      `${name} is having trouble on its side (${status}). Try again in a little while.`,
    )
  }
  return new McpProblem(
    'not-mcp',
    `That address did not answer like an MCP server. Check the address for ${name} under ${WHERE}.`,
  )
}

function startProblem(error: unknown, cfg: McpServerConfig, stderr: string): McpProblem {
  const { name, command } = cfg
  const code = causeCode(error)
  if (code === 'ENOENT') {
    return new McpProblem(
      'start',
      `Could not find “${command}” on this Mac. Check the command for ${name} under ${WHERE}.`,
    )
  }
  if (code === 'EACCES') {
    return new McpProblem(
      'start',
      `This Mac would not run “${command}”. Check the command for ${name} under ${WHERE}.`,
    )
  }
  const { protocolCode } = factsOf(error)
  if (protocolCode === METHOD_NOT_FOUND) {
    return new McpProblem(
      'not-mcp',
      `“${command}” did not answer like an MCP server. Check the command for ${name} under ${WHERE}.`,
    )
  }
  if (protocolCode === CONNECTION_CLOSED && !stderr) {
    return new McpProblem('start', `${name} stopped before it was ready. Check its command under ${WHERE}.`)
  }
  const said = quoted(cfg, stderr || errMsg(error), LONGEST_START_QUOTE)
  return new McpProblem('start', `${name} stopped before it was ready.${said}`)
}

function addressProblem(error: unknown, cfg: McpServerConfig): McpProblem {
  const { name } = cfg
  const code = causeCode(error)
  const words = errMsg(error)
  if (NO_SUCH_NAME.includes(code)) {
    return new McpProblem(
      'unreachable',
      `Could not find ${name}'s address. Check it under ${WHERE}, and that this Mac is online.`,
    )
  }
  if (CERTIFICATE.test(code)) {
    return new McpProblem(
      'unreachable',
      `Could not make a secure connection to ${name}. On a company network this is usually the network's own certificate.`,
    )
  }
  if (NO_CONNECTION.includes(code) || NETWORK_WORDS.test(words)) {
    return new McpProblem('unreachable', `Could not reach ${name}. Check the address and your connection.`)
  }
  if (factsOf(error).isOAuth) {
    return new McpProblem('sign-in', `Sign-in to ${name} did not go through.${quoted(cfg, words)}`)
  }
  return new McpProblem('other', `${name} is not working right now.${quoted(cfg, words)}`)
}

export function causeCode(error: unknown): string {
  const { cause, code } = (error ?? {}) as { cause?: { code?: unknown }; code?: unknown }
  const found = cause?.code ?? code
  return typeof found === 'string' ? found : ''
}

/** Names only the server and the kind of failure: what a server says may repeat the user's secrets. */
export function logFailure(
  cfg: McpServerConfig,
  where: 'connect' | 'sign-in' | 'call',
  error: unknown,
  problem: McpProblem,
): void {
  const status = statusOf(error)
  console.warn(`[mcp] ${cfg.id} ${where}: ${problem.kind}${status === undefined ? '' : ` (HTTP ${status})`}`)
}
