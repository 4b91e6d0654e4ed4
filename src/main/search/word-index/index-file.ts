// The file of the index of words. It begins with blocks that contain all terms and their places, sorted by term. A question
// reads only the blocks that it needs. At the end of the file is what is always needed, such as the list of the pages. Every
// part has a checksum.

import { createHash } from 'node:crypto'
import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { writeFilePiecewise } from '../../foundation/atomic-write.ts'
import { pairsWith, wordOf } from '../words.ts'
import {
  type IndexedPage,
  type IndexPart,
  isMixed,
  joinedPlaces,
  NO_PLACES,
  type Places,
} from './index-part.ts'
import { textsOf } from './page-texts.ts'

/** The file is damaged or was written by another version of Ombrel, and must be made again. */
export class UselessIndex extends Error {}

export interface IndexFile extends IndexPart {
  close(): void
}

interface Directory {
  version: string
  pages: Omit<IndexedPage, 'number'>[]
  texts: number
  /** The first term of each block, its position and its checksum. */
  blocks: [word: string, position: number, checksum: number][]
  mixedWords: string[]
}

/** The size of a block. Only a block with a single term can be larger. */
const BLOCK_BYTES = 4096
const PIECE_BYTES = 1 << 20
/** There are three tables: the lengths, begins and ends of all texts. */
const TABLES = 3
/** The footer has the end of the blocks, the sizes of the tables and of the directory, and the checksum of both. */
const FOOTER_BYTES = 20

const FORM = 1
const SAMPLE =
  '---\na: [x]\n---\n# Wi-Fi\nGröße İzmir ёлка e-mail ﬃ ２ 会议纪要 회의를 メールを送りました ประชุมพรุ่งนี้ والميزانية राम [[Ann]] '

/**
 * Returns a version that changes when Ombrel splits texts into other words than before. This also happens when a new version of
 * Node has other rules for languages without spaces.
 */
function versionOfWords(): string {
  const cut = JSON.stringify([...textsOf(SAMPLE.repeat(9))])
  return `${FORM} ${createHash('sha1').update(cut).digest('hex')}`
}

// ── writing ──

/**
 * Writes all pages of these parts into one file, without those that have changed or were deleted. Returns the pages in the order
 * of the file. The parts can be used meanwhile, and pages can be removed from them.
 */
export async function writeIndexFile(path: string, parts: IndexPart[]): Promise<IndexedPage[]> {
  const { kept, ...content } = renumbered(parts)
  await writeFilePiecewise(path, piecesOf(parts, content))
  return kept
}

type Content = Omit<ReturnType<typeof renumbered>, 'kept'>

function* piecesOf(parts: IndexPart[], { pages, tables, numbers }: Content): Generator<Uint8Array> {
  const blocks: Directory['blocks'] = []
  const mixedWords: string[] = []
  const block = createBytes()
  let firstWord = ''
  let piece: Buffer[] = []
  let [position, written] = [0, 0]

  function endBlock(): void {
    if (block.length() === 0) return
    const bytes = Buffer.from(block.take())
    blocks.push([firstWord, position, crc32(bytes)])
    piece.push(bytes)
    position += bytes.length
  }

  const [record, ofRecord] = [createBytes(), createBytes()]
  for (const [word, lists] of merged(parts)) {
    if (!writeRecord(record, ofRecord, word, lists, numbers)) continue
    if (isMixed(word)) mixedWords.push(word)
    if (block.length() + record.length() > BLOCK_BYTES) endBlock()
    if (block.length() === 0) firstWord = word
    block.addAll(record)
    if (position - written < PIECE_BYTES) continue
    yield Buffer.concat(piece)
    piece = []
    written = position
  }
  endBlock()
  const texts = tables.length / TABLES
  const directory: Directory = { version: versionOfWords(), pages, texts, blocks, mixedWords }
  const end = Buffer.concat([Buffer.from(tables.buffer), Buffer.from(JSON.stringify(directory))])
  const footer = Buffer.alloc(FOOTER_BYTES)
  footer.writeDoubleLE(position)
  footer.writeUInt32LE(tables.byteLength, 8)
  footer.writeUInt32LE(end.length - tables.byteLength, 12)
  footer.writeUInt32LE(crc32(end), 16)
  yield Buffer.concat([...piece, end, footer])
}

const GONE = 0xffffffff

/** Gives new numbers to the texts of the pages that stay. `numbers` has them for each part, by the earlier number. */
function renumbered(parts: IndexPart[]) {
  const pages: Directory['pages'] = []
  const numbers = parts.map(({ lengths }) => new Uint32Array(lengths.length).fill(GONE))
  const keptIn = parts.map((part) => part.pages.filter(({ number }) => number >= 0))
  const kept = keptIn.flat()
  const texts = kept.reduce((sum, { first, end }) => sum + end - first, 0)
  const tables = new Uint32Array(TABLES * texts)
  let next = 0
  for (const [at, { lengths, begins, ends }] of parts.entries()) {
    for (const { path, version, mtime, first, end } of keptIn[at]!) {
      pages.push({ path, version, mtime, first: next, end: next + end - first })
      for (let text = first; text < end; text++) {
        numbers[at]![text] = next
        tables[next] = lengths[text]!
        tables[texts + next] = begins[text]!
        tables[2 * texts + next] = ends[text]!
        next++
      }
    }
  }
  return { kept, pages, tables, numbers }
}

/** Returns each term once, with its places in each of the parts. */
function* merged(parts: IndexPart[]): Generator<[word: string, lists: Places[]]> {
  const iterators = parts.map((part) => part.entries()[Symbol.iterator]())
  const heads = iterators.map((iterator) => iterator.next())
  for (;;) {
    let word: string | undefined
    for (const { done, value } of heads) if (!done && (word === undefined || value[0] < word)) word = value[0]
    if (word === undefined) return
    const lists = heads.map(({ done, value }) => (!done && value[0] === word ? value[1] : NO_PLACES))
    yield [word, lists]
    for (const [at, { done, value }] of heads.entries()) {
      if (!done && value[0] === word) heads[at] = iterators[at]!.next()
    }
  }
}

/** Returns false when only texts of removed pages contain the term. */
function writeRecord(
  record: Bytes,
  places: Bytes,
  word: string,
  lists: Places[],
  numbers: Uint32Array[],
): boolean {
  let [count, last] = [0, -1]
  for (const [part, { texts, times }] of lists.entries()) {
    const ofPart = numbers[part]!
    for (let at = 0; at < texts.length; at++) {
      const text = ofPart[texts[at]!]!
      if (text === GONE) continue
      const often = times[at]!
      places.number((text - last) * 2 + (often > 1 ? 1 : 0))
      if (often > 1) places.number(often)
      last = text
      count++
    }
  }
  if (count === 0) return false
  record.number(Buffer.byteLength(word))
  record.text(word)
  record.number(count)
  record.number(places.length())
  record.addAll(places)
  return true
}

interface Bytes {
  length(): number
  /** Adds a number with seven bits in each byte. The eighth bit marks the last byte. */
  number(value: number): void
  text(text: string): void
  /** Takes all bytes from another object. */
  addAll(other: Bytes): void
  /** Returns all bytes and begins again. The result is only valid until the next change. */
  take(): Buffer
}

function createBytes(): Bytes {
  let bytes = Buffer.allocUnsafe(4 * BLOCK_BYTES)
  let length = 0

  function makeRoom(count: number): void {
    if (length + count <= bytes.length) return
    const larger = Buffer.allocUnsafe(2 * (length + count))
    bytes.copy(larger, 0, 0, length)
    bytes = larger
  }

  return {
    length: () => length,
    number(value) {
      makeRoom(5)
      let rest = value
      while (rest > 127) {
        bytes[length++] = rest & 127
        rest >>>= 7
      }
      bytes[length++] = rest | 128
    },
    text(text) {
      // UTF-8 needs at most three bytes for each character of a string.
      makeRoom(3 * text.length)
      length += bytes.write(text, length)
    },
    addAll(other) {
      makeRoom(other.length())
      length += other.take().copy(bytes, length)
    },
    take() {
      const taken = bytes.subarray(0, length)
      length = 0
      return taken
    },
  }
}

// ── reading ──

/** Throws `UselessIndex` when the file is damaged or has another version. */
export function openIndexFile(path: string): IndexFile {
  const file = openSync(path, 'r')
  try {
    return readIndex(file)
  } catch (error) {
    closeSync(file)
    throw error
  }
}

function readIndex(file: number): IndexFile {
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
    mixedWords: () => directory.mixedWords,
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
  const length = ofTables + ofDirectory
  if (position + length + FOOTER_BYTES !== size) throw new UselessIndex('the index of words is cut off')
  const end = readChecked(file, position, length, footer.readUInt32LE(16))
  const directory = JSON.parse(end.toString('utf8', ofTables)) as Directory
  if (directory.version !== versionOfWords())
    throw new UselessIndex('the index of words is of another version')
  const tables = new Uint32Array(new Uint8Array(end.subarray(0, ofTables)).buffer)
  return { directory: { ...directory, end: position }, tables }
}

function readChecked(file: number, position: number, length: number, checksum: number): Buffer {
  const bytes = readBytes(file, position, length)
  if (crc32(bytes) !== checksum) throw new UselessIndex('the index of words is damaged')
  return bytes
}

function readBytes(file: number, position: number, length: number): Buffer {
  const bytes = Buffer.allocUnsafe(length)
  if (readSync(file, bytes, 0, length, position) < length)
    throw new UselessIndex('the index of words is cut off')
  return bytes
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
