// The text of the files that come with a message, for the model to read.

import type { ChatAttachment } from '../../../shared/contract/chat.ts'
import { isDocFile } from '../../../shared/documents.ts'
import { fileSize } from '../../../shared/file-size.ts'
import { errMsg, excerpt, inOneLine } from '../../../shared/text.ts'
import { extractSource } from '../../documents/extract-text.ts'

const MOST_CHARS = 24 * 1024
const ALL_CHARS = 80 * 1024
/** Each document shows so much, however long those before it are. */
const FEWEST_CHARS = 2048

/** Of the documents that were shown last, by their paths: they stay in view for several answers, and our copies never change. */
let known = new Map<string, Reading>()

/** Empty when no file came with it. */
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

/** What a file holds, or what the model is told instead. */
type Reading = { start: string; length: number; isUnsure?: boolean } | { note: string }

async function read({ name, path, size }: ChatAttachment): Promise<Reading> {
  const file = `${inOneLine(name)} (${fileSize(size)})`
  if (!isDocFile(name)) {
    return {
      note: `[Attached file: ${file} — binary, you cannot read it. If answering needs its contents, say so plainly.]`,
    }
  }
  try {
    const { text, others } = await extractSource({ kind: 'file', path })
    return { start: excerpt(text, 0, MOST_CHARS), length: text.length, isUnsure: others !== undefined }
  } catch (error) {
    return {
      note: `[Attached document: ${file} — could not extract its text: ${inOneLine(errMsg(error))}. Tell the user plainly; do not guess its contents.]`,
    }
  }
}

/** Files of older programs don't say how their letters are stored. */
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

/** Longer than any in the text: what follows a closed fence would read as the user's own words. */
function fenceFor(text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map(({ length }) => length))
  return '`'.repeat(longest + 1)
}
