// How much can be attached to one message to the assistant.

export const MOST_IMAGES = 4
export const MOST_FILES = 5
export const LARGEST_FILE_MB = 20
