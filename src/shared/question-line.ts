// Tells by its words whether a line of a transcript asks something. Speech recognition often leaves out question marks.

/** "…吗", "…呢" at the end of what was said. */
export const CJK_PARTICLE_END = /[吗呢么][。.！!\s]*$/
/** The same before a pause. */
const CJK_PARTICLE = /[吗呢么吧]\s{0,9}[，,。.！!?？]/

const REQUEST_OPENER =
  /\b(?:(?:can|could|would|will)\s+you|maybe\s+you\s+(?:can|could)|please|help\s+me|i['’]d\s+like\s+(?:you|to)|i\s+would\s+like\s+(?:you|to))\b|能不能|可不可以|可以|麻烦|请|帮我|帮忙|给我|你能|能否|有[没木]有/i
const WH_OPENER =
  /^(?:(?:what|why|how|when|where|which|who|whom|whose|is|are|do|does|did|should|shall|any|anyone)\b|什么|为什么|怎么|怎样|如何|哪|几|多少|是不是|要不要|谁)/i

const LEAST_CHARS = 3
/** "What a day." asks nothing. */
const LEAST_CHARS_AFTER_OPENER = 12

export function isQuestionLine(line: string): boolean {
  const text = line.trim()
  if (text.length < LEAST_CHARS) return false
  if (/[?？]/.test(text) || CJK_PARTICLE_END.test(text) || CJK_PARTICLE.test(text)) return true
  if (REQUEST_OPENER.test(text)) return true
  return text.length >= LEAST_CHARS_AFTER_OPENER && WH_OPENER.test(text)
}
