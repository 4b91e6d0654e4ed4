import type { TranscriptSegment } from '../contract/meetings.ts'
import { type InterfaceLanguage, textIn } from '../interface-language.ts'

/** The name for the speaker of a segment, by which the speaker can also be renamed. */
export function displaySpeaker({ speaker, channel }: Pick<TranscriptSegment, 'speaker' | 'channel'>): string {
  if (speaker) return speaker
  if (channel === 'mic') return 'You'
  return channel === 'system' ? 'Others' : channel
}

/** The name of a speaker as people read it. "You" and "Others" aren't names, and so are translated. */
export function shownSpeaker(speaker: string, language: InterfaceLanguage): string {
  if (speaker === 'You') return textIn(language, { en: speaker, zh: '你' })
  return speaker === 'Others' ? textIn(language, { en: speaker, zh: '对方' }) : speaker
}
