// The stand-in for the language model can't see pictures, but it can read the text in them.

import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Message } from './talk.ts'

const program = join(import.meta.dirname, '../../resources/OmbrelSnapOCR')
const run = promisify(execFile)
/** The text of the last picture is kept, since the same picture is sent with several requests. */
let known: { url: string; text: Promise<string> } | undefined

/** The text in the newest picture of the conversation; empty if there is none. */
export async function pictureText(messages: Message[]): Promise<string> {
  const parts = messages.flatMap(({ content }) => (Array.isArray(content) ? content : []))
  const url = parts.findLast(({ image_url }) => image_url)?.image_url?.url
  if (!url) return ''
  if (known?.url !== url) known = { url, text: read(url).catch(() => '') }
  return known.text
}

async function read(url: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'picture-'))
  try {
    const file = join(folder, 'picture')
    writeFileSync(file, Buffer.from(url.slice(url.indexOf(',') + 1), 'base64'))
    const { stdout } = await run(program, [file])
    return linesIn(stdout).join('\n')
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The lines that contain words. Text recognition also finds single letters in drawings and icons. */
function linesIn(text: string): string[] {
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter((line) => /\p{L}{3}.*\p{L}{2}|\p{Script=Han}{2}/u.test(line))
}
