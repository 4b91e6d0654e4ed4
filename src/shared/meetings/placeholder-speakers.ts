// Transcripts call people whom nobody has named "Speaker 2" or "说话人1". Such a label is nobody to remember.

import { inOneLine } from '../text.ts'
import { HAN } from '../words/east-asian.ts'

/** A letter needs something before it: "Guesty" is a company. */
const NUMBER = '(?: ?[#-]? ?\\d{1,2}|(?: [#-]? ?|[#-] ?)[a-z])'

const PLACEHOLDERS = [
  `(?:the )?(?:speaker|spk|participant|attendee|guest|person|voice)${NUMBER}?`,
  '(?:an? |the )?(?:unknown|unidentified|unnamed|other|another)(?: (?:speaker|participant|person|party|side|voice|attendee))?',
  'others|someone|somebody|room|mic|system',
  '(?:说话人|說話人|发言人|發言人|讲话人|与会者|參會者|参会者|未知(?:说话人|发言人)?|对方|對方|其他人|他人|某人|另一方) ?\\d{0,2}',
]
const PLACEHOLDER_SPEAKER = new RegExp(`^(?:${PLACEHOLDERS.join('|')})$`, 'i')

export function isPlaceholderSpeaker(name: string): boolean {
  return PLACEHOLDER_SPEAKER.test(inOneLine(name))
}

const PLACEHOLDER_SUBJECTS = [
  // Lower-case it is a loudspeaker, and with more letters the name of a company.
  new RegExp(String.raw`^Speaker(?: ?[#-]? ?\d{1,2}|(?: [#-]? ?|[#-] ?)[A-Z])?(?=[ ,:，：'’${HAN}]|$)`),
  /^(?:an? |the )?(?:unknown|unidentified|unnamed|other) (?:speaker|participant|person|party)\b/i,
  /^(?:说话人|說話人|发言人|發言人|对方|對方)/,
]

/** Whether a sentence tells something about a speaker whom nobody has named. */
export function aboutPlaceholderSpeaker(sentence: string): boolean {
  const line = inOneLine(sentence)
  return PLACEHOLDER_SUBJECTS.some((subject) => subject.test(line))
}
