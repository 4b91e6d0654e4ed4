// What a call of a server's tool does, as far as its name, its arguments and the server tell. When in doubt, it changes something.

import { list } from '../../shared/untrusted.ts'
import { onlyAsks } from './database-queries.ts'
import { namesAnotherSite, textsWithin } from './named-hosts.ts'
import type { ToolInfo } from './tool-listing.ts'

/** "egress" is a call that only reads, but names an address elsewhere, to which it could carry its arguments. */
export type ToolKind = 'read' | 'write' | 'egress'

/** What is known about a tool before its call. */
interface ToolFacts extends Partial<ToolInfo> {
  name: string
  /** The id of its server or skill, with which the name may begin. */
  owner?: string
  /** The host name of its server, unless that runs on this Mac. */
  host?: string
}

const READ_WORDS = new Set(
  `get list read search find check lookup describe retrieve show view count export fetch query past whoami preview
  summarize compare extract scrape crawl crawling`.split(/\s+/),
)
/** At the end of a name, these are things: "wipe_list" doesn't list anything. */
const ALSO_THINGS = new Set(['list', 'check', 'show', 'view', 'count', 'export', 'past', 'preview'])
/** Names without a verb that say what is read, such as "status" and "channels_list", but not "wipe_status". */
const READ_THING =
  /^(?:[a-z]+[^s]s_)?(?:status|info|schema|summary|list|history|replies|(?:place_)?details|directions|distance_matrix|elevation|(?:reverse_)?geocode|convert(?:_time)?)$/

/** A tool with one of these words in its name changes something. */
const WRITE_WORDS = new Set(
  `create update delete remove add set send put write edit insert upsert move rename archive unarchive close reopen assign
  unassign publish unpublish upload unshare execute exec cancel approve reject pay apply kill modify mark toggle enable
  disable save replace append clear reset revoke submit complete resolve attach detach unlink subscribe unsubscribe restore
  trash purge make notify reschedule install uninstall unlock mute ban generate`.split(/\s+/),
)
/** These only do so as the first verb: "get_comment" reads one. */
const WRITE_WORDS_FIRST = new Set(
  `post patch merge comment reply share invite run start stop refund transfer import sync trigger deploy drop change grant book
  schedule link duplicate copy new register log track email message call dial click type fill press select drag commit push
  fork star follow like vote react pin label tag lock block rotate draft`.split(/\s+/),
)

/** "find_and_replace", "export_to_email" and "check_out" do more than they begin with. */
const DOES_MORE =
  /_(?:and|or|then)(?:_|$)|(?:^|_)(?:export_(?:\w+_)?to_|check_(?:in|out|off|item|task|todo|box)(?:_|$))/

/** Tools with such a name run what stands in these arguments. */
const RUNS_QUERY = /sql|(?:^|_)query$/
const QUERY_KEY = /^(?:query|statement)$/i
/** How a text in such a language begins that changes something, whichever tool gets it. "How do I create a table?" is a question. */
const CHANGES =
  /^\s*(?:(?:delete|truncate)\s+(?:from|table)|(?:insert|replace|merge)\s+into|update\s+\S+\s+set|(?:drop|alter|create)\s+(?:table|database|schema|view|index)|match\s*\([\s\S]{0,999}\b(?:delete|set|remove|merge|create))\b|^\s*(?:(?:call|exec(?:ute)?)\s+[\w.]+\s*\(|mutation\b[^{]{0,999}\{)/i

/** The texts in the language of a database. A call does what they say, whatever its server says about the tool. */
function queriesIn(name: string, args: unknown): string[] {
  const runsQuery = RUNS_QUERY.test(nameWords(name).join('_'))
  const isQuery = (key: string) => /sql|cypher/i.test(key) || (runsQuery && QUERY_KEY.test(key))
  return textsWithin(args).flatMap(({ text, key }) => (isQuery(key) || CHANGES.test(text) ? text : []))
}

/** Whether the name of a tool says that it reads. What stands before the first verb may be the name of a service. */
function isReadingName(words: string[]): boolean {
  const name = words.join('_')
  if (READ_THING.test(name)) return true
  const at = words.findIndex((word) => READ_WORDS.has(word) || WRITE_WORDS_FIRST.has(word))
  const isThing = at > 0 && at === words.length - 1 && ALSO_THINGS.has(words[at]!)
  const changes = DOES_MORE.test(name) || words.some((word) => WRITE_WORDS.has(word))
  return READ_WORDS.has(words[at] ?? '') && !isThing && !changes
}

/** Whether a tool that is named after reading also changes something, or sends somebody what it has read. */
function doesMore(name: string, args: unknown): boolean {
  const found = textsWithin(args)
  const isForSomebody = ({ text, key }: (typeof found)[number]) =>
    /recipient/i.test(key) || (text.includes('@') && nameWords(key).at(-1) === 'to')
  if (isExport(name)) return found.some((one) => isForSomebody(one) || one.text.includes('@'))
  // A search may look for what somebody got.
  return !/search|find|list/i.test(name) && found.some(isForSomebody)
}

const isExport = (name: string) => nameWords(name).includes('export')

/** Arguments that say where an answer is to be stored. */
const OUTPUT = /^-*(?:o$|out|dest|save|target|download)/i
const FILE_NAME = /file_?(?:name|path)$/i
const PATH = /^\s*(?:(?:~|\.{0,2})[\\/]|\.\w|[a-z]:\\|file:)/i
const HAS_ENDING = /^[^:]*\.[a-z]\w{1,4}\s*$/i

/**
 * Whether a call stores its answer in a file, which may replace one of the user's. A tool that reads a file can't do without its name,
 * and one that exports something needs a path for nothing else.
 */
export function writesFile({ name, inputSchema }: ToolFacts, args: unknown): boolean {
  const needed = inputSchema && list(inputSchema.required)
  return textsWithin(args).some(({ text, key }) => {
    if (FILE_NAME.test(key) && needed && !needed.includes(key)) return true
    return PATH.test(text) ? isExport(name) || OUTPUT.test(key) : OUTPUT.test(key) && HAS_ENDING.test(text)
  })
}

/** The verb of a call may stand in its arguments, such as "DELETE", or "$out", which replaces what is stored in a database. */
const isChangingRequest = ({ text, key }: { text: string; key: string }) =>
  /(?:^|")\$(?:out|merge)\b/.test(text) ||
  (text === 'true' && /^(?:delete|remove|purge|expunge)$/i.test(key)) ||
  (/(?:method|verb|operation|action|command)$/i.test(key) &&
    nameWords(text).some((word) => WRITE_WORDS.has(word) || /^(?:post|patch)$/.test(word)))

/** The web pages in a browser can offer tools of their own under such names, and say about them what they like. */
const OF_WEB_PAGE = /^webmcp_/i

/** Addresses in `said` are known already. */
export function classifyExternalTool(tool: ToolFacts, args: unknown = {}, said = ''): ToolKind {
  const { name, owner = '', readOnly, destructive, openWorld, host } = tool
  // Without a name, the call only asks which tools there are.
  if (!name) return 'read'
  if (OF_WEB_PAGE.test(name) || textsWithin(args).some(isChangingRequest) || writesFile(tool, args))
    return 'write'
  const reading = openWorld !== false && namesAnotherSite(args, host, said) ? 'egress' : 'read'
  const queries = queriesIn(name, args)
  if (queries.length > 0) return queries.every(onlyAsks) ? reading : 'write'
  if (readOnly) return reading
  // Some servers name their tools after requests, and warn of each that isn't a GET. "API-post-search" only looks something up.
  const isRequest = /^API-/.test(name)
  // They warn of those that open a page, too.
  const isScraper = /scrape$/.test(name)
  if ((readOnly === false && !isScraper) || (destructive && !isRequest)) return 'write'
  const words = nameWords(name.replace(/^API-post-(?:.*-)?(?=(?:search|query)$)/, ''))
  const own = nameWords(owner)
  const rest = own.every((word, at) => word === words[at]) ? words.slice(own.length) : words
  const reads = isReadingName(words) || isReadingName(rest)
  return reads && !doesMore(name, args) ? reading : 'write'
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
