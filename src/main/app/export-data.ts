// Exports everything that the user has made with Ombrel as one ZIP archive.

import {
  closeSync,
  existsSync,
  fstatSync,
  openSync,
  readdirSync,
  readSync,
  realpathSync,
  rmSync,
  type Stats,
  statSync,
} from 'node:fs'
import { open, rename, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import type { ExportResult } from '../../shared/contract/settings.ts'
import { localDateStamp } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { delay } from '../foundation/delay.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { givingWay } from '../foundation/give-way.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { isRefusedWrite, notSaved, reasonForUser } from '../foundation/system-errors.ts'
import { createZip } from './zip-writer.ts'

const EXPORTED = [
  'wiki',
  'memory',
  'data',
  'bot',
  'chat-attachments',
  'HEARTBEAT.md',
  'desktop-settings.json',
]
/**
 * What is not exported: files of the Finder, unfinished files, tool servers (with their keys), and copies of the
 * folders that coding agents work in.
 */
const LEFT_OUT = /\.DS_Store$|\.tmp-|^bot\/(?:mcp-(?:servers|auth)\.json|workspace-snapshots$)/
/** The addresses in these files may contain a user name and a password, which the export removes. */
const WITH_ADDRESSES = /^desktop-settings\.json$|(?:^|\/)\.git\/config$/

type Zip = ReturnType<typeof createZip>

const TEXTS = {
  en: { title: 'Export Ombrel data', archive: 'Zip archive', nothing: 'Nothing to export yet.' },
  zh: { title: '导出 Ombrel 数据', archive: 'Zip 压缩包', nothing: '还没有可导出的内容。' },
}

export async function exportUserData(): Promise<ExportResult> {
  const texts = TEXTS[resolveUiLanguage()]
  const desktopFolder = join(homedir(), 'Desktop')
  const path = await desktop.dialogs.saveFile({
    title: texts.title,
    name: `Ombrel-backup-${localDateStamp()}.zip`,
    folder: existsSync(desktopFolder) ? desktopFolder : undefined,
    filters: [{ name: texts.archive, extensions: ['zip'] }],
  })
  if (!path) return { ok: false, error: 'canceled' }
  const names = EXPORTED.filter((name) => existsSync(dataPath(name)))
  if (names.length === 0) return { ok: false, error: texts.nothing }
  try {
    await lastingWork('export', () => writeArchive(path, names))
    return { ok: true, path }
  } catch (error) {
    console.warn('[export] failed:', error)
    return { ok: false, error: reasonForUser(error, resolveUiLanguage()) }
  }
}

const underWay = new Set<string>()

/**
 * Removes the unfinished archives of exports that a quit interrupts: such a file on the desktop can be large, and users
 * wouldn't know what it is.
 */
export function removeUnfinishedExports(): void {
  for (const unfinished of underWay) rmSync(unfinished, { force: true })
}

/** Writes to a temporary file first, so that only a complete archive gets the chosen name. */
async function writeArchive(path: string, names: string[]): Promise<void> {
  const unfinished = `${path}.tmp-${process.pid}-${Date.now()}`
  underWay.add(unfinished)
  try {
    const file = await open(unfinished, 'wx')
    try {
      const zip = createZip(file)
      // These folders may be links themselves, to the account's space or to where the user keeps them, so each is
      // resolved first. Links inside them are not followed.
      for (const name of names) {
        const path = realpathSync(dataPath(name))
        await add(zip, { name, path, isFolder: statSync(path).isDirectory() })
      }
      await zip.finish()
      // The user may rely on it, and delete the data. Some disks can't do this.
      await file.sync().catch(() => {})
    } finally {
      await file.close()
    }
    await rename(unfinished, path)
  } catch (error) {
    await rm(unfinished, { force: true }).catch(() => {})
    throw error instanceof Unreadable ? error : notWritten(path, error)
  } finally {
    underWay.delete(unfinished)
  }
}

const NOT_WRITTEN = {
  en: "Couldn't write the archive there — try another folder or disk.",
  zh: '没能把压缩包写到那里——请换一个文件夹或磁盘。',
}

function notWritten(path: string, error: unknown): Error {
  const { code = '' } = error as NodeJS.ErrnoException
  if (isRefusedWrite(error) || code === 'EACCES' || code === 'EPERM') return notSaved(path, error)
  return new ErrorForUser(NOT_WRITTEN, { cause: error })
}

interface Source {
  /** The path in the archive. */
  name: string
  path: string
  isFolder: boolean
}

async function add(zip: Zip, source: Source): Promise<void> {
  const giveWay = givingWay()
  const left = [source]
  for (let next = left.pop(); next; next = left.pop()) {
    if (next.isFolder) for (const inside of await addFolder(zip, next)) left.push(inside)
    else await addFile(zip, next)
    await giveWay()
  }
}

/** Adds an entry for the folder itself, and returns what is in it. */
async function addFolder(zip: Zip, { name, path }: Source): Promise<Source[]> {
  const folder = readUnlessDeleted(name, () => ({
    stats: statSync(path),
    entries: readdirSync(path, { withFileTypes: true }),
  }))
  if (!folder) return []
  await zip.addFolder({ name: `${name}/`, ...describe(folder.stats) })
  return folder.entries
    .filter((entry) => entry.isDirectory() || entry.isFile())
    .map((entry) => ({
      name: `${name}/${entry.name}`,
      path: join(path, entry.name),
      isFolder: entry.isDirectory(),
    }))
    .filter((inside) => !LEFT_OUT.test(inside.name))
}

const TRIES = 3
const PAUSE_MS = 100

async function addFile(zip: Zip, { name, path }: Source): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    const file = readUnlessDeleted(name, () => openSync(path, 'r'))
    if (file === null) return
    try {
      const stats = fstatSync(file)
      return await zip.addFile({ name, ...describe(stats) }, stats.size, contentOf(name, file, stats))
    } catch (error) {
      if (!(error instanceof Rewritten) || attempt === TRIES) throw error
    } finally {
      closeSync(file)
    }
    await delay(PAUSE_MS)
  }
}

function describe({ mtime, mode }: Stats) {
  return { modified: mtime, mode: mode & 0o777 }
}

const PIECE_BYTES = 1024 * 1024

/**
 * Yields the content that the file had when it was opened: the transcript of a running meeting may still be growing.
 */
function* contentOf(name: string, file: number, { size, mtimeMs }: Stats): Generator<Buffer> {
  const hasAddresses = WITH_ADDRESSES.test(name)
  const pieceSize = Math.max(1, hasAddresses ? size : Math.min(PIECE_BYTES, size))
  const piece = Buffer.allocUnsafe(pieceSize)
  const readInto = (buffer: Buffer, start: number) => {
    const wanted = Math.min(pieceSize, size - start)
    const length = readUnlessDeleted(name, () => readSync(file, buffer, 0, wanted, start))
    if (length !== wanted) throw new Rewritten(name)
    return buffer.subarray(0, wanted)
  }
  for (let start = 0; start < size; start += pieceSize) {
    const bytes = readInto(piece, start)
    yield hasAddresses ? withoutSecrets(bytes) : bytes
    // A file that has only grown still has the same end here. One that was rewritten hasn't, and must be read again.
    const isToCompare = start + pieceSize >= size && fstatSync(file).mtimeMs !== mtimeMs
    if (isToCompare && !readInto(Buffer.allocUnsafe(pieceSize), start).equals(bytes))
      throw new Rewritten(name)
  }
}

function withoutSecrets(text: Buffer): Buffer {
  return Buffer.from(text.toString().replace(/(?<=:\/\/)[^\s"'/]*@/g, ''))
}

class Unreadable extends ErrorForUser {}
class Rewritten extends Unreadable {
  constructor(name: string) {
    super({
      en: `Another program is writing to "${name}" right now, so nothing was exported. Try again in a moment.`,
      zh: `另一个程序正在写「${name}」，所以什么都没有导出。请稍后再试。`,
    })
  }
}

/**
 * Returns null for a file that was deleted after its folder was listed. Any other failure ends the export with a
 * message for the user.
 */
function readUnlessDeleted<Result>(name: string, reading: () => Result): Result | null {
  try {
    return reading()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw new Unreadable(
      {
        en: `"${name}" can't be read, so nothing was exported. Check its permissions, then try again.`,
        zh: `读不出「${name}」，所以什么都没有导出。请检查它的权限，然后再试。`,
      },
      { cause: error },
    )
  }
}
