// Tells by the words of a transcript line whether it is a question, because speech recognition often leaves out question marks.

/** Chinese particles such as 吗 and 呢 that make a sentence a question, at the end of the line. */
export const CJK_PARTICLE_END = /[吗呢么][。.！!\s]*$/
/** Chinese question particles in the middle of a line, before a comma or the end of a sentence. */
const CJK_PARTICLE = /[吗呢么吧]\s{0,9}[，,。.！!?？]/

/** Requests. "Please" and 可以 alone are not enough, because statements have them too: "Yes please", "我觉得可以". */
const REQUESTS = [
  /\b(?:(?:can|could|would|will)\s+you|maybe\s+you\s+(?:can|could)|i(?:['’]d|\s+would)\s+like\s+you\s+to)\b/i,
  /^(?:(?:so|and|ok(?:ay)?|well)[\s,]{1,3}){0,3}(?:please\s+)?(?:help\s+me|remind\s+me|tell\s+me|show\s+me|explain|summari[sz]e|look\s+up|pull\s+up|check|find)\b/i,
  /能不能|可不可以|能否|你能|有[没木]有|请问|麻烦[你您]|(?:^|[，,。\s请你您再])(?:帮我|给我)/,
]
const WH_OPENER =
  /^(?:(?:what|why|how|when|where|which|who|whom|whose|is|are|do|does|did|should|shall|any|anyone)\b|什么|为什么|怎么|怎样|如何|哪|几|多少|是不是|要不要|谁)/i

const LEAST_CHARS = 3
/** A shorter line that begins with a question word often asks nothing, such as "What a day." */
const LEAST_CHARS_AFTER_OPENER = 12

export function isQuestionLine(line: string): boolean {
  const text = line.trim()
  if (text.length < LEAST_CHARS) return false
  if (/[?？]/.test(text) || CJK_PARTICLE_END.test(text) || CJK_PARTICLE.test(text)) return true
  if (REQUESTS.some((request) => request.test(text))) return true
  return text.length >= LEAST_CHARS_AFTER_OPENER && WH_OPENER.test(text)
}
