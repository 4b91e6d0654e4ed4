/** How many characters the sticky note of a to-do may have, on this machine and on the phone. */
export const LONGEST_NOTE = 2000
