// Reads JSON files that may be larger than the memory, one line or one element of a list at a time.

import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { parsedJson } from '../../../shared/untrusted.ts'

const CHUNK_BYTES = 2 ** 20
/** Longer lines and elements are skipped. No real conversation is that long. */
const MOST_BYTES = 64 * 2 ** 20
const LINE_FEED = 10

/** Yields the value of each line, and undefined for a line that isn't JSON. */
export async function* jsonLines(path: string): AsyncGenerator<unknown> {
  const line = collector()
  for await (const chunk of createReadStream(path, { highWaterMark: CHUNK_BYTES }) as AsyncIterable<Buffer>) {
    let from = 0
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, from)) {
      line.add(chunk.subarray(from, end))
      yield parsedJson(line.take())
      from = end + 1
    }
    line.add(chunk.subarray(from))
  }
  yield parsedJson(line.take())
}

/** An element of a list, and its place in the file in bytes. */
export interface Element {
  start: number
  end: number
  value: unknown
}

/** Yields the records of a file that contains one list. Throws an error if there is no list, or if it is incomplete. */
export async function* listElements(path: string): AsyncGenerator<Element> {
  const scanner = createScanner()
  const element = collector()
  let start = 0
  let isInside = false
  let position = 0
  for await (const chunk of createReadStream(path, { highWaterMark: CHUNK_BYTES }) as AsyncIterable<Buffer>) {
    if (position === 0 && !/^\ufeff?\s*\[/.test(chunk.toString('utf8', 0, 100))) break
    let from = 0
    for (const edge of scanner.edgesIn(chunk)) {
      if (isInside) {
        element.add(chunk.subarray(from, edge))
        yield { start, end: position + edge, value: parsedJson(element.take()) }
      } else {
        start = position + edge
        from = edge
      }
      isInside = !isInside
    }
    if (isInside) element.add(chunk.subarray(from))
    position += chunk.length
  }
  if (!scanner.isComplete()) throw new Error('The file holds no whole list.')
}

/** Reads one element again. */
export async function readElement(path: string, { start, end }: Omit<Element, 'value'>): Promise<unknown> {
  const file = await open(path)
  try {
    const bytes = Buffer.alloc(end - start)
    await file.read(bytes, 0, bytes.length, start)
    return parsedJson(bytes.toString())
  } finally {
    await file.close()
  }
}

/** Joins the pieces of a line or element that is spread over several chunks of the file. */
function collector() {
  let pieces: Buffer[] = []
  let length = 0
  return {
    add(piece: Buffer) {
      length += piece.length
      if (length <= MOST_BYTES) pieces.push(piece)
    },
    /** Returns the whole text and begins a new one. The text is empty if it was too long. */
    take(): string {
      const whole = length <= MOST_BYTES ? Buffer.concat(pieces).toString() : ''
      pieces = []
      length = 0
      return whole
    },
  }
}

const QUOTE = 34
const BACKSLASH = 92
/** "[" or "{". */
const isOpening = (byte: number) => byte === 91 || byte === 123
/** "]" or "}". */
const isClosing = (byte: number) => byte === 93 || byte === 125

/**
 * Finds the places where the elements of the outermost list begin and end. Chunks of the file are passed in their
 * order, and an element may begin in one and end in another.
 */
function createScanner() {
  let depth = 0
  let hasBegun = false
  let isText = false
  let isEscaped = false
  return {
    edgesIn(chunk: Buffer): number[] {
      const edges: number[] = []
      for (let at = 0; at < chunk.length; at++) {
        const byte = chunk[at]!
        if (isEscaped) isEscaped = false
        else if (isText) {
          if (byte === BACKSLASH) isEscaped = true
          else if (byte === QUOTE) isText = false
        } else if (byte === QUOTE) isText = true
        else if (isOpening(byte)) {
          hasBegun = true
          if (++depth === 2) edges.push(at)
        } else if (isClosing(byte) && depth-- === 2) edges.push(at + 1)
      }
      return edges
    },
    isComplete: () => hasBegun && depth === 0,
  }
}
