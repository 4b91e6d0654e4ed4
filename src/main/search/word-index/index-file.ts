// The file of the index of words. It holds the lists of all terms in the order of their characters, in blocks that are read
// when a question needs them, and at its end what is needed for all questions. Everything has a checksum.

import { createHash } from 'node:crypto'
import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { writeFilePiecewise } from '../../foundation/atomic-write.ts'
import { wordOf } from '../words.ts'
import { type IndexedPage, type IndexPart, isMixed, NO_PLACES, type Places } from './index-part.ts'
import { textsOf } from './page-texts.ts'

/** The file was cut off or changed by something else, or is of another version: it has to be made anew. */
export class UselessIndex extends Error {}

export interface IndexFile extends IndexPart {
  close(): void
}

interface Directory {
  version: string
  pages: Omit<IndexedPage, 'number'>[]
  texts: number
  /** Where each block begins, with its first term. */
  blocks: [word: string, position: number, checksum: number][]
  mixedWords: string[]
}

/** A longer list has a block of its own. */
const BLOCK_BYTES = 4096
const PIECE_BYTES = 1 << 20
/** The lengths, begins and ends of all texts. */
const TABLES = 3
/** Where the blocks end, the lengths of the tables and of the directory, and the checksum of both. */
const FOOTER_BYTES = 20

const FORM = 1
const SAMPLE =
  '---\na: [x]\n---\n# Wi-Fi\nGröße İzmir ёлка e-mail ﬃ ２ 会议纪要 회의를 メールを送りました ประชุมพรุ่งนี้ والميزانية राम [[Ann]] '

/** Another one whenever pages are cut into other words: by a change of Ombrel, or of the tables that come with Node. */
function versionOfWords(): string {
  const cut = JSON.stringify([...textsOf(SAMPLE.repeat(9))])
  return `${FORM} ${createHash('sha1').update(cut).digest('hex')}`
}

// ── writing ──

/**
 * Writes all that still counts in these parts into one file, and returns its pages as they stand in the parts. Others may ask
 * the parts meanwhile, and take pages away from them.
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

/** The pages that still count, their texts numbered anew: by part, the new number of each text. */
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

/** Each term once, with its places in each part. */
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

/** False when the term stands only in texts that are gone. */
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
  /** In seven bits a byte; the last byte has the eighth. */
  number(value: number): void
  text(text: string): void
  /** Moves all bytes of another one here. */
  addAll(other: Bytes): void
  /** Returns all of them, which are good until the next change, and begins anew. */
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
      // A character of a string takes three bytes at most.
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

/** Throws `UselessIndex` when the file is damaged or of another version, and another error when there is none. */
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

  return {
    pages: directory.pages.map((page) => ({ ...page, number: -1 })),
    lengths: lengths!,
    begins: begins!,
    ends: ends!,
    placesOf(term) {
      const word = wordOf(term)
      const at = blockOf(word, blocks)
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

/** The last block that begins with this word or one before it; -1 when there is none. */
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
