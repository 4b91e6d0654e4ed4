// Checks what the user has filled in for a tool server. Every error is a sentence for the form.

import { isDeepStrictEqual } from 'node:util'
import { MCP_KEEP_SECRET } from '../../shared/contract/mcp.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { record, texts, trimmed } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import {
  maskedAddress,
  maskedArguments,
  replaceInAddress,
  replaceInArguments,
  savedInPlaceOfMasks,
  secretsByName,
} from './masked-secrets.ts'
import { type McpServerConfig, textsByName } from './server-list.ts'

type CheckedServer = Omit<McpServerConfig, 'id' | 'enabled'>
type Sent = Record<string, unknown>

/** Where a secret can stand. */
const PLACES = {
  header: { en: 'the header', zh: '请求头' },
  address: { en: 'the address part', zh: '地址中' },
  env: { en: 'the environment entry', zh: '环境变量' },
  argument: { en: 'the argument', zh: '参数' },
}

const LONGEST_NAME = 80
const HEADER_NAME = /^[A-Za-z0-9`!#$%&'*+.^_|~-]+$/
/** Quotation marks and invisible characters get into a key when it is copied from a text. */
const NOT_IN_HEADER = /[^\t\x20-\x7e\x80-\xff]/
const ENV_NAME = /^[A-Za-z_][A-Za-z0-9_]*$/
const LOCAL_NAME = /^(?:localhost|::1|[^.:]+|.*\.(?:localhost|local|internal|lan))$/
const LOCAL_NUMBERS =
  /^(?:127|10|192\.168|172\.(?:1[6-9]|2\d|3[01])|169\.254|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./
const FOUR_NUMBERS = /^\d+\.\d+\.\d+\.\d+$/

function refuse(why: Texts): never {
  throw new ErrorForUser(why)
}

/** Throws an error that the user may read. `existing` has the secrets that come back as masks. */
export function normalize(input: unknown, existing?: McpServerConfig): CheckedServer {
  const sent = record(input)
  const name = trimmed(sent.name).slice(0, LONGEST_NAME)
  const [url, command] = [trimmed(sent.url), trimmed(sent.command)]
  if (!name) refuse({ en: 'Give the server a name.', zh: '请给服务器起个名称。' })
  if (!url && !command) {
    refuse({
      en: 'Give either a server address or a command to run.',
      zh: '请填写服务器地址，或要运行的命令。',
    })
  }
  if (url && command) {
    refuse({
      en: 'Give a server address or a command, not both.',
      zh: '服务器地址和命令只能填一个。',
    })
  }
  return { name, ...(url ? byAddress(url, sent, existing) : byCommand(command, sent, existing)) }
}

function byAddress(url: string, sent: Sent, existing?: McpServerConfig): Partial<CheckedServer> {
  const address = URL.parse(url)
  if (!address) {
    refuse({
      en: 'That server address is not a web address. It should look like https://mcp.example.com/mcp.',
      zh: '这个服务器地址不是网址。它应该像 https://mcp.example.com/mcp 这样。',
    })
  }
  if (address.protocol !== 'https:' && address.protocol !== 'http:') {
    refuse({
      en: 'The server address must start with https://.',
      zh: '服务器地址必须以 https:// 开头。',
    })
  }
  if (address.protocol === 'http:' && !plainHttpOk(address.hostname)) {
    refuse({
      en: 'Use an https:// address for a server on the internet. Plain http:// is only for this Mac or your own network.',
      zh: '互联网上的服务器请用 https:// 地址。http:// 只能用于这台 Mac 或你自己的网络。',
    })
  }
  // A saved secret never follows a server to another place.
  const hasMoved = existing?.url !== undefined && URL.parse(existing.url)?.origin !== address.origin
  const headers = keptValues(sent.headers, existing?.headers, 'header', hasMoved)
  for (const [name, value] of Object.entries(headers)) {
    if (!HEADER_NAME.test(name)) {
      refuse({
        en: `"${name}" is not a header name. Write each header as Name: value.`,
        zh: `「${name}」不是请求头的名称。请把每个请求头写成 Name: value。`,
      })
    }
    if (/[\r\n]/.test(value)) {
      refuse({
        en: `The value of the ${name} header cannot contain a line break.`,
        zh: `请求头 ${name} 的值里不能有换行。`,
      })
    }
    if (NOT_IN_HEADER.test(value)) {
      refuse({
        en: `The value of the ${name} header has a character that cannot be sent, such as a curly quote or an invisible one. Type or copy it again.`,
        zh: `请求头 ${name} 的值里有不能发送的字符，例如弯引号或看不见的字符。请重新输入或复制。`,
      })
    }
  }
  const saved = secretsByName((replace) => replaceInAddress(existing?.url ?? '', replace))
  const inAddress = savedInPlaceOfMasks(saved, (name) => {
    refuseMissing('address', name)
  })
  // With several masks of the same name, only the unchanged address says which is which.
  const isSame = existing?.url !== undefined && url === maskedAddress(existing.url)
  const whole = isSame ? existing.url! : replaceInAddress(address.href, inAddress)
  refuseBrokenMask(whole, { en: 'the server address', zh: '服务器地址' })
  return {
    url: whole,
    ...(Object.keys(headers).length > 0 && { headers }),
  }
}

function byCommand(command: string, sent: Sent, existing?: McpServerConfig): Partial<CheckedServer> {
  const env = keptValues(sent.env, existing?.env, 'env', false)
  for (const name of Object.keys(env)) {
    if (!ENV_NAME.test(name)) {
      refuse({
        en: `"${name}" is not an environment name. Write each one as NAME=value.`,
        zh: `「${name}」不是环境变量的名称。请把每个都写成 NAME=value。`,
      })
    }
  }
  const saved = secretsByName((replace) => replaceInArguments(existing?.args ?? [], replace))
  const inArguments = savedInPlaceOfMasks(saved, (name) => {
    refuseMissing('argument', name)
  })
  const shown = texts(sent.args)
  // With several masks of the same name, only the unchanged arguments say which is which.
  const isSame = existing?.args !== undefined && isDeepStrictEqual(shown, maskedArguments(existing.args))
  const args = isSame ? existing.args! : replaceInArguments(shown, inArguments)
  for (const argument of args) refuseBrokenMask(argument, { en: 'the command', zh: '命令' })
  return { command, ...(args.length > 0 && { args }), ...(Object.keys(env).length > 0 && { env }) }
}

function keptValues(
  sent: unknown,
  saved: Record<string, string> = {},
  place: keyof typeof PLACES,
  hasMoved: boolean,
): Record<string, string> {
  const values = textsByName(sent)
  for (const [name, value] of Object.entries(values)) {
    if (value !== MCP_KEEP_SECRET) continue
    const isSaved = Object.hasOwn(saved, name)
    if (!isSaved || hasMoved) refuseMissing(place, name, isSaved)
    values[name] = saved[name]!
  }
  return values
}

/** Dots that stand where no secret was, or beside typed text, would be stored as if they were the secret. */
function refuseBrokenMask(text: string, where: Texts): void {
  const dots = MCP_KEEP_SECRET.slice(0, 2)
  if (!text.includes(dots) && !text.includes(encodeURIComponent(dots))) return
  refuse({
    en: `Type the value in place of the dots in ${where.en}.`,
    zh: `请把${where.zh}里的圆点换成真正的值。`,
  })
}

function refuseMissing(place: keyof typeof PLACES, name: string, hasMoved = false): never {
  // The form has a field of its own for this header.
  const isToken = place === 'header' && name.toLowerCase() === 'authorization'
  const what = isToken
    ? { en: 'the API token', zh: 'API 令牌' }
    : { en: `the value for ${PLACES[place].en} "${name}"`, zh: `${PLACES[place].zh}「${name}」的值` }
  if (!hasMoved) refuse({ en: `Type ${what.en}.`, zh: `请填写${what.zh}。` })
  refuse({
    en: `The address now points somewhere else, so type ${what.en} again.`,
    zh: `地址换了地方，所以请重新填写${what.zh}。`,
  })
}

/** Returns whether a host is on this machine or in its own network, where others can't listen in on plain http. */
export function plainHttpOk(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/^\[|\]$/g, '')
  return FOUR_NUMBERS.test(host) ? LOCAL_NUMBERS.test(host) : LOCAL_NAME.test(host)
}
