// Finds the secrets in addresses and arguments. Pages see a mask in their place, and when a mask comes back from a
// form, the saved secret is put there again.

import { MCP_KEEP_SECRET } from '../../shared/contract/mcp.ts'
import { onlyText, parsedJson } from '../../shared/untrusted.ts'

/** Gets each secret with what it is called, and returns what to write in its place. */
type Replace = (secret: string, name: string) => string

/** Names such as "keyword" and "author" stand for no secret, but "authorization" does. */
const SECRET_NAME =
  /key(?!board|word)|token|secret|password|passwd|passphrase|(?<![a-z])pass(?![a-z])|pwd|auth(?!or(?!i))|credential/i
/** A name such as "max-tokens" says how many a model may write. */
const TOKEN_COUNT = /tokens|token[-_]?(?:limit|count|budget)/i
const FLAG = /^--[\w-]+$|^-\w$/
const ADDRESS = /^[a-z][a-z\d+.-]*:\/\//i
const PATH_PART = /(?<!\/)\/([^/?#]+)/g
const SHORTEST_KEY = 20

const mask: Replace = () => MCP_KEEP_SECRET

const isSecret = (name: string, value: string) =>
  SECRET_NAME.test(/^\d+$/.test(value) ? name.replace(TOKEN_COUNT, '') : name)

export function maskedAddress(address: string): string {
  return replaceInAddress(address, mask)
}

export function maskedArguments(args: string[]): string[] {
  return replaceInArguments(args, mask)
}

/** Replaces the password of an address, keys in its path, and the values in its query that are called "key" and so on. */
export function replaceInAddress(address: string, replace: Replace): string {
  const { protocol = '', host = '' } = URL.parse(address) ?? {}
  // With the place in its name, a saved secret is never put into an address that leads elsewhere.
  const called = (name: string) => `${name} for ${protocol}//${host}`
  return address
    .replace(
      /^([^/]*:\/\/[^/?#@:]*:)([^/?#@]+)(?=@)/,
      (_, start, password) => start + replace(password, called('password')),
    )
    .replace(PATH_PART, (all, part) =>
      isKey(part) || isMask(part) ? `/${replace(part, called('key in the path'))}` : all,
    )
    .replace(/([?&])([^=&#?]*)=([^&#]+)/g, (all, mark, name, value) =>
      isSecret(name, value) ? `${mark}${name}=${replace(value, called(name))}` : all,
    )
}

/** Tells a key from a long name: somewhere in it, letters and digits are mixed. Whoever knows such an address can use it. */
function isKey(part: string): boolean {
  const isMixed = (piece: string) => piece.length >= 8 && /\d[a-z]/i.test(piece)
  return part.length >= SHORTEST_KEY && part.split(/[^a-z\d]+/i).some(isMixed)
}

/** An address that was parsed has its mask in the encoded form. */
const isMask = (value: string) => value === MCP_KEEP_SECRET || value === encodeURIComponent(MCP_KEEP_SECRET)

/** Replaces values as in "--api-key …", "--token=…", "API_KEY=…" and "Authorization: …", and those in addresses and JSON. */
export function replaceInArguments(args: string[], replace: Replace): string[] {
  return args.map((argument, index) => {
    const [, name = '', sign = '', value = ''] = /^(-{0,2}[\w-]+)(=|:(?!\/\/)\s*)(.+)$/s.exec(argument) ?? []
    if (isSecret(name, value)) return name + sign + replace(value, name)
    const before = args[index - 1] ?? ''
    if (FLAG.test(before) && !FLAG.test(argument) && isSecret(before, argument))
      return replace(argument, before)
    return value ? name + sign + replaceInValue(value, replace) : replaceInValue(argument, replace)
  })
}

function replaceInValue(value: string, replace: Replace): string {
  if (ADDRESS.test(value)) return replaceInAddress(value, replace)
  if (/^\s*[{[]/.test(value)) return replaceInJson(value, replace)
  // As for a database: "Server=here;Password=…" and "host=here password=…".
  return value.replace(/(?<![\w-])([\w-]{1,40}=)("[^"]*"|'[^']*'|[^\s;]+)/g, (all, name, secret) =>
    isSecret(name, secret) ? name + replace(secret, name.slice(0, -1)) : all,
  )
}

/** Only the secrets change, and everything else stays as it was written. */
function replaceInJson(json: string, replace: Replace): string {
  let name = ''
  return json.replace(/("(?:[^"\\]|\\.)*(?:"|$))(\s*:)?/gs, (all, quoted, colon) => {
    const text = onlyText(parsedJson(quoted))
    if (!text) return all
    if (colon) {
      name = text
      return all
    }
    const replaced = isSecret(name, text) ? replace(text, name) : replaceInValue(text, replace)
    return replaced === text ? all : JSON.stringify(replaced)
  })
}

/**
 * Returns a function that puts a saved secret in the place of its mask, and leaves everything else. `missing` is called
 * with the name of a mask for which nothing is saved.
 */
export function savedInPlaceOfMasks(saved: Map<string, string>, missing: (name: string) => never): Replace {
  return (value, name) => (isMask(value) ? (saved.get(name) ?? missing(name)) : value)
}

/**
 * Returns the secrets that `find` replaces, by their names. Two different secrets of the same name are left out, since
 * nobody could say which of them a mask stands for.
 */
export function secretsByName(find: (replace: Replace) => unknown): Map<string, string> {
  const secrets = new Map<string, string>()
  const unclear = new Set<string>()
  find((secret, name) => {
    if (secrets.has(name) && secrets.get(name) !== secret) unclear.add(name)
    secrets.set(name, secret)
    return secret
  })
  for (const name of unclear) secrets.delete(name)
  return secrets
}
