// Documents that the user hands to a meeting: the minutes read them to get names and facts right, and questions during
// the meeting are answered from them.

import { copyFile, rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { assertReadable } from '../documents/extract-text.ts'
import { freeName } from '../documents/kept-files.ts'
import { fittingStem } from '../foundation/file-name.ts'
import { isRefusedWrite } from '../foundation/system/system-errors.ts'
import { documentsFolder, storeContext } from '../meetings/context.ts'
import { indexDocs, indexOf } from './document-index.ts'

/** The minutes pick what they need of it. */
const CONTEXT_CHARS = 200_000

/**
 * Copies the documents into the meeting's folder, with their text in one file. The meeting gets as many as it can, and
 * only then a sentence is thrown about the others.
 */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = documentsFolder(id)
  // Begun before the first copy: a question in between would begin it with half of them.
  indexOf(id)
  const { names, failure } = await copyAll(paths, folder)
  if (names.length > 0) await readAll(id, folder, names)
  if (failure) throw failure
}

async function copyAll(paths: string[], folder: string): Promise<{ names: string[]; failure?: unknown }> {
  const names: string[] = []
  const lost: string[] = []
  for (const path of paths) {
    // Two folders may both have an "agenda.pdf".
    const { base, name: stem, ext } = parse(path)
    const name = freeName(fittingStem(stem, ext), (one) => names.includes(`${one}${ext}`)) + ext
    try {
      await assertReadable(path)
      await copyFile(path, join(folder, name))
      names.push(name)
    } catch (error) {
      console.warn('[recording] a document could not be attached:', errMsg(error))
      // A full disk leaves a part of it, and none of the others would fit either.
      await rm(join(folder, name), { force: true })
      if (isRefusedWrite(error)) return { names, failure: error }
      lost.push(`“${base}”`)
    }
  }
  const sentence = `Couldn't add ${lost.join(', ')} to this meeting — check that the file is still there.`
  return { names, ...(lost.length > 0 && { failure: new Error(sentence) }) }
}

async function readAll(id: string, folder: string, names: string[]): Promise<void> {
  const texts = new Map(names.map((name) => [name, '']))
  // One may take minutes to read, and the meeting may be over before.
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
  storeContext(id, ['# Provided documents', '', ...sections].join('\n'))
}
