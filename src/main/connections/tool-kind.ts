// What a call of a server's tool does, as far as its name, its arguments and the server tell. When in doubt, it changes something.

import { namesAnotherSite, textsWithin } from './named-hosts.ts'
import type { ToolInfo } from './tool-listing.ts'

/** "egress" is a call that only reads, but names an address elsewhere, to which it could carry its arguments. */
export type ToolKind = 'read' | 'write' | 'egress'

/** What is known about a tool before its call, with the host name of its server unless that runs on this Mac. */
type ToolFacts = Pick<ToolInfo, 'name' | 'readOnly' | 'destructive' | 'openWorld'> & { host?: string }

const READ_WORDS = new Set(
  `get list read search find check lookup describe retrieve show view count export fetch query past status info whoami
  schema preview summarize summary`.split(/\s+/),
)

const WRITE_WORDS = new Set(
  `create update delete remove add set send post put patch write edit insert upsert move rename archive unarchive close
  reopen merge assign unassign comment reply publish unpublish upload share unshare invite execute exec run start stop
  cancel approve reject pay refund transfer import sync trigger apply deploy kill drop modify change mark toggle enable
  disable save replace append clear reset revoke grant book schedule reschedule submit complete resolve attach detach link
  unlink subscribe unsubscribe duplicate copy restore trash purge new make register log track notify email message call
  dial click type fill press select drag install uninstall commit push fork star follow like vote react pin label tag lock
  unlock mute ban block rotate generate draft`.split(/\s+/),
)

/** Tools of this kind do whatever the text in their arguments says. */
const QUERY_WORDS = ['query', 'sql', 'graphql']

const SQL_THING =
  '(?:table|database|schema|index|view|user|role|function|procedure|trigger|sequence|type|extension|policy)'
const SQL_WRITE = new RegExp(
  [
    'insert\\s+into',
    'update\\s+(?:\\S+\\s+){1,5}set',
    'delete\\s+from',
    `(?:drop|alter|create)\\s+(?:\\w+\\s+){0,2}${SQL_THING}`,
    'create\\s+or\\s+replace',
    'truncate',
    '(?:grant|revoke)\\s+\\S+',
    '(?:merge|replace)\\s+into',
    'copy\\s+\\S+\\s+(?:from|to)',
  ]
    .map((statement) => `\\b${statement}\\b`)
    .join('|'),
  'i',
)
const SQL_COMMENT = /\/\*(?:[^*]|\*(?!\/))*(?:\*\/|$)|--.*/g
const GRAPHQL_WRITE = /^\s*mutation\b|\bmutation\s*(?:\w+\s*)?[({@]/i

/** Addresses in `said` are known already. */
export function classifyExternalTool(tool: ToolFacts, args: unknown = {}, said = ''): ToolKind {
  const { name, readOnly, destructive, openWorld, host } = tool
  // Without a name, the call only asks which tools there are.
  if (!name) return 'read'
  const reading = openWorld !== false && namesAnotherSite(args, host, said) ? 'egress' : 'read'
  if (readOnly) return reading
  if (readOnly === false || destructive) return 'write'
  // The tools of some servers are named after requests, and "API-post-search" only looks something up.
  const words = nameWords(name.replace(/^API-post-(?=(?:.*-)?(?:search|query)$)/, ''))
  if (words.some((word) => WRITE_WORDS.has(word)) || !words.some((word) => READ_WORDS.has(word)))
    return 'write'
  return words.some((word) => QUERY_WORDS.includes(word)) && hasWriteStatement(args) ? 'write' : reading
}

/** Whether a query changes something. */
export function hasWriteStatement(args: unknown): boolean {
  return textsWithin(args).some(
    ({ text }) => SQL_WRITE.test(text.replace(SQL_COMMENT, ' ')) || GRAPHQL_WRITE.test(text),
  )
}

/** The words in the name of a tool: "get", "http" and "page" for "getHTTPPage". */
function nameWords(name: string): string[] {
  return name
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter(Boolean)
}

/** Whether the name of a tool is only a name. Whole sentences could be orders, so they never stand in the instructions. */
export function isPlainToolName(name: string): boolean {
  return /^[a-z0-9][\w./-]{0,47}$/i.test(name) && nameWords(name).length <= 6
}
