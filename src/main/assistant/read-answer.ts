// Reads the answer of a skill or a tool server, in which other people may speak.

import { bareAnswer } from './skills/bare-answer.ts'
import type { SkillAnswer, SkillCall } from './skills/known-skill.ts'
import { isServerCall, othersWordsIn, skillAnswered, skillToolWrites } from './skills/skill-calls.ts'
import { recordWords } from './trust/known-words.ts'
import { markOthersWords } from './trust/others-words.ts'
import type { Turn } from './turn.ts'

/** Returns what the model reads of an answer, and records whose words that are. */
export function readAnswer(call: SkillCall, answer: SkillAnswer, turn: Turn): string {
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

/** In "Error codes: created", the next word is one of the call. */
const ERROR = /^[^\p{L}\p{N}]*error\b(?!"?\s*:\s*(?:null|false|""))(?:\s+([\p{L}\p{N}]+))?/iu

/** Marks the answer to a change that has failed as an error. Many services say so in words alone: "Error: unauthorized". */
export function withFailure<Answer extends SkillAnswer>(call: SkillCall, answer: Answer): Answer {
  if (answer.isError || !skillToolWrites(call)) return answer
  const said = ERROR.exec(answer.text)
  const named = JSON.stringify(call.inner).toLowerCase()
  return { ...answer, isError: said !== null && !(said[1] && named.includes(said[1].toLowerCase())) }
}
