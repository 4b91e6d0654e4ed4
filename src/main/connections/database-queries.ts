// Tells texts that only ask a database something from those that change it.

const GRAPHQL_QUERY = /^(?:query\b[^{]*)?\{\s*\w(?![\s\S]*\bmutation\b)/i
const SELECT = /^(?:select|with|show|describe)\b/i
/** These change something, or hide what does. In some databases, another order can follow a SELECT without a semicolon. */
const NOT_IN_SELECT =
  /\b(?:into|set|insert|update|delete|merge|create|alter|drop|truncate|exec|execute|grant|revoke|deny|kill|shutdown|backup|restore|dbcc|bulk|reconfigure)\b|;|--|\/\*/i
/** The words of a SELECT that changes nothing. Any other function may do so. */
const HARMLESS = new Set(
  `select distinct from join inner left right outer cross on using where and or not in is null any all exists between like ilike case
  when then else end as over partition filter within group order by asc desc limit offset having union with interval count sum avg
  min max round abs lower upper length trim substr substring concat coalesce ifnull nullif cast numeric decimal varchar extract date
  datetime strftime now date_trunc date_part date_add date_sub datediff year month day to_char row_number rank dense_rank lag lead
  string_agg group_concat array_agg json_extract percentile_cont current_date top convert dateadd getdate isnull len floor ceil
  greatest least json_agg to_timestamp make_interval generate_series date_format timestampdiff curdate split_part unnest
  regexp_replace json_build_object first_value last_value age to_date`.split(/\s+/),
)

/** Whether a text in the language of a database changes nothing. */
export function onlyAsks(text: string): boolean {
  const query = text
    .trim()
    .replace(/;$/, '')
    .replace(/^explain\s+(?:analyze\s+)?/i, '')
  if (!SELECT.test(query)) return GRAPHQL_QUERY.test(query)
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
