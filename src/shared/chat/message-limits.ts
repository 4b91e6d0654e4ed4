// How much can be attached to one message to the assistant, and how long a sticky note may be.

export const MOST_IMAGES = 4
export const MOST_FILES = 5
export const LARGEST_FILE_MB = 20

/** In characters, for a sticky note on this machine or on the phone. */
export const LONGEST_NOTE = 2000
