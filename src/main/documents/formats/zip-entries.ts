// Reads files from a zip archive into memory. Nothing is written to the disk, so a name in the archive can't lead to
// another folder.

import { inflateRawSync } from 'node:zlib'

const ENTRY_MAX_BYTES = 32 * 2 ** 20
const TOTAL_MAX_BYTES = 64 * 2 ** 20

/** What is wrong with a file. It is the message of an error, since only that comes back from the thread that reads. */
export type Flaw = 'too-large' | 'damaged' | 'something-else' | 'protected' | 'protected-or-old'

export const flawed = (flaw: Flaw) => new Error(flaw)

const END_RECORD = 0x06054b50
const END_RECORD_BYTES = 22
const COMMENT_MAX_BYTES = 65_535
const FILE_HEADER = 0x02014b50
const FILE_HEADER_BYTES = 46
const DEFLATED = 8
/** Means that the value is too large for this field and is stored in the additional fields of a ZIP64 archive. */
const IN_ZIP64_FIELDS = 0xffffffff

/**
 * Returns the content of the wanted files by their names. Throws for an archive with a flaw, such as one that is small but
 * would unpack to gigabytes.
 */
export function zipEntries(archive: Buffer, want: (name: string) => boolean): Map<string, Buffer> {
  try {
    return readEntries(archive, want)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    if (code === 'ERR_BUFFER_TOO_LARGE') throw flawed('too-large')
    if (code === 'ERR_OUT_OF_RANGE' || code.startsWith('Z_')) throw flawed('damaged')
    throw error
  }
}

function readEntries(archive: Buffer, want: (name: string) => boolean): Map<string, Buffer> {
  const entries = new Map<string, Buffer>()
  const endRecord = findEndRecord(archive)
  let total = 0
  let at = archive.readUInt32LE(endRecord + 16)
  for (let left = archive.readUInt16LE(endRecord + 10); left > 0; left--) {
    if (at + FILE_HEADER_BYTES > archive.length || archive.readUInt32LE(at) !== FILE_HEADER) break
    const header = at
    const nameEnd = header + FILE_HEADER_BYTES + archive.readUInt16LE(header + 28)
    at = nameEnd + archive.readUInt16LE(header + 30) + archive.readUInt16LE(header + 32)
    const name = archive.toString('utf8', header + FILE_HEADER_BYTES, nameEnd)
    if (!want(name)) continue
    const bytes = unpack(archive, header)
    total += bytes.length
    if (bytes.length > ENTRY_MAX_BYTES || total > TOTAL_MAX_BYTES) throw flawed('too-large')
    entries.set(name, bytes)
  }
  return entries
}

/** Returns the place of the record that describes the archive. Only a comment can come after it. */
function findEndRecord(archive: Buffer): number {
  const last = archive.length - END_RECORD_BYTES
  for (let at = last; at >= Math.max(0, last - COMMENT_MAX_BYTES); at--) {
    if (archive.readUInt32LE(at) === END_RECORD) return at
  }
  throw flawed('something-else')
}

function unpack(archive: Buffer, header: number): Buffer {
  const size = archive.readUInt32LE(header + 20)
  const local = archive.readUInt32LE(header + 42)
  if (size === IN_ZIP64_FIELDS || local === IN_ZIP64_FIELDS)
    throw new Error('zip64 archives are not supported')
  const start = local + 30 + archive.readUInt16LE(local + 26) + archive.readUInt16LE(local + 28)
  const packed = archive.subarray(start, start + size)
  const isDeflated = archive.readUInt16LE(header + 10) === DEFLATED
  return isDeflated ? inflateRawSync(packed, { maxOutputLength: ENTRY_MAX_BYTES }) : Buffer.from(packed)
}
