import { mainHeading } from './prose.ts'

/** The title of a new page for which the user has typed none. */
export const NEW_PAGE_TITLE = 'Untitled'

/**
 * Returns the title of a page. The one that it was given counts, whatever headings its text gets later. As long as it has none of its own,
 * the first heading is the title.
 */
export function shownTitle(path: string, given: string, body: string): string {
  const own = given === NEW_PAGE_TITLE ? '' : given
  const title = own || mainHeading(body)?.text || given
  return (title || path.replace(/^.*\/|\.md$/gi, '')).normalize('NFC')
}
