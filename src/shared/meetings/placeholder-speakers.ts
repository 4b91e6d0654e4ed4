// Transcripts call speakers without a name "Speaker 2" or "说话人1". These labels must not be remembered as people.

import { inOneLine } from '../text.ts'
import { HAN } from '../words/east-asian.ts'

/** A number or letter after a label. A letter needs a space or a sign before it: "Guesty" is a company. */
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
  // In lower case, a "speaker" is a device, and with more letters the word is the name of a company.
  new RegExp(String.raw`^Speaker(?: ?[#-]? ?\d{1,2}|(?: [#-]? ?|[#-] ?)[A-Z])?(?=[ ,:，：'’${HAN}]|$)`),
  /^(?:an? |the )?(?:unknown|unidentified|unnamed|other) (?:speaker|participant|person|party)\b/i,
  /^(?:说话人|說話人|发言人|發言人|对方|對方)/,
]

/** Whether a sentence is about a speaker without a name. */
export function aboutPlaceholderSpeaker(sentence: string): boolean {
  const line = inOneLine(sentence)
  return PLACEHOLDER_SUBJECTS.some((subject) => subject.test(line))
}
