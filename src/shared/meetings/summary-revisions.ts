// When the assistant has rewritten a summary, the earlier version is kept in the notes of the meeting. It isn't a note of the user:
// neither a model that writes the summary anew nor other people get it.

export const REVISIONS = 'Summary revisions'

/** Quotes an earlier version, so that what the user types below it isn't taken for a part of it. */
export function quotedRevision(summary: string): string {
  return summary.replace(/^/gm, '> ').replace(/ +$/gm, '')
}

const QUOTED = /^## .*\n+### .*\n+(?:>.*(?:\n|$))+/

/** The notes without earlier versions of the summary. */
export function withoutRevisions(notes: string): string {
  if (!notes.includes(`## ${REVISIONS}`)) return notes
  return notes
    .split(/^(?=## )/m)
    .map((section) => {
      if (!section.startsWith(`## ${REVISIONS}\n`)) return section
      // Before versions were quoted, each had a section of its own.
      return QUOTED.test(section) ? section.replace(QUOTED, '').trimStart() : ''
    })
    .join('')
}
