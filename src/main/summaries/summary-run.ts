/**
 * What is known when the writing of a meeting's summary begins. The draft and the polished version after it share this
 * record.
 */
export interface SummaryRun {
  id: string
  /** The names that the user had given the speakers by then. */
  names: Record<string, string>
  /** The transcript that the model reads, in which the user's lines have the user's name. */
  transcript: string
  /**
   * Whether the meeting has got its title from this run. The polished version keeps the title that came with the draft.
   */
  hasTitled: boolean
  /** The user has asked for a new summary, which replaces the present one whatever it is. */
  isWanted: boolean
  /** When the summary was written that may be replaced. If the user writes another one later, that stays. */
  replaces?: string
}
