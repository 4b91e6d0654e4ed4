// Writes the file of the index of words, in the format that index-file.ts reads.

import { crc32 } from 'node:zlib'
import { writeFilePiecewise } from '../../foundation/atomic-write.ts'
import { type Directory, FOOTER_BYTES, versionOfWords } from './index-file.ts'
import { type IndexedPage, type IndexPart, isListed, listOf, NO_PLACES, type Places } from './index-part.ts'

/** The size of a block. Only a block with a single term can be larger. */
const BLOCK_BYTES = 4096
const PIECE_BYTES = 1 << 20
/** There are three tables: the lengths, begins and ends of all texts. */
const TABLES = 3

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
  const words: string[] = []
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
    if (isListed(word)) words.push(word)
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
  const directory: Directory = { version: versionOfWords(), pages, texts, blocks, words: listOf(words) }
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
