// Writes a ZIP archive of any size. Only a short record of each file stays in memory. An entry that fails is taken back, so that
// a file which changes while it is read can be added again: libraries that write a stream can't do that.

import type { FileHandle } from 'node:fs/promises'
import { promisify } from 'node:util'
import { constants, crc32, deflateRaw, deflateRawSync, type ZlibOptions } from 'node:zlib'
import { clamp } from '../../shared/clamp.ts'

export interface ZipEntry {
  /** The path in the archive, with slashes. The name of a folder ends with one. */
  name: string
  modified: Date
  /** The permissions, such as 0o644. */
  mode: number
}

/**
 * The largest numbers that fit into the fields of the original format. Larger ones go into fields that were added later
 * (ZIP64).
 */
const LARGEST = 0xffffffff
const MOST_ENTRIES = 0xffff
/**
 * The version of the format that a reader has to know: `large` with the fields that were added later, `plain` without
 * them.
 */
const VERSIONS = { plain: 20, large: 45 }
const MADE_ON_UNIX = 3 << 8
const NAME_IS_UTF8 = 1 << 11
const [STORED, DEFLATED] = [0, 8]

interface Written extends ZipEntry {
  offset: number
  method: number
  crc: number
  size: number
  packedSize: number
}

/** Small files go to the disk together: one write for each would take most of the time. */
const WRITTEN_AT_ONCE = 1024 * 1024
const PACKED_AT_ONCE = 64 * 1024
/** An empty last block, which ends packed content whose pieces were packed one by one. */
const END = Buffer.from([3, 0])
/**
 * Packing takes most of the time, and sound and pictures hardly get smaller by it. Once a piece of a file keeps more
 * than this share of its size, the rest of the file isn't packed.
 */
const WORTH_PACKING = 0.97
const packInBackground = promisify<Buffer, ZlibOptions, Buffer>(deflateRaw)

/** `largest` lets tests write small archives in the format for large ones. */
export function createZip(file: FileHandle, { largest = LARGEST } = {}) {
  const directory: Buffer[] = []
  const waiting = Buffer.allocUnsafe(WRITTEN_AT_ONCE)
  /**
   * `written` is where the content on the disk ends. `end` is where the archive ends, including what is still waiting
   * in memory.
   */
  let written = 0
  let end = 0

  async function write(bytes: Buffer): Promise<void> {
    for (let done = 0; done < bytes.length; ) {
      if (end - written === waiting.length) await writeWaiting()
      const copied = bytes.copy(waiting, end - written, done)
      done += copied
      end += copied
    }
  }

  async function writeWaiting(): Promise<void> {
    await writeAt(waiting.subarray(0, end - written), written)
    written = end
  }

  async function writeAt(bytes: Buffer, position: number): Promise<void> {
    for (let done = 0; done < bytes.length; ) {
      const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done)
      done += bytesWritten
    }
  }

  /** Overwrites bytes that were written before. */
  async function replace(bytes: Buffer, position: number): Promise<void> {
    if (position >= written) {
      bytes.copy(waiting, position - written)
    } else {
      await writeWaiting()
      await writeAt(bytes, position)
    }
  }

  async function writeContent(entry: Written, content: Iterable<Buffer>): Promise<void> {
    const start = end
    let level = constants.Z_DEFAULT_COMPRESSION
    for (const piece of content) {
      entry.crc = crc32(piece, entry.crc)
      entry.size += piece.length
      const options = { level, finishFlush: constants.Z_SYNC_FLUSH, chunkSize: PACKED_AT_ONCE }
      const isSmall = piece.length <= PACKED_AT_ONCE
      const packed = isSmall ? deflateRawSync(piece, options) : await packInBackground(piece, options)
      if (packed.length > piece.length * WORTH_PACKING) level = constants.Z_NO_COMPRESSION
      await write(packed)
    }
    await write(END)
    entry.packedSize = end - start
  }

  return {
    async addFolder(entry: ZipEntry): Promise<void> {
      const folder = { ...entry, offset: end, method: STORED, crc: 0, size: 0, packedSize: 0 }
      directory.push(directoryLine(folder, end >= largest))
      await write(localHeader(folder, false))
    },

    /** `expectedSize` decides which format the entry has. Content that can't be read leaves no trace in the archive. */
    async addFile(entry: ZipEntry, expectedSize: number, content: Iterable<Buffer>): Promise<void> {
      const added = { ...entry, offset: end, method: DEFLATED, crc: 0, size: 0, packedSize: 0 }
      // Content that can't be compressed gets a little larger.
      const isLarge = expectedSize * 1.01 >= largest
      // The header is written twice, since the size and the checksum are known only after the content.
      try {
        await write(localHeader(added, isLarge))
        await writeContent(added, content)
      } catch (error) {
        // The next entry overwrites this one.
        end = added.offset
        written = Math.min(written, end)
        throw error
      }
      await replace(localHeader(added, isLarge), added.offset)
      directory.push(directoryLine(added, isLarge || added.offset >= largest))
    },

    async finish(): Promise<void> {
      const start = end
      const length = directory.reduce((sum, line) => sum + line.length, 0)
      const isLarge = directory.length >= Math.min(MOST_ENTRIES, largest) || start + length >= largest
      for (const line of directory) await write(line)
      await write(closingRecords(directory.length, length, start, isLarge))
      await writeWaiting()
      // A failed entry may have been longer than everything that was written after it.
      await file.truncate(end)
    },
  }
}

function localHeader(entry: Written, isLarge: boolean): Buffer {
  const sizes = isLarge ? largeNumbers(entry.size, entry.packedSize) : Buffer.alloc(0)
  const name = Buffer.from(entry.name)
  return Buffer.concat([
    numbers([0x04034b50, 4], ...commonFields(entry, isLarge), [name.length, 2], [sizes.length, 2]),
    name,
    sizes,
  ])
}

function directoryLine(entry: Written, isLarge: boolean): Buffer {
  const extra = isLarge ? largeNumbers(entry.size, entry.packedSize, entry.offset) : Buffer.alloc(0)
  const name = Buffer.from(entry.name)
  const isFolder = entry.name.endsWith('/')
  const kind = isFolder ? 0o040000 : 0o100000
  return Buffer.concat([
    numbers(
      [0x02014b50, 4],
      [MADE_ON_UNIX | VERSIONS.large, 2],
      ...commonFields(entry, isLarge),
      [name.length, 2],
      [extra.length, 2],
      // No comment, on the first disk, no special attributes.
      ...[0, 0, 0].map((none): Field => [none, 2]),
      [((kind | entry.mode) * 0x10000 + (isFolder ? 0x10 : 0)) >>> 0, 4],
      [isLarge ? LARGEST : entry.offset, 4],
    ),
    name,
    extra,
  ])
}

function commonFields({ method, modified, crc, size, packedSize }: Written, isLarge: boolean): Field[] {
  return [
    [isLarge ? VERSIONS.large : VERSIONS.plain, 2],
    [NAME_IS_UTF8, 2],
    [method, 2],
    ...dosTime(modified),
    [crc, 4],
    [isLarge ? LARGEST : packedSize, 4],
    [isLarge ? LARGEST : size, 4],
  ]
}

/** The format only knows the years from 1980 to 2107, and only every other second. */
function dosTime(date: Date): Field[] {
  const year = clamp(date.getFullYear() - 1980, 0, 127)
  return [
    [(date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1), 2],
    [(year << 9) | ((date.getMonth() + 1) << 5) | date.getDate(), 2],
  ]
}

function closingRecords(entries: number, length: number, offset: number, isLarge: boolean): Buffer {
  const [count, size, start] = isLarge ? [MOST_ENTRIES, LARGEST, LARGEST] : [entries, length, offset]
  const plain = numbers(
    [0x06054b50, 4],
    [0, 2],
    [0, 2],
    [count, 2],
    [count, 2],
    [size, 4],
    [start, 4],
    [0, 2],
  )
  if (!isLarge) return plain
  return Buffer.concat([
    numbers(
      [0x06064b50, 4],
      [44, 8],
      [MADE_ON_UNIX | VERSIONS.large, 2],
      [VERSIONS.large, 2],
      [0, 4],
      [0, 4],
      [entries, 8],
      [entries, 8],
      [length, 8],
      [offset, 8],
    ),
    numbers([0x07064b50, 4], [0, 4], [offset + length, 8], [1, 4]),
    plain,
  ])
}

function largeNumbers(...values: number[]): Buffer {
  return numbers([1, 2], [values.length * 8, 2], ...values.map((value): Field => [value, 8]))
}

type Field = [value: number, bytes: 2 | 4 | 8]

function numbers(...fields: Field[]): Buffer {
  const buffer = Buffer.alloc(fields.reduce((sum, [, bytes]) => sum + bytes, 0))
  let at = 0
  for (const [value, bytes] of fields) {
    if (bytes === 8) buffer.writeBigUInt64LE(BigInt(value), at)
    else buffer.writeUIntLE(value, at, bytes)
    at += bytes
  }
  return buffer
}
