// Prepares the text that was read from the screen during a meeting for the meeting's page.

import { counted } from '../../../../src/shared/counts.ts'
import { type InterfaceLanguage, textIn } from '../../../../src/shared/interface-language.ts'
import { anchorSeconds, momentLabel } from '../../../../src/shared/meetings/moments.ts'
import { SCREEN_TEXT_HEADER } from '../../../../src/shared/meetings/screen-text-header.ts'

const EACH_CAPTURE = new RegExp(SCREEN_TEXT_HEADER, 'gm')
const PREVIEW_LENGTH = 90

/** Returns the text in one line, such as "2 captures, 14 lines — Roadmap · Q4 goals". */
export function screenTextPreview(text: string, language: InterfaceLanguage): string {
  const lines = text.split('\n').filter((line) => line.trim())
  const captures = lines.filter((line) => SCREEN_TEXT_HEADER.test(line))
  const content = lines.filter((line) => !/^[#_]/.test(line) && !SCREEN_TEXT_HEADER.test(line))
  const head = content.slice(0, 2).join(' · ').slice(0, PREVIEW_LENGTH)
  const counts = textIn(language, {
    en: `${counted(captures.length, 'capture')}, ${counted(content.length, 'line')}`,
    zh: `${captures.length} 次读取，${content.length} 行`,
  })
  return head ? `${counts} — ${head}` : counts
}

/** Returns the text without its heading and the remark in italics below that. */
export function screenTextBody(text: string): string {
  return text
    .replace(/^\s*# On screen[^\S\n]*(?:\n\s*|$)(?:_[^\n]*_[^\S\n]*(?:\n|$))?/, '')
    .replace(EACH_CAPTURE, (_, at) => `[${momentLabel(anchorSeconds(at))}]`)
    .trim()
}
