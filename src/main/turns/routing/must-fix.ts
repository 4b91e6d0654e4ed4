// Counts what a reviewing agent says must be fixed.

const MUST_FIX = /必须改|must[ -]?fix|blocking|必修/i
const NEXT_SECTION = /建议|suggestion|疑问|question|可选|optional|nice[ -]?to[ -]?have/i
const NONE =
  /^[-*•]?\s{0,8}(?:(?:暂无|无|没有)(?:$|[\s。.!！，,]|必须|须改|问题|的|项|需要|阻塞)|(?:none|nothing|n\/a|nothing blocking|no (?:[\w-]+ )?(?:issue|item|blocker|problem)s?|no must[ -]fix)(?![\p{L}\p{N}]))/iu
const HEADING =
  /^(?:#{1,6}\s|\*\*|[一二三四五六]、|\d+[.)]\s*(?:必须改|建议|疑问|must|suggest|question)|[^\s\-*•].{0,40}[:：]$)/i
const ITEM = /^(?:[-*•]|\d+[.)])\s*\S/
/** A longer line is no heading, even if it contains the words of one. */
const HEADING_CHARS = 40

const opens = (line: string, section: RegExp) =>
  section.test(line) && (line.trim().length < HEADING_CHARS || HEADING.test(line.trim()))

/**
 * How many must-fix items a review lists.
 */
export function countBlocking(review: string): number {
  const lines = review.split(/\r?\n/)
  const start = lines.findIndex((line) => opens(line, MUST_FIX))
  if (start < 0) return 0
  const section = lines.slice(start + 1)
  const end = section.findIndex((line) => opens(line, NEXT_SECTION) || NONE.test(line.trim()))
  return section.slice(0, end < 0 ? undefined : end).filter((line) => ITEM.test(line)).length
}
