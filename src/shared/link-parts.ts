/** Links of these kinds open in the user's own applications; no others ever do. */
export const OPENED_OUTSIDE = ['http:', 'https:', 'mailto:']

/** A part of a link as people read it. What was never encoded stays as it is. */
export function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return part
  }
}
