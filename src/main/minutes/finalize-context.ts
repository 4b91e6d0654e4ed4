/** What a run knew when it began to write the minutes of a meeting; every write of that run gets the same record. */
export interface FinalizeContext {
  id: string
  /** What the user called the speakers until then. */
  names: Record<string, string>
  /** The transcript as the model reads it, with the user's own lines under the user's name. */
  transcript: string
  /** A run names the meeting once: the polished minutes keep the draft's title. */
  titleSet: boolean
  /** The user has asked for new minutes, in the place of whatever is there. */
  isWanted: boolean
  /** When the minutes were written that the run may replace; what the user writes after them stays. */
  replaces?: string
}
