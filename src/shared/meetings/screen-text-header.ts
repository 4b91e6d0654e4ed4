/** Finds the line "[mm:ss] title" that begins each capture in the file with the text from a meeting's screen. */
export const SCREEN_TEXT_HEADER = /^\[(\d{2,3}:\d{2})\]/
