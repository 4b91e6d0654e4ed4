// Counts what a reviewing agent says must be fixed. Too low a number would tell the user that the work is fine.

const MUST_FIX = /必须改|must[ -]?fix|blocking|必修/i
const NEXT_SECTION = /建议|suggestion|疑问|question|可选|optional|nice[ -]?to[ -]?have/i
/** "None of the inputs are checked" and 没有 null 检查 are items. */
const NONE =
  /^[-*•]?\s{0,8}(?:(?:暂无|无|没有)\s{0,4}(?:$|[。.!！，,/(（]|必须|须改|问题|的|项|需要|阻塞)|(?:none|nothing|n\/a)\s{0,4}(?:$|[.!,;:()—–-]|(?:blocking|found|here|so far|at all|major|critical|serious|(?:to|that (?:must|needs to|has to|should)(?: be)?) (?:fix|change|report))(?![\p{L}\p{N}]))|no (?:(?:[\w-]+ )?(?:issue|item|blocker|problem)s?|must[ -]fix)(?![\p{L}\p{N}]))/iu
const HEADING =
  /^(?:#{1,6}\s|\*\*|[一二三四五六]、|\d+[.)]\s*(?:必须改|建议|疑问|must|suggest|question)|[^\s\-*•].{0,40}[:：]$)/i
/** A longer line isn't a heading, even if it contains the words of one. */
const HEADING_CHARS = 40
const ITEM = /^(\s*)(?:[-•](?!-)|\*(?!\*)|\d+[.)])\s*\S/
/** Not every reviewer puts a sign in front of an item, but most name the file: "src/a.ts:12 wrong unit". */
const NAMES_FILE = /[\w)\]]\.[a-z]{1,5}\b|:\d+/i
const DENIES = /\b(?:no|not|none|nothing)\b|没有/i

function opens(line: string, section: RegExp): boolean {
  const text = line.trim()
  if (!section.test(text)) return false
  return HEADING.test(text) || (text.length < HEADING_CHARS && !ITEM.test(text))
}

/** Returns how many must-fix items a review lists. */
export function countBlocking(review: string): number {
  const lines = review.split(/\r?\n/)
  const start = lines.findIndex((line) => opens(line, MUST_FIX) && !DENIES.test(line))
  if (start < 0) return 0
  const rest = lines.slice(start + 1)
  const end = rest.findIndex((line) => opens(line, NEXT_SECTION) || NONE.test(line.trim()))
  const section = rest.slice(0, end < 0 ? undefined : end)
  const items = section.map((line) => ITEM.exec(line)).filter((item) => item !== null)
  // What is further to the right than the first item only explains one.
  const [first] = items
  if (first) return items.filter(([, indent]) => indent!.length <= first[1]!.length).length
  return section.filter((line) => NAMES_FILE.test(line)).length
}
