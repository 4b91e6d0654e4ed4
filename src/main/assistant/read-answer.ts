// Reads the answer of a skill or a tool server, in which other people may speak.

import { bareAnswer } from './skills/bare-answer.ts'
import type { SkillAnswer, SkillCall } from './skills/known-skill.ts'
import { isServerCall, othersWordsIn, skillAnswered, skillToolWrites } from './skills/skill-calls.ts'
import { recordWords } from './trust/known-words.ts'
import { markOthersWords } from './trust/others-words.ts'
import type { Turn } from './turn.ts'

/** Returns what the model reads of an answer, and records whose words that are. */
export function readAnswer(call: SkillCall, given: SkillAnswer, turn: Turn): string {
  const answer = { ...given, isError: hasFailed(call, given) }
  const mayHold = othersWordsIn(call)
  // An error in plain words comes from the local service, but may repeat what the skill has said.
  const { text, othersWords } =
    skillToolWrites(call) && !mayHold
      ? bareAnswer(answer, call)
      : { ...answer, othersWords: mayHold && (isServerCall(call) || skillAnswered(answer)) }
  if (othersWords) markOthersWords(turn)
  recordWords(turn, call, text)
  return text
}

/** Whether a change has failed. Many services say so in words alone: "Error: unauthorized". */
export const hasFailed = (call: SkillCall, { text, isError }: SkillAnswer) =>
  isError || (skillToolWrites(call) && /^[\s{"]*error"?\s*:(?!\s*(?:null|false|""))/i.test(text))
