// Attaches documents to a meeting. The model that writes the summary reads them to get names and facts right, and
// questions during the meeting are answered from them.

import { copyFile, rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { assertReadable } from '../documents/extract-text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { fittingStem, freeName } from '../foundation/file-name.ts'
import { isRefusedWrite } from '../foundation/system/system-errors.ts'
import { documentsFolder, storeDocumentTexts } from '../meetings/meeting-documents.ts'
import { indexDocs, indexOf } from './document-index.ts'

/** The summary's prompt picks what it needs from this text. */
const CONTEXT_CHARS = 200_000

/**
 * Copies the documents into the meeting's folder, and writes the texts of all of them into one file there. Documents
 * that can't be attached don't hold back the others: an error that names them is thrown at the end.
 */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = documentsFolder(id)
  // The index must exist before the first document is copied. Otherwise a question in between would create it from half
  // of the documents.
  indexOf(id)
  const { names, failure } = await copyAll(paths, folder)
  if (names.length > 0) await readAll(id, folder, names)
  if (failure) throw failure
}

/** Many disks take "Agenda" and "agenda", or both forms of "é", for the same name. */
const alike = (name: string) => name.normalize('NFC').toLowerCase()

async function copyAll(paths: string[], folder: string): Promise<{ names: string[]; failure?: unknown }> {
  const names: string[] = []
  const lost: string[] = []
  for (const path of paths) {
    // Documents from two folders may both be called "agenda.pdf".
    const { base, name: stem, ext } = parse(path)
    const isTaken = (one: string) => names.some((name) => alike(name) === alike(`${one}${ext}`))
    const name = freeName(fittingStem(stem, ext), isTaken) + ext
    try {
      await assertReadable(path)
      await copyFile(path, join(folder, name))
      names.push(name)
    } catch (error) {
      console.warn('[recording] a document could not be attached:', errMsg(error))
      // On a full disk, a part of the file may be there, and none of the other documents would fit either.
      await rm(join(folder, name), { force: true })
      if (isRefusedWrite(error)) return { names, failure: error }
      lost.push(base)
    }
  }
  return { names, ...(lost.length > 0 && { failure: notAdded(lost) }) }
}

function notAdded(names: string[]): ErrorForUser {
  return new ErrorForUser({
    en: `Couldn't add ${names.map((name) => `“${name}”`).join(', ')} to this meeting — check that the file is still there.`,
    zh: `没能把${names.map((name) => `「${name}」`).join('、')}加到这场会议——看看文件是不是还在。`,
  })
}

async function readAll(id: string, folder: string, names: string[]): Promise<void> {
  const texts = new Map(names.map((name) => [name, '']))
  // Written before anything is read, since reading a document may take minutes and the meeting may be over earlier.
  storeTexts(id, texts)
  const readings = indexDocs(
    id,
    names.map((name) => join(folder, name)),
  )
  await Promise.all(
    readings.map(async (reading, place) => {
      texts.set(names[place]!, await reading)
      storeTexts(id, texts)
    }),
  )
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
