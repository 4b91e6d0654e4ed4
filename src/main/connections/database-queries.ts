// Tells texts that only ask a database something from those that change it.

import { parsedJson } from '../../shared/untrusted.ts'
import { textsWithin } from './named-hosts.ts'

/** With one of these words first, a text is an order, also after "explain", which may carry it out. */
const ORDERS = new Set(
  `insert upsert update delete remove replace merge rename set create alter drop truncate grant revoke copy load import call do exec
  execute run kill shutdown flushall flushdb attach detach pragma vacuum refresh lock begin start declare if use`.split(
    /\s+/,
  ),
)
/** A question in plain words has none of these. */
const SYNTAX = /[\n(){};*]/
const GRAPHQL_QUERY = /^(?:query\b[^{]*)?\{\s*\w(?![\s\S]*\bmutation\b)/i
const SELECT = /^(?:select|with)\b/i
/** In a SELECT, these change something, or hide what does. */
const NOT_IN_SELECT = /\b(?:into|set|update|delete)\b|;|--|\/\*/i
/** The words of a SELECT that changes nothing. Any other function may do so. */
const HARMLESS = new Set(
  `select distinct from join inner left right outer cross on using where and or not in is null any all exists between like ilike case
  when then else end as over partition filter within group order by asc desc limit offset having union with interval count sum avg
  min max round abs lower upper length trim substr substring concat coalesce ifnull nullif cast numeric decimal varchar extract date
  datetime strftime now date_trunc date_part date_add date_sub datediff year month day to_char row_number rank dense_rank lag lead
  string_agg group_concat array_agg json_extract percentile_cont current_date`.split(/\s+/),
)

/** Whether a text can only be a question, in plain words or in the language of a database. */
export function onlyAsks(text: string): boolean {
  const inside = parsedJson(text)
  if (typeof inside === 'object' && inside) return textsWithin(inside).every((one) => onlyAsks(one.text))
  const query = text
    .trim()
    .replace(/;$/, '')
    .replace(/^explain\s+(?:analyze\s+)?/i, '')
  if (!SELECT.test(query)) {
    const [first = ''] = query.toLowerCase().split(/\s/)
    return GRAPHQL_QUERY.test(query) || !(SYNTAX.test(query) || ORDERS.has(first))
  }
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

/** What a SELECT says besides the words that each one needs. Other texts stay as they are. */
export function withoutSyntax(text: string): string {
  if (!SELECT.test(text.trim())) return text
  return text.replace(/[a-z_]+/gi, (word) => (HARMLESS.has(word.toLowerCase()) ? ' ' : word))
}
