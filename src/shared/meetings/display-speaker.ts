import type { TranscriptSegment } from '../contract/meetings.ts'
import { COLON, type InterfaceLanguage, textIn } from '../interface-language.ts'

/** The name for the speaker of a segment, by which the speaker can also be renamed. */
export function displaySpeaker({ speaker, channel }: Pick<TranscriptSegment, 'speaker' | 'channel'>): string {
  if (speaker) return speaker
  if (channel === 'mic') return 'You'
  return channel === 'system' ? 'Others' : channel
}

/** The name of a speaker as people read it. "You", "Others" and "Them" aren't names, and so are translated. */
export function shownSpeaker(speaker: string, language: InterfaceLanguage): string {
  if (speaker === 'You') return textIn(language, { en: speaker, zh: '你' })
  if (speaker === 'Others' || speaker === 'Them') return textIn(language, { en: speaker, zh: '对方' })
  return speaker
}

/** What stands before the words of a speaker: "Mia: ". */
export function speakerBefore(speaker: string, language: InterfaceLanguage): string {
  return shownSpeaker(speaker, language) + COLON[language]
}
