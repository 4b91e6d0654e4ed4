// Remembers which texts contain which terms, for millions of occurrences. With a map and an array for each term, the garbage
// collector and each growth of the map would stop everything for a tenth of a second or longer. So everything is stored in
// blocks of numbers. The collector doesn't look into them, and only small ones have to grow.

/** A word as text, or as a number below 2³⁰. `wordOf` returns the text for both. */
export type Term = string | number

export interface TermLists {
  /** Adds one occurrence of a term in a text. Texts must be added in the order of their numbers, which end at four million. */
  add(term: Term, text: number): void
  /** Returns an entry for each text that contains the term. The result is only valid until the next call of `add`. */
  entriesOf(term: Term): Uint32Array
}

/** An entry is the number of a text, followed by how often the term occurs there. These bits count up to 1023. */
const TIMES_BITS = 10
const MOST_TIMES = 2 ** TIMES_BITS - 1
export const textNumberIn = (entry: number) => entry >>> TIMES_BITS
export const timesIn = (entry: number) => entry & MOST_TIMES

export function createTermLists(): TermLists {
  const words = new Map<string, number>()
  const tables = Array.from({ length: TABLES }, () => ({ rows: new Uint32Array(8 * ROW), used: 0 }))
  const room = createRoom()

  return {
    add(term, text) {
      let key = typeof term === 'number' ? term : words.get(term)
      if (key === undefined) {
        key = FIRST_WORD + words.size
        words.set(standingAlone(term as string), key)
      }
      const table = tables[key % TABLES]!
      if (table.used * 2 * ROW > table.rows.length) table.rows = doubled(table.rows)
      const { rows } = table
      const row = rowOf(rows, key)
      if (rows[row] === 0) {
        rows[row] = key + 1
        rows[row + PLACE] = room.take(0)
        table.used++
      }

      const length = rows[row + LENGTH]!
      if (length > 0) {
        const last = room.read(rows[row + PLACE]!, length - 1)
        if (textNumberIn(last) === text) {
          if (timesIn(last) < MOST_TIMES) room.write(rows[row + PLACE]!, length - 1, last + 1)
          return
        }
        // A list always has room for a power of two, so at such a length it is full.
        if ((length & (length - 1)) === 0) rows[row + PLACE] = room.larger(rows[row + PLACE]!, length)
      }
      room.write(rows[row + PLACE]!, length, text * 2 ** TIMES_BITS + 1)
      rows[row + LENGTH] = length + 1
    },
    entriesOf(term) {
      const key = typeof term === 'number' ? term : words.get(term)
      if (key === undefined) return new Uint32Array(0)
      const { rows } = tables[key % TABLES]!
      const row = rowOf(rows, key)
      if (rows[row] === 0) return new Uint32Array(0)
      return room.slice(rows[row + PLACE]!, rows[row + LENGTH]!)
    },
  }
}

/** Copies a word. A long word that was cut out of a text would otherwise keep the whole text in memory. */
export function standingAlone(word: string): string {
  return ` ${word}`.slice(1)
}

// ── hash tables that say where the list of each term begins, and how long it is ──

const TABLES = 1024
const FIRST_WORD = 2 ** 30
/** A row has three numbers: the key plus 1, the place of the list, and its length. */
const ROW = 3
const PLACE = 1
const LENGTH = 2

/** Returns the position of the row for a key, or of the free row where it belongs. */
function rowOf(rows: Uint32Array, key: number): number {
  const count = rows.length / ROW
  let row = (Math.imul(key, 0x9e3779b1) >>> 8) & (count - 1)
  while (rows[row * ROW] !== 0 && rows[row * ROW] !== key + 1) row = (row + 1) & (count - 1)
  return row * ROW
}

function doubled(rows: Uint32Array): Uint32Array<ArrayBuffer> {
  const more = new Uint32Array(rows.length * 2)
  for (let from = 0; from < rows.length; from += ROW) {
    if (rows[from] === 0) continue
    const to = rowOf(more, rows[from]! - 1)
    for (let at = 0; at < ROW; at++) more[to + at] = rows[from + at]!
  }
  return more
}

// ── memory for the lists ──

const BLOCK_BITS = 16
const BLOCK = 2 ** BLOCK_BITS

/** Gives out places for 1, 2, 4… numbers, each within one block. Places that lists no longer need are used again. */
function createRoom() {
  const blocks: Uint32Array[] = []
  /** The unused places, by the logarithm of their size. */
  const unused: number[][] = Array.from({ length: 32 }, () => [])
  let free = 0
  let end = 0

  function take(logarithm: number): number {
    const place = unused[logarithm]!.pop()
    if (place !== undefined) return place
    const size = 2 ** logarithm
    if (free + size > end) {
      const begin = blocks.length * BLOCK
      blocks.push(new Uint32Array(Math.max(size, BLOCK)))
      if (size >= BLOCK) return begin
      free = begin
      end = begin + BLOCK
    }
    free += size
    return free - size
  }

  function slice(place: number, length: number): Uint32Array {
    return blocks[place >>> BLOCK_BITS]!.subarray(place % BLOCK, (place % BLOCK) + length)
  }

  return {
    take,
    slice,
    larger(place: number, length: number): number {
      const logarithm = 31 - Math.clz32(length)
      const larger = take(logarithm + 1)
      slice(larger, length).set(slice(place, length))
      unused[logarithm]!.push(place)
      return larger
    },
    read: (place: number, at: number) => blocks[place >>> BLOCK_BITS]![(place % BLOCK) + at]!,
    write(place: number, at: number, entry: number) {
      blocks[place >>> BLOCK_BITS]![(place % BLOCK) + at] = entry
    },
  }
}
