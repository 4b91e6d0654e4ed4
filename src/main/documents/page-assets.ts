// Stores the files that belong to the knowledge page of a document: its pictures and the original file. They are in the
// folder "assets" beside the page.

import { constants, copyFile, mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { IngestAttachment } from '../../shared/contract/wiki.ts'
import { extOf, IMAGE_TYPES, isOpenable } from '../../shared/documents.ts'
import { errMsg } from '../../shared/text.ts'
import { flushSoon } from '../foundation/atomic-write.ts'
import { freeFileName } from '../foundation/file-name.ts'
import { isRefusedWrite } from '../foundation/system-errors.ts'
import { IMAGE_MAX_BYTES } from '../knowledge/page-files.ts'

export interface PageImage {
  /** The path relative to the page. */
  rel: string
  caption: string
}

export interface OriginalFile {
  /** The path relative to the page. */
  rel: string
  name: string
}

const MOST_IMAGES = 6
const ORIGINAL_MAX_BYTES = 100 * 2 ** 20

/**
 * Stores the pictures of a page, and skips attachments that are not pictures or too large. Throws only if nothing can
 * be written, such as on a full disk.
 */
export async function saveImages(
  folder: string,
  slug: string,
  attachments: IngestAttachment[],
): Promise<PageImage[]> {
  const images: PageImage[] = []
  for (const attachment of attachments.slice(0, MOST_IMAGES)) {
    try {
      const image = await readImage(attachment)
      if (!image || image.bytes.length === 0 || image.bytes.length > IMAGE_MAX_BYTES) continue
      const rel = await saveUnderFreeName(folder, slug, image.extension, (path) =>
        writeFile(path, image.bytes, { flag: 'wx' }),
      )
      const caption = (attachment.caption || 'Screenshot').replace(/[[\]]/g, '').replace(/\s+/g, ' ')
      images.push({ rel, caption })
    } catch (error) {
      if (isRefusedWrite(error)) {
        await deleteFiles(folder, images)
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

/** Returns null if the file is too large to be copied, or has a type that can't be opened from a page. */
export async function saveOriginalFile(
  folder: string,
  slug: string,
  path: string,
): Promise<OriginalFile | null> {
  const extension = extOf(path)
  try {
    if (!isOpenable(path) || !(await isFileUpTo(path, ORIGINAL_MAX_BYTES))) return null
    const { COPYFILE_EXCL, COPYFILE_FICLONE } = constants
    const rel = await saveUnderFreeName(folder, slug, extension, (copy) =>
      copyFile(path, copy, COPYFILE_EXCL | COPYFILE_FICLONE),
    )
    return { rel, name: basename(path) }
  } catch (error) {
    if (isRefusedWrite(error)) throw error
    console.warn('[wiki] original not copied:', errMsg(error))
    return null
  }
}

async function isFileUpTo(path: string, mostBytes: number): Promise<boolean> {
  const file = await stat(path)
  return file.isFile() && file.size > 0 && file.size <= mostBytes
}

/** Writes a file under the first free name in the folder "assets", and returns its path relative to the page. */
async function saveUnderFreeName(
  folder: string,
  slug: string,
  extension: string,
  write: (path: string) => Promise<void>,
): Promise<string> {
  await mkdir(join(folder, 'assets'), { recursive: true })
  const rel = `assets/${freeFileName(join(folder, 'assets'), slug, `.${extension}`)}`
  try {
    await write(join(folder, rel))
    flushSoon(join(folder, rel))
    return rel
  } catch (error) {
    // On a full disk, a part of the file may have been written.
    await deleteFiles(folder, [{ rel }])
    throw error
  }
}

/** Deletes files that were stored for a page, when the page itself could not be written. */
export async function deleteFiles(folder: string, files: { rel: string }[]): Promise<void> {
  for (const { rel } of files) await rm(join(folder, rel), { force: true })
}
