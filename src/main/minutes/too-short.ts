// A recording in which hardly anything was said has no minutes: a model would only pad them.

import { countEastAsian } from '../../shared/words/east-asian.ts'

/** Notes of this length make any meeting worth minutes. */
const ENOUGH_NOTES_CHARS = 40
const ENOUGH_SPEECH_CHARS = 160
/** Chinese, Japanese and Korean say the same in half the characters. */
const ENOUGH_CJK_SPEECH_CHARS = 80

export function tooShortToSummarize(transcript: string, notes: string): boolean {
  if (notes.trim().length >= ENOUGH_NOTES_CHARS) return false
  const spoken = spokenContent(transcript)
  const cjkChars = countEastAsian(spoken)
  const enough = cjkChars > spoken.length / 4 ? ENOUGH_CJK_SPEECH_CHARS : ENOUGH_SPEECH_CHARS
  return spoken.length < enough
}

/** What was said, without the transcript's headings and remarks. */
export function spokenContent(transcript: string): string {
  return transcript
    .split('\n')
    .filter((line) => !/^\s*(?:#{1,6}\s|_.*_\s*$)/.test(line))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
}
