import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Message } from './talk.ts'

// The stand-in sees no pictures, but it can read what is written in them.

const program = join(import.meta.dirname, '../../resources/OmbrelSnapOCR')
const run = promisify(execFile)
/** It stays in view for several answers, and each answer asks several times. */
let known: { url: string; text: Promise<string> } | undefined

/** Of the newest picture that the model is shown; empty without one. */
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

/** A reader of letters sees some in every line and icon. */
function linesIn(text: string): string[] {
  const lines = text.split('\n').map((line) => line.trim())
  return lines.filter((line) => /\p{L}{3}.*\p{L}{2}|\p{Script=Han}{2}/u.test(line))
}
