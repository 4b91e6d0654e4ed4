// The text of the files that come with a message, for the model to read.

import { fenceFor } from '../../../shared/code-fence.ts'
import type { ChatAttachment } from '../../../shared/contract/bot-chat.ts'
import { isDocFile } from '../../../shared/documents.ts'
import { fileSize } from '../../../shared/file-size.ts'
import { errMsg, excerpt, inOneLine } from '../../../shared/text.ts'
import { extractSource } from '../../documents/extract-text.ts'

const MOST_CHARS = 24 * 1024
const ALL_CHARS = 80 * 1024
/** Each document gets at least this much, even when the earlier ones have used up `ALL_CHARS`. */
const FEWEST_CHARS = 2048

/**
 * The texts that were read for the last turn, by path. The same documents are usually needed for several turns, and the
 * chat's copies of them never change.
 */
let known = new Map<string, Reading>()

/** Returns the texts of these files, each in a block of its own. */
export async function attachedDocuments(files: readonly ChatAttachment[]): Promise<string> {
  const readings = await Promise.all(files.map(async (file) => known.get(file.path) ?? read(file)))
  known = new Map(files.map(({ path }, at) => [path, readings[at]!]))
  let room = ALL_CHARS
  const blocks = readings.map((reading, at) => {
    if ('note' in reading) return reading.note
    const shown = excerpt(reading.start, 0, Math.max(room, FEWEST_CHARS))
    room -= shown.length
    return documentBlock(files[at]!, shown, reading)
  })
  return blocks.join('\n\n')
}

/** The text of a file, or a note for the model that says why there is none. */
type Reading = { start: string; length: number; isUnsure?: boolean } | { note: string }

async function read({ name, path, size }: ChatAttachment): Promise<Reading> {
  const file = `${inOneLine(name)} (${fileSize(size)})`
  if (!isDocFile(name)) {
    return {
      note: `[Attached file: ${file} — binary, you cannot read it. If answering needs its contents, say so plainly.]`,
    }
  }
  try {
    const { text, otherTexts } = await extractSource({ kind: 'file', path })
    return { start: excerpt(text, 0, MOST_CHARS), length: text.length, isUnsure: otherTexts !== undefined }
  } catch (error) {
    return {
      note: `[Attached document: ${file} — could not extract its text: ${inOneLine(errMsg(error))}. Tell the user plainly; do not guess its contents.]`,
    }
  }
}

/** Old files don't say which encoding they use, so it has to be guessed. */
const UNSURE =
  '; some letters may have been read wrong — if words look garbled, tell the user to save it as UTF-8'

function documentBlock(
  { name, size }: ChatAttachment,
  shown: string,
  { length, isUnsure }: { length: number; isUnsure?: boolean },
): string {
  const isCut = shown.length < length
  const part = `; showing the first ${shown.length} of ${length} characters — add_file_to_knowledge reads all of it`
  const fence = fenceFor(shown)
  return [
    `[Attached document: ${inOneLine(name)} (${fileSize(size)}${isCut ? part : ''}${isUnsure ? UNSURE : ''})]`,
    fence,
    shown,
    ...(isCut ? ['…[truncated]'] : []),
    fence,
  ].join('\n')
}
