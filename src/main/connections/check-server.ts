// Checks what the user has filled in for a tool server. Every error is a sentence for the form.

import { MCP_KEEP_SECRET } from '../../shared/defaults.ts'
import { record, texts, trimmed } from '../../shared/untrusted.ts'
import { replaceInAddress, replaceInArguments, savedInPlaceOfMasks, secretsByName } from './masked-secrets.ts'
import { type McpServerConfig, textsByName } from './tool-servers.ts'

type CheckedServer = Omit<McpServerConfig, 'id' | 'enabled'>
type Sent = Record<string, unknown>

const LONGEST_NAME = 80
const HEADER_NAME = /^[A-Za-z0-9`!#$%&'*+.^_|~-]+$/
/** Quotation marks and invisible characters get into a key when it is copied from a text. */
const NOT_IN_HEADER = /[^\t\x20-\x7e\x80-\xff]/
const ENV_NAME = /^[A-Za-z_][A-Za-z0-9_]*$/
const LOCAL_NAME = /^(?:localhost|::1|[^.:]+|.*\.(?:localhost|local|internal|lan))$/
const LOCAL_NUMBERS =
  /^(?:127|10|192\.168|172\.(?:1[6-9]|2\d|3[01])|169\.254|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./
const FOUR_NUMBERS = /^\d+\.\d+\.\d+\.\d+$/

/** Throws an error that the user may read. `existing` has the secrets that come back as masks. */
export function normalize(input: unknown, existing?: McpServerConfig): CheckedServer {
  const sent = record(input)
  const name = trimmed(sent.name).slice(0, LONGEST_NAME)
  const [url, command] = [trimmed(sent.url), trimmed(sent.command)]
  if (!name) throw new Error('Give the server a name.')
  if (!url && !command) throw new Error('Give either a server address or a command to run.')
  if (url && command) throw new Error('Give a server address or a command, not both.')
  return { name, ...(url ? byAddress(url, sent, existing) : byCommand(command, sent, existing)) }
}

function byAddress(url: string, sent: Sent, existing?: McpServerConfig): Partial<CheckedServer> {
  const address = URL.parse(url)
  if (!address) {
    throw new Error(
      'That server address is not a web address. It should look like https://mcp.example.com/mcp.',
    )
  }
  if (address.protocol !== 'https:' && address.protocol !== 'http:') {
    throw new Error('The server address must start with https://.')
  }
  if (address.protocol === 'http:' && !plainHttpOk(address.hostname)) {
    throw new Error(
      'Use an https:// address for a server on the internet. Plain http:// is only for this Mac or your own network.',
    )
  }
  // A saved secret never follows a server to another place.
  const hasMoved = existing?.url !== undefined && URL.parse(existing.url)?.origin !== address.origin
  const headers = keptValues(sent.headers, existing?.headers, 'the header', hasMoved)
  for (const [name, value] of Object.entries(headers)) {
    if (!HEADER_NAME.test(name)) {
      throw new Error(`"${name}" is not a header name. Write each header as Name: value.`)
    }
    if (/[\r\n]/.test(value)) throw new Error(`The value of the ${name} header cannot contain a line break.`)
    if (NOT_IN_HEADER.test(value)) {
      throw new Error(
        `The value of the ${name} header has a character that cannot be sent, such as a curly quote or an invisible one. Type or copy it again.`,
      )
    }
  }
  const saved = secretsByName((replace) => replaceInAddress(existing?.url ?? '', replace))
  const inAddress = savedInPlaceOfMasks(saved, (name) => {
    throw new Error(missingValue('the address part', name, false))
  })
  const whole = replaceInAddress(address.href, inAddress)
  refuseBrokenMask(whole, 'the server address')
  return {
    url: whole,
    ...(Object.keys(headers).length > 0 && { headers }),
  }
}

function byCommand(command: string, sent: Sent, existing?: McpServerConfig): Partial<CheckedServer> {
  const env = keptValues(sent.env, existing?.env, 'the environment entry', false)
  for (const name of Object.keys(env)) {
    if (!ENV_NAME.test(name)) {
      throw new Error(`"${name}" is not an environment name. Write each one as NAME=value.`)
    }
  }
  const saved = secretsByName((replace) => replaceInArguments(existing?.args ?? [], replace))
  const inArguments = savedInPlaceOfMasks(saved, (name) => {
    throw new Error(missingValue('the argument', name, false))
  })
  const args = replaceInArguments(texts(sent.args), inArguments)
  for (const argument of args) refuseBrokenMask(argument, 'the command')
  return { command, ...(args.length > 0 && { args }), ...(Object.keys(env).length > 0 && { env }) }
}

function keptValues(
  sent: unknown,
  saved: Record<string, string> = {},
  what: string,
  hasMoved: boolean,
): Record<string, string> {
  const values = textsByName(sent)
  for (const [name, value] of Object.entries(values)) {
    if (value !== MCP_KEEP_SECRET) continue
    const isSaved = Object.hasOwn(saved, name)
    if (!isSaved || hasMoved) throw new Error(missingValue(what, name, isSaved))
    values[name] = saved[name]!
  }
  return values
}

/** Dots that stand where no secret was, or beside typed text, would be stored as if they were the secret. */
function refuseBrokenMask(text: string, where: string): void {
  const dots = MCP_KEEP_SECRET.slice(0, 2)
  if (!text.includes(dots) && !text.includes(encodeURIComponent(dots))) return
  throw new Error(`Type the value in place of the dots in ${where}.`)
}

function missingValue(what: string, name: string, hasMoved: boolean): string {
  return hasMoved
    ? `The address now points somewhere else, so type the value for ${what} "${name}" again.`
    : `Type the value for ${what} "${name}".`
}

/** Returns whether a host is on this machine or in its own network, where others can't listen in on plain http. */
export function plainHttpOk(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/^\[|\]$/g, '')
  return FOUR_NUMBERS.test(host) ? LOCAL_NUMBERS.test(host) : LOCAL_NAME.test(host)
}
