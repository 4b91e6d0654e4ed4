// Documents that the user hands to a meeting: the minutes read them to get names and facts right.

import { copyFile, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isTextDoc } from '../../shared/documents.ts'
import { errMsg } from '../../shared/text.ts'
import { record, text } from '../../shared/untrusted.ts'
import { isRefusedWrite } from '../foundation/system-errors.ts'
import { documentsFolder, storeContext } from '../meetings/context.ts'
import { callSkill } from '../service/skills.ts'

const CONTEXT_CHARS = 8000
const CONVERSION_MS = 180_000

/** Copies the documents into the meeting's folder, with their text in one file. Those that can't be read stay out. */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = documentsFolder(id)
  const documents: { name: string; text: string }[] = []
  for (const path of paths) {
    const name = basename(path)
    const copy = join(folder, name)
    try {
      await copyFile(path, copy)
    } catch (error) {
      // None of the others would fit either, and the user still has them at hand.
      if (isRefusedWrite(error)) throw error
      console.warn('[recording] a document could not be attached:', errMsg(error))
      continue
    }
    documents.push({ name, text: await textOf(copy) })
  }

  const sections = documents.flatMap((document) => [
    `## ${document.name}`,
    '',
    document.text.slice(0, CONTEXT_CHARS) || '_(binary document attached for reference)_',
    '',
  ])
  storeContext(id, ['# Provided documents', '', ...sections].join('\n'))
}

/** Empty when there is none to be had. */
async function textOf(path: string): Promise<string> {
  try {
    if (isTextDoc(path)) return (await readFile(path, 'utf8')).trim()
    const converted = await callSkill('markitdown', 'convert', { path }, { timeoutMs: CONVERSION_MS })
    return text(record(converted).markdown).trim()
  } catch (error) {
    console.warn('[recording] a document could not be read:', errMsg(error))
    return ''
  }
}
