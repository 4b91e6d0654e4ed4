import type { Marks } from '../../chat/marks.ts'

/** A part of what the assistant is told about the user with each question. */
export interface PromptPart extends Partial<Marks> {
  text: string
}

export const NOTHING: PromptPart = { text: '' }
