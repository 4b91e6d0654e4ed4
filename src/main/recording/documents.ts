// Attaches documents to a meeting. The model that writes the summary reads them to get names and facts right, and
// questions during the meeting are answered from them.

import { copyFile, rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { assertReadable } from '../documents/unreadable-file.ts'
import { flushSoon } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { fittingStem, freeName, likeName } from '../foundation/file-name.ts'
import { isRefusedWrite } from '../foundation/system-errors.ts'
import { documentsFolder, storeDocumentTexts } from '../meetings/meeting-documents.ts'
import { indexDocs, indexOf } from './document-index.ts'

/** The summary's prompt picks what it needs from this text. */
const CONTEXT_CHARS = 200_000

/**
 * Copies the documents into the meeting's folder, and writes the texts of all of them into one file there. Documents
 * that can't be copied or read don't hold back the others: an error that names them is thrown at the end.
 */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = documentsFolder(id)
  // The index must exist before the first document is copied. Otherwise a question in between would create it from half
  // of the documents.
  indexOf(id)
  const { copies, lost, failure } = await copyAll(paths, folder)
  const unread = copies.length > 0 ? await readAll(id, folder, copies) : []
  if (failure) throw failure
  if (lost.length > 0 || unread.length > 0) throw notUsable(lost, unread)
}

interface Copy {
  /** The name of the copy, and that of the document that the user has chosen. */
  name: string
  original: string
}

async function copyAll(
  paths: string[],
  folder: string,
): Promise<{ copies: Copy[]; lost: string[]; failure?: unknown }> {
  const copies: Copy[] = []
  const lost: string[] = []
  for (const path of paths) {
    // Documents from two folders may both be called "agenda.pdf", or one of them "Agenda.pdf".
    const { base: original, name: stem, ext } = parse(path)
    const isTaken = (one: string) => copies.some(({ name }) => likeName(name) === likeName(one + ext))
    const name = freeName(fittingStem(stem, ext), isTaken) + ext
    try {
      await assertReadable(path)
      await copyFile(path, join(folder, name))
      flushSoon(join(folder, name))
      copies.push({ name, original })
    } catch (error) {
      console.warn('[recording] a document could not be attached:', errMsg(error))
      // On a full disk, a part of the file may be there, and none of the other documents would fit either.
      await rm(join(folder, name), { force: true })
      if (isRefusedWrite(error)) return { copies, lost, failure: error }
      lost.push(original)
    }
  }
  return { copies, lost }
}

/** Says which documents are missing in the meeting, and which are there although nobody can look anything up in them. */
function notUsable(lost: string[], unread: string[]): ErrorForUser {
  const quoted = (names: string[]) => names.map((name) => `“${name}”`).join(', ')
  const quotedInChinese = (names: string[]) => names.map((name) => `「${name}」`).join('、')
  const en: string[] = []
  const zh: string[] = []
  if (lost.length > 0) {
    en.push(`Couldn't add ${quoted(lost)} to this meeting — check that the file is still there.`)
    zh.push(`没能把${quotedInChinese(lost)}加到这场会议——看看文件是不是还在。`)
  }
  if (unread.length > 0) {
    en.push(`Couldn't read ${quoted(unread)} — answers and the summary won't use that.`)
    zh.push(`读不出${quotedInChinese(unread)}——回答和纪要用不上里面的内容。`)
  }
  return new ErrorForUser({ en: en.join(' '), zh: zh.join('') })
}

/** Returns the names of the documents that can't be read. */
async function readAll(id: string, folder: string, copies: Copy[]): Promise<string[]> {
  const texts = new Map(copies.map(({ name }) => [name, '']))
  const unread: string[] = []
  // Written before anything is read, since reading a document may take minutes and the meeting may be over earlier.
  storeTexts(id, texts)
  const readings = indexDocs(
    id,
    copies.map(({ name }) => join(folder, name)),
  )
  await Promise.all(
    readings.map(async (reading, place) => {
      const { name, original } = copies[place]!
      const text = await reading
      if (text === null) unread.push(original)
      texts.set(name, text ?? '')
      storeTexts(id, texts)
    }),
  )
  return unread
}

function storeTexts(id: string, texts: Map<string, string>): void {
  const sections = [...texts].flatMap(([name, text]) => [
    `## ${name}`,
    '',
    text.slice(0, CONTEXT_CHARS) || '_(binary document attached for reference)_',
    '',
  ])
  storeDocumentTexts(id, ['# Provided documents', '', ...sections].join('\n'))
}
