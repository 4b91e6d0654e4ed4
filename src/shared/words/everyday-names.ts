// Tells names from everyday words that are written alike: "Will" in "Will you come?", and "May" in "in May".

const EVERYDAY_WORDS = new Set(
  (
    'amber april art august bill brook buck carol chance chase cliff daisy dawn dean don drew earnest faith frank ' +
    'gene grace grant guy hazel heather holly hope hunter iris ivy jack jade jay jean jewel joy june lance lane ' +
    'lily mark max may melody mercy miles nick norm olive page pat pearl penny pierce ray reed rich rob robin ' +
    'rose ruby rusty sage sandy sky stone sue summer sunny violet wade ward will wren young'
  ).split(' '),
)

/** How much of the text before and after the word is looked at. */
const REACH = 100

const MONTH = /^(?:april|may|june|august)$/
const BEFORE_MONTH =
  /(?:\b(?:in|since|until|till|during|by|before|early|mid|late|next|last|every|(?:end|start|beginning|middle) of)|\d(?:st|nd|rd|th)?(?: of)?)[ -]$/i
const AFTER_MONTH = /^,? \d/

const SENTENCE_START = /[.!?:;\n][\s"“‘'()[\]*_>+•-]*$/
/** After a verb, as in "Mark the date" or "Will we meet?". After a name, these words are rare. */
const AFTER_VERB =
  /^ (?:i|you|he|she|it|we|they|me|him|them|us|the|an?|this|that|these|those|there|my|your|his|her|its|our|their)\b/i
const REST_OF_QUESTION = /^ [^.!?\n]*\?/

/** Whether the word at this place isn't a name. A capital makes it one, unless the word begins a sentence or is a month. */
export function isEverydayWord(text: string, written: string, at: number): boolean {
  const word = written.toLowerCase()
  if (!EVERYDAY_WORDS.has(word)) return false
  if (written === word) return true
  const before = (at > REACH ? '' : '\n') + text.slice(Math.max(0, at - REACH), at)
  const after = text.slice(at + written.length, at + written.length + REACH)
  if (MONTH.test(word) && (BEFORE_MONTH.test(before) || AFTER_MONTH.test(after))) return true
  if (!SENTENCE_START.test(before)) return false
  return AFTER_VERB.test(after) || (/^(?:will|may)$/.test(word) && REST_OF_QUESTION.test(after))
}
