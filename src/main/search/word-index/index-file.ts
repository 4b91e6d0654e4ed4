// The file of the index of words. It begins with blocks that contain all terms and their places, sorted by term. A question
// reads only the blocks that it needs. At the end of the file is what is always needed, such as the list of the pages. Every
// part has a checksum.

import { createHash } from 'node:crypto'
import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { pairsWith, wordOf } from '../words.ts'
import { type IndexedPage, type IndexPart, joinedPlaces, NO_PLACES, type Places } from './index-part.ts'
import { textsOf } from './page-texts.ts'

/** The file is damaged or was written by another version of Ombrel, and must be made again. */
export class UselessIndex extends Error {}

export interface Directory {
  version: string
  pages: Omit<IndexedPage, 'number'>[]
  texts: number
  /** The first term of each block, its position and its checksum. */
  blocks: [word: string, position: number, checksum: number][]
  /** As `IndexPart.words` returns them. */
  words: string
}

/** The footer has the end of the blocks, the sizes of the tables and of the directory, and the checksum of both. */
export const FOOTER_BYTES = 20

const FORM = 2
const SAMPLE =
  '---\na: [x]\n---\n# Wi-Fi\nGröße İzmir ёлка e-mail ﬃ ２ 会议纪要 회의를 メールを送りました ประชุมพรุ่งนี้ والميزانية राम [[Ann]] '

/**
 * Returns a version that changes when Ombrel splits texts into other words than before. This also happens when a new version of
 * Node has other rules for languages without spaces.
 */
export function versionOfWords(): string {
  const cut = JSON.stringify([...textsOf(SAMPLE.repeat(9))])
  return `${FORM} ${createHash('sha1').update(cut).digest('hex')}`
}

/** Throws `UselessIndex` when the file is damaged or has another version. */
export function openIndexFile(path: string): IndexPart {
  const file = openSync(path, 'r')
  try {
    return readIndex(file)
  } catch (error) {
    closeSync(file)
    throw error
  }
}

function readIndex(file: number): IndexPart {
  const { directory, tables } = readEnd(file)
  const { texts, blocks } = directory
  const [lengths, begins, ends] = [0, 1, 2].map((table) =>
    tables.subarray(table * texts, (table + 1) * texts),
  )

  function blockAt(at: number): Buffer {
    const [, position, checksum] = blocks[at]!
    const end = blocks[at + 1]?.[1] ?? directory.end
    return readChecked(file, position, end - position, checksum)
  }

  /** Returns the places of all terms that begin with this word, which are next to each other. */
  function placesWith(word: string, from: number): Places[] {
    const name = Buffer.from(word)
    const found: Places[] = []
    for (let at = from; at < blocks.length && (at === from || blocks[at]![0].startsWith(word)); at++) {
      for (const record of recordsIn(blockAt(at)))
        if (name.equals(record.name.subarray(0, name.length))) found.push(placesIn(record))
    }
    return found
  }

  return {
    pages: directory.pages.map((page) => ({ ...page, number: -1 })),
    lengths: lengths!,
    begins: begins!,
    ends: ends!,
    placesOf(term) {
      const word = wordOf(term)
      const at = blockOf(word, blocks)
      if (pairsWith(term)) return joinedPlaces(placesWith(word, Math.max(0, at)))
      if (at < 0) return NO_PLACES
      const name = Buffer.from(word)
      for (const record of recordsIn(blockAt(at))) if (name.equals(record.name)) return placesIn(record)
      return NO_PLACES
    },
    words: () => directory.words,
    *entries() {
      for (const at of blocks.keys()) {
        for (const record of recordsIn(blockAt(at))) yield [record.name.toString(), placesIn(record)]
      }
    },
    close: () => closeSync(file),
  }
}

function readEnd(file: number) {
  const size = fstatSync(file).size
  if (size < FOOTER_BYTES) throw new UselessIndex('the index of words is cut off')
  const footer = readBytes(file, size - FOOTER_BYTES, FOOTER_BYTES)
  const [position, ofTables, ofDirectory] = [
    footer.readDoubleLE(),
    footer.readUInt32LE(8),
    footer.readUInt32LE(12),
  ]
  if (position + ofTables + ofDirectory + FOOTER_BYTES !== size)
    throw new UselessIndex('the index of words is cut off')
  const tables = filled(new Uint32Array(ofTables / 4), file, position)
  const json = readBytes(file, position + ofTables, ofDirectory)
  if (crc32(json, crc32(tables)) !== footer.readUInt32LE(16))
    throw new UselessIndex('the index of words is damaged')
  const directory = JSON.parse(json.toString()) as Directory
  if (directory.version !== versionOfWords())
    throw new UselessIndex('the index of words is of another version')
  return { directory: { ...directory, end: position }, tables }
}

function readChecked(file: number, position: number, length: number, checksum: number): Buffer {
  const bytes = readBytes(file, position, length)
  if (crc32(bytes) !== checksum) throw new UselessIndex('the index of words is damaged')
  return bytes
}

function readBytes(file: number, position: number, length: number): Buffer {
  return filled(Buffer.allocUnsafe(length), file, position)
}

function filled<List extends Uint8Array | Uint32Array>(list: List, file: number, position: number): List {
  if (readSync(file, list, 0, list.byteLength, position) < list.byteLength)
    throw new UselessIndex('the index of words is cut off')
  return list
}

/** Returns the block that can contain a word, or -1 when the word comes before all blocks. */
function blockOf(word: string, blocks: Directory['blocks']): number {
  let [from, to] = [0, blocks.length]
  while (from < to) {
    const middle = (from + to) >>> 1
    if (blocks[middle]![0] <= word) from = middle + 1
    else to = middle
  }
  return from - 1
}

interface PlacesRecord {
  name: Buffer
  count: number
  places: Buffer
}

function* recordsIn(block: Buffer): Generator<PlacesRecord> {
  let at = 0
  const number = () => {
    let [value, shift] = [0, 0]
    while (block[at]! < 128) {
      value += block[at++]! << shift
      shift += 7
    }
    return value + ((block[at++]! & 127) << shift)
  }
  while (at < block.length) {
    const nameLength = number()
    const name = block.subarray(at, at + nameLength)
    at += nameLength
    const [count, length] = [number(), number()]
    yield { name, count, places: block.subarray(at, at + length) }
    at += length
  }
}

function placesIn({ count, places }: PlacesRecord): Places {
  const [texts, times] = [new Uint32Array(count), new Uint32Array(count)]
  let [at, text] = [0, -1]
  for (let entry = 0; entry < count; entry++) {
    let [value, shift] = [0, 0]
    while (places[at]! < 128) {
      value += places[at++]! << shift
      shift += 7
    }
    value += (places[at++]! & 127) << shift
    text += value >>> 1
    let often = 1
    if (value & 1) {
      often = shift = 0
      while (places[at]! < 128) {
        often += places[at++]! << shift
        shift += 7
      }
      often += (places[at++]! & 127) << shift
    }
    texts[entry] = text
    times[entry] = often
  }
  return { texts, times }
}
