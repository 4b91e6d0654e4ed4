import type { Texts } from '../../shared/interface-language.ts'
import { decoded } from '../../shared/link-parts.ts'
import { clip, inOneLine } from '../../shared/text.ts'
import { parsedJson } from '../../shared/untrusted.ts'
import { withoutSecrets } from './blank-secrets.ts'
import { replaceInAddress, replaceInArguments } from './masked-secrets.ts'
import { textsWithin } from './named-hosts.ts'
import { savedSecrets } from './sign-in-records.ts'
import type { McpServerConfig } from './tool-servers.ts'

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
