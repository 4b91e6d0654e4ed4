// When the skill for Google Workspace may not open a file, the user can hand it over in the browser. The call is then made
// again.

import type { Texts } from '../../../shared/interface-language.ts'
import { filesToHandOver } from '../../google/file-ids.ts'
import { canPickFiles, pickGoogleFiles } from '../../google/picker/file-picker.ts'
import type { Turn } from '../turn.ts'
import type { SkillAnswer, SkillCall } from './known-skill.ts'

const ASKING: Texts = {
  en: 'Waiting for you to share the file in your browser…',
  zh: '等你在浏览器里选择这个文件…',
}
const HANDED_OVER =
  "(The user just shared this file with Ombrel in Google's file picker — that is why it opens now. Further calls on it work too.)"
const CLOSED = "(The user closed Google's file picker without sharing the file with Ombrel.)"

/** Returns the answer to a call, after the user had the chance to hand over the file that it needs. */
export async function withFileHandedOver(
  { inner }: SkillCall,
  answer: SkillAnswer,
  turn: Turn,
  callAgain: () => Promise<SkillAnswer>,
): Promise<SkillAnswer> {
  // While a scheduled task runs, nobody waits for a window in the browser.
  if (turn.occasion !== 'message') return answer
  const files = filesToHandOver(answer.text, inner)
  if (files.length === 0 || !canPickFiles()) return answer

  turn.setStatus(turn.say(ASKING))
  const result = await pickGoogleFiles(files, turn.signal)
  if ('cancelled' in result) return { ...answer, note: CLOSED }
  if ('error' in result) return answer
  const second = await callAgain()
  const isOpen = !second.isError && filesToHandOver(second.text, inner).length === 0
  return isOpen ? { ...second, note: HANDED_OVER } : second
}
