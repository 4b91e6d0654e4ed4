// What is kept beside a document's page: its pictures, and the file that it was made from.

import { existsSync } from 'node:fs'
import { constants, copyFile, mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { IngestAttachment } from '../../shared/contract/knowledge.ts'
import { extOf, IMAGE_TYPES, isOpenable } from '../../shared/documents.ts'
import { errMsg } from '../../shared/text.ts'
import { isRefusedWrite } from '../foundation/system/system-errors.ts'
import { IMAGE_MAX_BYTES } from '../knowledge/page-files.ts'

/** `rel` is the path from the page on. */
export interface KeptImage {
  rel: string
  caption: string
}

export interface KeptOriginal {
  rel: string
  name: string
}

const IMAGES = 6
const ORIGINAL_MAX_BYTES = 100 * 2 ** 20

/** Leaves out what is no picture or too large. Only a disk that takes nothing more makes it fail. */
export async function writeIngestAssets(
  folder: string,
  slug: string,
  attachments: IngestAttachment[],
): Promise<KeptImage[]> {
  const images: KeptImage[] = []
  for (const attachment of attachments.slice(0, IMAGES)) {
    try {
      const image = await readImage(attachment)
      if (!image || image.bytes.length === 0 || image.bytes.length > IMAGE_MAX_BYTES) continue
      const rel = await keep(folder, slug, image.extension, (path) =>
        writeFile(path, image.bytes, { flag: 'wx' }),
      )
      const caption = (attachment.caption || 'Screenshot').replace(/[[\]]/g, '').replace(/\s+/g, ' ')
      images.push({ rel, caption })
    } catch (error) {
      if (isRefusedWrite(error)) {
        await forgetFiles(folder, images)
        throw error
      }
      console.warn('[wiki] attachment skipped:', errMsg(error))
    }
  }
  return images
}

async function readImage({ dataUrl, path }: IngestAttachment) {
  if (dataUrl) {
    const [head, mime = ''] = /^data:(image\/[a-z+]+);base64,/i.exec(dataUrl) ?? []
    if (!head) return null
    const bytes = Buffer.from(dataUrl.slice(head.length), 'base64')
    const known = [...IMAGE_TYPES].find(([, type]) => type === mime.toLowerCase())
    return { bytes, extension: known?.[0] ?? 'png' }
  }
  if (!path || !(await isFileUpTo(path, IMAGE_MAX_BYTES))) return null
  const extension = extOf(path).replace('jpeg', 'jpg')
  return { bytes: await readFile(path), extension: IMAGE_TYPES.has(extension) ? extension : 'png' }
}

/** Null when the file is of no kind that can be opened from a page, or too large to have twice. */
export async function keepOriginalFile(
  folder: string,
  slug: string,
  path: string,
): Promise<KeptOriginal | null> {
  const extension = extOf(path)
  try {
    if (!isOpenable(path) || !(await isFileUpTo(path, ORIGINAL_MAX_BYTES))) return null
    const { COPYFILE_EXCL, COPYFILE_FICLONE } = constants
    const rel = await keep(folder, slug, extension, (copy) =>
      copyFile(path, copy, COPYFILE_EXCL | COPYFILE_FICLONE),
    )
    return { rel, name: basename(path) }
  } catch (error) {
    if (isRefusedWrite(error)) throw error
    console.warn('[wiki] original not kept:', errMsg(error))
    return null
  }
}

async function isFileUpTo(path: string, most: number): Promise<boolean> {
  const file = await stat(path)
  return file.isFile() && file.size > 0 && file.size <= most
}

/** Writes a file under the first free name and answers its path from the page on. */
async function keep(
  folder: string,
  slug: string,
  extension: string,
  write: (path: string) => Promise<void>,
): Promise<string> {
  await mkdir(join(folder, 'assets'), { recursive: true })
  const name = freeName(slug, (stem) => existsSync(join(folder, 'assets', `${stem}.${extension}`)))
  const rel = `assets/${name}.${extension}`
  try {
    await write(join(folder, rel))
    return rel
  } catch (error) {
    // A full disk leaves a part of it.
    await forgetFiles(folder, [{ rel }])
    throw error
  }
}

/** Takes away what was kept for a page that is not made after all. */
export async function forgetFiles(folder: string, files: { rel: string }[]): Promise<void> {
  for (const { rel } of files) await rm(join(folder, rel), { force: true })
}

/** The name itself, or with the first number from 2 on that is not taken. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  let free = name
  for (let number = 2; isTaken(free); number++) free = `${name}-${number}`
  return free
}
