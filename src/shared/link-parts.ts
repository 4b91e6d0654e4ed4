/** Only links of these kinds are opened in the user's other applications. */
export const OPENED_OUTSIDE = ['http:', 'https:', 'mailto:']

/** A part of a link as people read it. A part that can't be decoded is returned as it is. */
export function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return part
  }
}
