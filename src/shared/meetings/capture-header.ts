/** "[mm:ss] title", which begins each capture in a meeting's file of what was on the screen. */
export const CAPTURE_HEADER = /^\[(\d{2,3}:\d{2})\]/
