export interface Skill {
  id: string
  name: string
  /** The credential that the skill needs; without it in the vault, the skill waits for its account. */
  provider?: string
  tools: Record<string, Tool>
}

export interface Tool {
  about: string
  /** Answers a record or a text; throws a sentence. */
  run: (given: Record<string, unknown>) => unknown
}
