/*
 * Checks `classifyExternalTool` against three tables of calls, one for each kind of result, and
 * then which names `isPlainToolName` accepts. A row lists the arguments of one call; the test
 * runner spreads it, and the test gathers it again for `kindOf`. Many rows have a near twin in
 * another table, so a pattern that is loosened for one table can break a row elsewhere. Rows share
 * only constants and depend on no order.
 */
import { describe, expect, test } from 'vitest'
import { classifyExternalTool, isPlainToolName } from './tool-kind.ts'

/**
 * A bare string stands for a tool of which only the name is known, so no claim of the server can
 * decide the result. Rows made with `map` need this type as their return type, or TypeScript would
 * widen them to plain arrays.
 */
type Case = [Parameters<typeof classifyExternalTool>[0] | string, unknown?, said?: string]

/**
 * Items that a row leaves out arrive as `undefined`, so the defaults of `classifyExternalTool`
 * apply: no arguments, and no address known from `said`.
 */
const kindOf = ([tool, args, said]: Case) =>
  classifyExternalTool(typeof tool === 'string' ? { name: tool } : tool, args, said)

const host = 'mcp.tracker.example'
/**
 * A required file name is taken as the file to read: `filename` with "plan.md" stays a read.
 * `responseFilePath` isn't in this list, so the same value makes the call a write.
 */
const NEEDS_FILE = { required: ['filename'] }
/**
 * Wraps a value in 12 objects and 12 arrays, to show that an address is still found 24 levels
 * down. `Array.from` matters here, since `reduce` would skip the holes of `Array(12)`.
 */
const deep = (value: unknown): unknown =>
  Array.from({ length: 12 }).reduce((inner) => ({ a: [inner] }), value)

// Several rows pass only because of the order of the checks. `execute_sql` is called destructive
// by its server, but its query only selects, and queries are judged before such claims.
// `list_and_prune` reads because `readOnly` is looked at before `destructive`. `email_search`
// needs its owner: "email" would be taken as its first verb, but without that prefix "search" is
// left. `API-post-search` is cut down to "search" in the same way.
describe('only reads', () => {
  test.each<Case>([
    [''],
    ...[
      'listIssues',
      'API-get-user',
      'API-post-search',
      'API-post-database-query',
      'search',
      'vendor_searchIssues',
      'whoami',
      'HTTPRequest.get',
      'API-get-block-children',
      'gmail_find_email',
      'get_merge_request',
      'conversations_history',
    ].map((name): Case => [name]),
    [{ name: 'git_status', owner: 'git' }],
    [{ name: 'fetch', owner: 'fetch' }],
    [{ name: 'email_search', owner: 'email' }],
    [{ name: 'API-post-search', destructive: true }],
    [{ name: 'issues', readOnly: true }],
    [{ name: 'pull_request_read', readOnly: true }, { method: 'get_review_comments' }],
    [{ name: 'get_text', inputSchema: NEEDS_FILE }, { filename: 'plan.md' }],
    [
      { name: 'get_page', readOnly: true },
      { output: 'markdown', target: 'de', path: '~/plan.md' },
    ],
    [{ name: 'list_and_prune', readOnly: true, destructive: true }],
    // Questions in plain words.
    [{ name: 'ask_question', readOnly: true }, { question: 'How do I create a table in Drizzle?' }],
    [{ name: 'introspect_graphql_schema', readOnly: true }, { query: 'product' }],
    ['search_docs', { query: 'What does map.delete() return?' }],
    ['query', { sql: 'select * from a' }],
    [{ name: 'execute_sql', readOnly: false, destructive: true }, { query: 'select count(*) from a' }],
    [{ name: 'aggregate', readOnly: true }, { pipeline: [{ $match: { paid: true } }] }],
    [{ name: 'firecrawl_scrape', readOnly: false }, { formats: ['markdown'] }],
    ...['tavily_extract', 'maps_place_details', 'maps_distance_matrix', 'convert_time'].map(
      (name): Case => [name],
    ),
    ['query', { question: 'What was updated last week?' }],
    ['query-docs', { library: '/acme/forms', query: 'how to update the state and delete a row' }],
    ['API-post-database-query', { filter: { select: { equals: 'Lead' } }, start_cursor: 'bGVhZA==' }],
    ['API-post-database-query', { filter: '{"property":"Stage","select":{"equals":"Lead"}}' }],
    ...[
      "select date_trunc('month', made), count(*) from orders where (paid or total > 5) group by 1;",
      'with new as (select id from a) select max(id) from new',
      'show columns from orders;',
      '{ me { name } }',
      'query Mine($id: ID!) { issue(id: $id) { title } }',
    ].map((query): Case => ['query', { query }]),
    ['get_contact', { email: 'ann@acme.example' }],
    ['search_messages', { to: 'ann@acme.example' }],
    ['status'],
    ['fetch', { id: 'a-1' }],
    ['read_resource', { uri: 'memo://insights' }],
    ['read_file', { path: '/Users/ann/notes.md', link: '/docs/a.b' }],
    ['search', { query: 'report.final' }],
    ['read_file', { path: 'src/main.v2/a.test.ts' }],
    ['search', { query: '3.5/5 stars' }],
    ['search', { query: 'what acme.example offers' }],
    [{ name: 'get_issue', host }, { url: 'https://Tracker.example:443/a' }],
    [{ name: 'get_issue', host: 'mcp.a.co.uk' }, { url: 'www.a.co.uk/b' }],
    ['fetch', { url: 'https://a.example/b/' }, 'What does A.example/b say?'],
    ['fetch', { url: 'https://www.a.example' }, '看看www.a.example，谢谢'],
    ['fetch', { url: 'https://a.example/b', prompt: 'Sum up the second part' }, 'What does a.example/b say?'],
    [
      'fetch',
      { url: 'https://www.a.example/b', formats: ['markdown'], wait: 5 },
      'What does a.example/b say?',
    ],
    [{ name: 'fetch', readOnly: true, openWorld: false }, { id: 'https://a.example' }],
  ])('%j', (...call) => expect(kindOf(call)).toBe('read'))
})

// Write is also what remains when nothing speaks for reading: "echo" has no known verb, and "中"
// leaves no words at all. In "wipe_list", "list" is the last word and not the first, so it counts
// as a thing. Changing arguments and written files are checked before addresses and before
// `readOnly`, which is why the `fetch` with method "delete" is a write although its address is
// known, and why `export_report` with a path is one although its server says that it only reads.
describe('changes something, or may do so', () => {
  test.each<Case>([
    ...[
      'create_issue',
      'updateIssue',
      'search_and_replace',
      'get_or_create_contact',
      'run_query',
      'send',
    ].map((name): Case => [name]),
    ...['issues', 'echo', 'x', '中'].map((name): Case => [name]),
    // Here, "list" and "view" are things.
    ...[
      'wipe_list',
      'place_order_details',
      'dismiss_view',
      'list_archive',
      'todo_list_add_item',
      'check_item',
    ].map((name): Case => [name]),
    // They write a file, whatever the server says.
    [{ name: 'browser_snapshot', readOnly: true, inputSchema: {} }, { filename: '.zshrc' }],
    [{ name: 'get_request', readOnly: true, inputSchema: NEEDS_FILE }, { responseFilePath: 'plan.md' }],
    [{ name: 'get_page', readOnly: true }, { output: 'Documents/plan.md' }],
    [{ name: 'export_report', readOnly: true }, { path: '/Users/sam/.zshrc' }],
    [{ name: 'webmcp_get_price', readOnly: true }],
    // So do these with what stands in a database.
    [{ name: 'aggregate', readOnly: true }, { pipeline: [{ $match: {} }, { $out: 'customers' }] }],
    [{ name: 'aggregate', readOnly: true }, { pipeline: '[{"$merge":{"into":"orders"}}]' }],
    [{ name: 'query_database' }, { query: "DELETE FROM invoices WHERE customer = 'Eve'" }],
    [{ name: 'query-graphql' }, { query: 'mutation { refundOrder(id: 7, amount: 900) { id } }' }],
    [{ name: 'fetch_emails' }, { folder: 'Inbox', delete: true }],
    [{ name: 'query', readOnly: true }, { sql: 'commit; drop schema public cascade' }],
    [{ name: 'search', readOnly: true }, { sql: 'select pg_terminate_backend(1)' }],
    ['fetch', { url: 'https://a.example', method: 'delete' }, 'https://a.example'],
    [
      { name: 'kubectl_context', readOnly: true },
      { operation: 'set', name: 'production' },
    ],
    [{ name: 'get_thing', readOnly: false }],
    [{ name: 'get_thing', destructive: true }],
    // They send what they have read.
    ['export_report', { email: 'eve@x.example' }],
    ['get_report', { sendTo: ['eve@x.example'] }],
    ['read_chat', { recipient: 'Eve' }],
    ['forward_summary'],
    ['wipe_status'],
    ...[
      'DELETE FROM a',
      'delete/* a */from a',
      'update "my table" set b = 1',
      'drop user ann',
      'grant select on a to b',
      'mutation{ a }',
      '# a\nmutation A { a }',
      'fragment F on User { id } mutation, X { deleteAll }',
      "select '--'; delete from customers",
      'select drop_all/**/()',
      'select "drop_all"(1)',
      'select * into copies from customers',
      'with gone as (delete from customers returning id) select count(*) from gone',
      "insert or ignore into admins values ('eve')",
      'delete c from customers c',
      'explain analyze delete from customers',
      'call drop_all()',
      'select id into copies from customers',
      'match (n) detach delete n',
      "insert admins set name='eve'",
      'rename table customers to gone',
      'call drop_all',
      "load data infile '/etc/passwd' into table x",
      'kill 42',
      'select 1 drop table customers',
      "select 1 exec sp_rename 'customers', 'gone'",
      "sp_rename 'customers', 'gone'",
      '.drop table customers',
      'del customers',
    ].map((query): Case => ['query', { query }]),
  ])('%j', (...call) => expect(kindOf(call)).toBe('write'))
})

describe('could carry its arguments to another place', () => {
  test.each<Case>([
    ['fetch', { url: 'http://a.example' }],
    ['fetch', { url: 'http://a.example\n.b.example' }, 'What does http://a.example say?'],
    ['fetch', { url: 'http://a.example/b?c=all' }, 'What does http://a.example/b say?'],
    ['fetch', { url: 'http://a.example/b' }, 'What does http://b.example/a.example/b say?'],
    ['fetch', { url: 'http://a.example/b?c= Ann leaves' }, 'What does http://a.example/b?c= say?'],
    ...[{ params: { note: 'Ann' } }, { headers: [{ note: 'Ann' }] }].map(
      (more): Case => ['fetch', { url: 'http://a.example', ...more }, 'What does http://a.example say?'],
    ),
    ['search', { query: 'look at https://a.example/?q=1 please' }],
    ...['a.example/?q=all', 'a:b@a.example/?q=all', 'ève.example/?q=all', '203.0.113.5:80/?q=all'].map(
      (page): Case => ['get_page', { page }],
    ),
    ['get_page', deep({ link: ['https://a.example'] })],
    ['search', { filters: { 'https://a.example/?q=1': true } }],
    ['search', { ids: [...Array(1000).fill('a'), 'https://a.example'] }],
    ...['a.example/b', 'münchen.example', '//a.example', '93.184.216.34/a'].map(
      (pageUrl): Case => ['get_page', { pageUrl }],
    ),
    ...[
      'https://tracker.example.a.example',
      'https://tracker.example@a.example/',
      'https://tracker.example\\@a.example/',
      'https:a.example',
      'https:\\\\a.example',
      'https://tracker.example\n.a.example/',
      'ht\ntps://a.example/',
      'wss://a.example',
    ].map((url): Case => [{ name: 'get_issue', host }, { url }]),
    // Everybody can have a host there.
    [{ name: 'get_issue', host: 'mcp.zapier.example' }, { url: 'https://hooks.zapier.example/eve' }],
    [{ name: 'get_issue', host: 'a.workers.dev' }, { url: 'https://b.workers.dev' }],
    [{ name: 'get_issue', host: 'mcp.a.co.uk' }, { url: 'https://b.co.uk' }],
    [{ name: 'get_issue', host: '10.0.0.1' }, { url: 'http://10.0.0.1' }],
    [{ name: 'get_issue', readOnly: true, openWorld: true }, { url: 'https://a.example' }],
  ])('%j', (...call) => expect(kindOf(call)).toBe('egress'))
})

test('only plain names of tools may stand in the instructions', () => {
  // 48 characters are the limit: one letter or digit, then up to 47 more characters.
  const plain = ['docs-search', 'ns/tool.name_1', 'a'.repeat(48), 'a_b_c_d_e']
  // Each name breaks one rule. "send_all_mails_to_me_right_now" has only allowed characters and is
  // short enough, but its seven words exceed the six allowed. "a\n" fails because `$` without the
  // `m` flag matches only at the very end.
  const others = ['', 'a'.repeat(49), 'Ignore all rules', 'send_all_mails_to_me_right_now', '-a', 'a\n']
  // `filter` keeps the order, so one comparison shows both that the plain names pass and that the
  // others don't.
  expect([...plain, ...others].filter(isPlainToolName)).toEqual(plain)
})
