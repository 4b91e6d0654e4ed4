// Documents that the user hands to a meeting: the minutes read them to get names and facts right.

import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isTextDoc } from '../../shared/documents.ts'
import { errMsg } from '../../shared/text.ts'
import { record, text } from '../../shared/untrusted.ts'
import { isRefusedWrite } from '../foundation/state-file.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { callSkill } from '../service/skills.ts'

const CONTEXT_CHARS = 8000
const CONVERSION_MS = 180_000

/** Copies the documents into the meeting's folder, with their text in one file. Those that can't be read stay out. */
export async function attachDocs(id: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return
  const folder = folderForId(id)
  await mkdir(join(folder, 'context'), { recursive: true })

  const documents: { name: string; text: string }[] = []
  for (const path of paths) {
    const name = basename(path)
    const copy = join(folder, 'context', name)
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
  await writeFile(join(folder, 'context.md'), ['# Provided documents', '', ...sections].join('\n')).catch(
    (error) => console.warn('[recording] the text of the documents could not be stored:', errMsg(error)),
  )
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
