// Finds out which Google file a call of the assistant could not open.

import { parsedJson, record, trimmed } from '../../shared/untrusted.ts'

/** With Ombrel's own client, Google lets Ombrel open only the files that the user has handed over to it. */
const NOT_HANDED_OVER = 'bundled_no_access'

/** Returns the id in a link to a file, or the text itself if it is an id; undefined if there is none. */
function fileIdFrom(value: unknown): string | undefined {
  const given = trimmed(value)
  if (/^[\w-]{20,}$/.test(given)) return given
  const [, id] = /\/d\/(?:e\/)?([\w-]{20,})/.exec(given) ?? /[?&]id=([\w-]{20,})/.exec(given) ?? []
  return id
}

/**
 * Returns the ids of the files that the user would have to hand over for this call. Empty if it has failed for another
 * reason, or not at all. `answer` is what the skill for Google Workspace has answered.
 */
export function filesToHandOver(answer: string, args: Record<string, unknown>): string[] {
  return record(parsedJson(answer)).reason === NOT_HANDED_OVER ? filesIn(args) : []
}

/** The ids of the files that a call of the skill for Google Workspace names, in whatever field. */
export function filesIn(args: Record<string, unknown>): string[] {
  const [params, flags, json] = [record(args.params), record(args.flags), record(args.json)]
  const named = [
    ...[params.documentId, params.spreadsheetId, params.presentationId, params.fileId],
    ...[flags.document, flags.spreadsheet, flags.presentation, flags.file_id, flags.fileId],
    json.destinationSpreadsheetId,
    ...[args.file_id, args.spreadsheet_id, args.url],
  ]
  return [...new Set(named.flatMap((value) => fileIdFrom(value) ?? []))]
}
