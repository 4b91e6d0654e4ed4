export interface Skill {
  id: string
  name: string
  /** The service whose credentials the skill needs. It can only be used when the vault has them. */
  provider?: string
  tools: Record<string, Tool>
}

export interface Tool {
  about: string
  /** Returns a record or a text. The message of a thrown error is a sentence for the user. */
  run: (given: Record<string, unknown>) => unknown
}
