// Documents that the user hands to a meeting: the minutes read them to get names and facts right, and questions during
// the meeting are answered from them.

import { copyFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { assertReadable } from '../documents/extract-text.ts'
import { freeName } from '../documents/kept-files.ts'
import { isRefusedWrite } from '../foundation/system-errors.ts'
import { documentsFolder, storeContext } from '../meetings/context.ts'
import { indexDocs, indexOf } from './document-index.ts'

const CONTEXT_CHARS = 8000

/**
 * Copies the documents into the meeting's folder, with their text in one file. Those that can't be copied stay out, and
 * in the end it throws a sentence about them.
 */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = documentsFolder(id)
  const texts = new Map<string, string>()
  const lost: string[] = []
  // Begun before the first copy: a question in between would begin it with half of them.
  indexOf(id)
  for (const path of paths) {
    // Two folders may both have an "agenda.pdf".
    const { base, name: stem, ext } = parse(path)
    const name = freeName(stem, (one) => texts.has(`${one}${ext}`)) + ext
    try {
      await assertReadable(path)
      await copyFile(path, join(folder, name))
      texts.set(name, '')
    } catch (error) {
      // None of the others would fit either, and the user still has them at hand.
      if (isRefusedWrite(error)) throw error
      lost.push(`“${base}”`)
      console.warn('[recording] a document could not be attached:', errMsg(error))
    }
  }

  // One may take minutes to read, and the meeting may be over before.
  storeTexts(id, texts)
  const names = [...texts.keys()]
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
  if (lost.length > 0) {
    throw new Error(`Couldn't add ${lost.join(', ')} to this meeting — check that the file is still there.`)
  }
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
