// What a call of a server's tool does, as far as its name, its arguments and the server tell. When in doubt, it changes something.

import { parsedJson } from '../../shared/untrusted.ts'
import { namesAnotherSite, textsWithin } from './named-hosts.ts'
import type { ToolInfo } from './tool-listing.ts'

/** "egress" is a call that only reads, but names an address elsewhere, to which it could carry its arguments. */
export type ToolKind = 'read' | 'write' | 'egress'

/** What is known about a tool before its call, with the host name of its server unless that runs on this Mac. */
type ToolFacts = Pick<ToolInfo, 'name' | 'readOnly' | 'destructive' | 'openWorld'> & { host?: string }

const READ_WORDS = new Set(
  `get list read search find check lookup describe retrieve show view count export fetch query past whoami preview
  summarize`.split(/\s+/),
)
/** A name like this says that it is read, but "wipe_status" does not. */
const READ_THING = /^(?:status|info|schema|summary)$/i

const WRITE_WORDS = new Set(
  `create update delete remove add set send post put patch write edit insert upsert move rename archive unarchive close
  reopen merge assign unassign comment reply publish unpublish upload share unshare invite execute exec run start stop
  cancel approve reject pay refund transfer import sync trigger apply deploy kill drop modify change mark toggle enable
  disable save replace append clear reset revoke grant book schedule reschedule submit complete resolve attach detach link
  unlink subscribe unsubscribe duplicate copy restore trash purge new make register log track notify email message call
  dial click type fill press select drag install uninstall commit push fork star follow like vote react pin label tag lock
  unlock mute ban block rotate generate draft`.split(/\s+/),
)

/** "find_and_replace", "export_to_email" and "check_out" do more than they begin with. */
const DOES_MORE =
  /_(?:and|or|then|replace)(?:_|$)|^export_(?:\w+_)?to_|^check_(?:in|out|off|item|task|todo|box)(?:_|$)/

/** Tools of this kind do whatever the text in their arguments says. */
const RUNS_QUERY = /query|sql/i

const SQL_THING =
  '(?:table|database|schema|index|view|user|role|function|procedure|trigger|sequence|type|extension|policy)'
const SQL_WRITE = new RegExp(
  [
    'insert\\s+(?:\\S+\\s+){0,2}into',
    'update\\s+(?:\\S+\\s+){1,5}set',
    'delete\\s+(?:\\S+\\s+)?(?:from|where)',
    `(?:drop|alter|create)\\s+(?:\\w+\\s+){0,2}${SQL_THING}`,
    'truncate',
    '(?:grant|revoke)\\s+\\S+',
    '(?:merge|replace)\\s+into',
    'copy\\s+\\S+\\s+(?:from|to)',
  ]
    .map((statement) => `\\b${statement}\\b`)
    .join('|'),
  'i',
)
/** A question in plain words has none of these. */
const SYNTAX = /[\n(){};*]/
const GRAPHQL_QUERY = /^(?:query\b[^{]*)?\{\s*\w(?![\s\S]*\bmutation\b)/i
/** In a SELECT, these change something, or hide what does. */
const NOT_IN_SELECT = /\b(?:into|set|update|delete)\b|;|--|\/\*/i
/** What stands before a bracket in a SELECT that changes nothing. Any other function may do so. */
const HARMLESS = new Set(
  `select distinct from join on using where and or not in any all exists between like case when then else as over filter by
  having union count sum avg min max round abs lower upper length trim substr substring concat coalesce ifnull nullif cast
  numeric decimal varchar extract date datetime strftime now date_trunc date_part date_add date_sub datediff year month day
  to_char row_number rank dense_rank lag lead string_agg group_concat array_agg json_extract`.split(/\s+/),
)

/** Whether a text can only be a question, in plain words or in the language of a database. */
function onlyAsks(text: string): boolean {
  const inside = parsedJson(text)
  if (typeof inside === 'object' && inside) return textsWithin(inside).every((one) => onlyAsks(one.text))
  const query = text.trim().replace(/;$/, '')
  if (!/^(?:select|with)\b/i.test(query))
    return GRAPHQL_QUERY.test(query) || !(SYNTAX.test(query) || SQL_WRITE.test(query))
  const before = query.split('(').slice(0, -1)
  const names = before.map((words) =>
    words
      .trimEnd()
      .split(/[\s),*/+=<>|-]/)
      .at(-1)!
      .toLowerCase(),
  )
  return !NOT_IN_SELECT.test(query) && names.every((name) => !name || HARMLESS.has(name))
}

/** Whether a tool that is named after reading does more: it also changes something, or sends somebody what it has read. */
function doesMore(name: string, args: unknown): boolean {
  const words = nameWords(name)
  const found = textsWithin(args)
  if (DOES_MORE.test(words.join('_'))) return true
  if (RUNS_QUERY.test(name) && !found.every(({ text }) => onlyAsks(text))) return true
  const isForSomebody = ({ text, key }: (typeof found)[number]) =>
    /recipient/i.test(key) || (text.includes('@') && nameWords(key).at(-1) === 'to')
  if (words.includes('export')) return found.some((one) => isForSomebody(one) || one.text.includes('@'))
  // A search may look for what somebody got.
  return !/search|find|list/i.test(name) && found.some(isForSomebody)
}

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
  const reads = words.some((word) => READ_WORDS.has(word)) || READ_THING.test(name)
  const writes = words.some((word) => WRITE_WORDS.has(word)) || doesMore(name, args)
  return reads && !writes ? reading : 'write'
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
