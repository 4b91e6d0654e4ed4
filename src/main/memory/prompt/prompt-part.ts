/** A part of what the assistant is told about the user with each question. */
export interface PromptPart {
  text: string
  /** Whether it may repeat what is in the user's mail. */
  quotesMail: boolean
}

export const NOTHING: PromptPart = { text: '', quotesMail: false }
