// Decides whether too little was said for a summary: a model would only pad it with empty phrases.

import { countEastAsian } from '../../shared/words/east-asian.ts'

/** With notes of this length, any meeting gets a summary. */
const ENOUGH_NOTES_CHARS = 40
const ENOUGH_SPEECH_CHARS = 160
/** Chinese, Japanese and Korean texts need only half as many characters to say the same. */
const ENOUGH_CJK_SPEECH_CHARS = 80

export function tooShortToSummarize(transcript: string, notes: string): boolean {
  if (notes.trim().length >= ENOUGH_NOTES_CHARS) return false
  const spoken = spokenContent(transcript)
  const cjkChars = countEastAsian(spoken)
  const enough = cjkChars > spoken.length / 4 ? ENOUGH_CJK_SPEECH_CHARS : ENOUGH_SPEECH_CHARS
  return spoken.length < enough
}

/** Returns what was said, without the headings and remarks of the transcript. */
export function spokenContent(transcript: string): string {
  return transcript
    .split('\n')
    .filter((line) => !/^\s*(?:#{1,6}\s|_.*_\s*$)/.test(line))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
}
