// How much goes along with one message to the assistant, and how long a note may be.

export const MOST_IMAGES = 4
export const MOST_FILES = 5
export const LARGEST_FILE_MB = 20

/** Of a sticky note; a phone's may be as long. */
export const LONGEST_NOTE = 2000
