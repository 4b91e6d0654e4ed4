const TRANSCRIPT_BUDGET_CHARS = 120_000
const HEAD_SHARE = 0.35

const OMISSION =
  '\n\n[… the middle of the meeting is omitted here for length; the transcript continues with its final part …]\n'

/**
 * Shortens a transcript by its middle: the opening says what the meeting is about, and the end holds what was agreed.
 * It cuts between two speakers where one changes near enough.
 */
export function transcriptWithinBudget(text: string, budget = TRANSCRIPT_BUDGET_CHARS): string {
  if (text.length <= budget) return text
  const headShare = Math.floor(budget * HEAD_SHARE)
  const tailShare = budget - headShare
  const tailFrom = text.length - tailShare

  const lastHeader = text.lastIndexOf('\n## ', headShare)
  const headEnd = lastHeader > headShare / 2 ? lastHeader : headShare
  const nextHeader = text.indexOf('\n## ', tailFrom)
  const tailStart = nextHeader >= 0 && nextHeader < text.length - tailShare / 2 ? nextHeader : tailFrom
  return text.slice(0, headEnd) + OMISSION + text.slice(tailStart)
}
