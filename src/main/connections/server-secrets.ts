// What is secret about a tool server. Servers repeat the keys and tokens that they were sent, for example in their errors.

import type { Texts } from '../../shared/interface-language.ts'
import { decoded } from '../../shared/link-parts.ts'
import { clip, inOneLine } from '../../shared/text.ts'
import { parsedJson } from '../../shared/untrusted.ts'
import { replaceInAddress, replaceInArguments } from './masked-secrets.ts'
import { textsWithin } from './named-hosts.ts'
import type { McpServerConfig } from './server-list.ts'
import { savedSecrets } from './sign-in-records.ts'

const LONGEST_QUOTE = 240

/** Returns everything secret about a server that its messages might repeat. */
export function secretsOf({ id, url, headers, env, args = [] }: McpServerConfig): string[] {
  const secrets = [...Object.values(headers ?? {}), ...Object.values(env ?? {})]
  const collect = (secret: string) => {
    secrets.push(secret)
    return secret
  }
  for (const value of Object.values(env ?? {})) {
    replaceInAddress(value, collect)
    for (const { text, key } of textsWithin(parsedJson(value))) if (key) secrets.push(text)
  }
  const address = URL.parse(url ?? '')
  if (url && address) {
    for (const value of address.searchParams.values()) secrets.push(value, encodeURIComponent(value))
    replaceInAddress(url, collect)
    secrets.push(decoded(address.password), ...savedSecrets(id, url))
  }
  replaceInArguments(args, collect)
  return secrets.filter(Boolean)
}

/** Returns only what is surely a key or a password, for texts that may well repeat the other details of a server. */
export function keysOf({ id, url = '', headers, env, args = [] }: McpServerConfig): string[] {
  const keys = savedSecrets(id, url)
  const named = Object.entries({ ...headers, ...env }).map(([name, value]) => `${name}=${value}`)
  replaceInArguments([url, ...named, ...args], (key) => {
    keys.push(key)
    return key
  })
  return keys
}

/** Returns what a server or its program has said, as the end of a sentence for the user; nothing if it said nothing. */
export function quoted(cfg: McpServerConfig, text: string, max = LONGEST_QUOTE): Texts {
  const said = clip(inOneLine(withoutSecrets(text, secretsOf(cfg))), max)
  return said ? { en: ` It said: “${said}”`, zh: `它说：「${said}」` } : { en: '', zh: '' }
}

const SHORTEST = 6
const SCHEME = /^(?:bearer|basic|token)\s+/i

/** The text with "•••" in place of each secret. */
export function withoutSecrets(text: string, secrets: string[]): string {
  return (
    secrets
      // A server may name the token without the word before it in its header, or break a long key into its lines.
      .flatMap((secret) => [secret, secret.replace(SCHEME, ''), ...secret.split(/\r?\n/)])
      .filter((secret) => secret.length >= SHORTEST)
      // A short secret may be the beginning of a long one, whose end would otherwise stay.
      .sort((one, other) => other.length - one.length)
      .reduce((blanked, secret) => blanked.replaceAll(secret, '•••'), text)
  )
}
