// Keeps the list of pages on disk. A start would otherwise open thousands of files to read their titles, and not recognise the pages
// that were renamed or moved while Ombrel was closed.

import { createHash } from 'node:crypto'
import { statSync } from 'node:fs'
import type { WikiPageMeta } from '../../shared/contract/wiki.ts'
import { errMsg } from '../../shared/text.ts'
import { parsedJson } from '../../shared/untrusted.ts'
import { writeFileAtomicSync, writeFileInBackground } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'

/** A page, and the state of its file when the page was read. */
export interface ReadPage {
  /**
   * The file's `ctimeMs`, which every change moves, even one that keeps the modification time. Size and inode help to
   * notice two changes at nearly the same time.
   */
  changed: number
  size: number
  inode: number
  meta: WikiPageMeta
}

const storedList = () => dataPath('index', 'pages')

/** Differs for each build of Ombrel, since another one may read other things from a page. */
const version = () => String(statSync(import.meta.dirname).mtimeMs)

/** Returns an empty list when there is none, or when it is damaged or from another version of Ombrel. */
export function readStoredList(): ReadPage[] {
  const [checksum, list = ''] = readText(storedList()).split('\n')
  return checksum === checksumOf(list) ? (parsedJson(list) as ReadPage[]) : []
}

let isWriting = false

/** Stores the list without blocking other work. Does nothing while an earlier call is still writing. */
export async function storeList(pages: ReadPage[]): Promise<void> {
  if (isWriting) return
  isWriting = true
  try {
    await writeFileInBackground(storedList(), [Buffer.from(asStored(pages))])
  } catch (error) {
    console.warn('[wiki] the list of pages was not stored:', errMsg(error))
  }
  isWriting = false
}

/** Works like `storeList`, for when Ombrel quits and nothing can be waited for. */
export function storeListNow(pages: ReadPage[]): void {
  tryOrLog('[wiki] the list of pages was not stored', () =>
    writeFileAtomicSync(storedList(), asStored(pages)),
  )
}

function asStored(pages: ReadPage[]): string {
  const list = JSON.stringify(pages.map(({ changed, size, inode, meta }) => ({ changed, size, inode, meta })))
  return `${checksumOf(list)}\n${list}`
}

function checksumOf(list: string): string {
  return createHash('sha1').update(version()).update(list).digest('hex')
}
