// Vectors as they are stored. The numbers of a vector of length 1 lie between -1 and 1; two bytes keep four digits of each,
// and nobody finds anything else by the digits behind them.

const LARGEST = 2 ** 15 - 1

export function shortened(vector: Float32Array): Int16Array {
  const short = new Int16Array(vector.length)
  for (let at = 0; at < vector.length; at++) short[at] = Math.round(vector[at]! * LARGEST)
  return short
}

/** From the bytes in which the database has it. */
export function lengthened(stored: Uint8Array): Float32Array {
  const short = numbersIn(stored)
  const vector = new Float32Array(short.length)
  for (let at = 0; at < short.length; at++) vector[at] = short[at]! / LARGEST
  return vector
}

/** 1 for the same meaning. */
export function likeness(vector: Float32Array, stored: Uint8Array): number {
  const short = numbersIn(stored)
  let sum = 0
  for (let at = 0; at < short.length; at++) sum += vector[at]! * short[at]!
  return sum / LARGEST
}

function numbersIn({ buffer, byteOffset, length }: Uint8Array): Int16Array {
  return new Int16Array(buffer, byteOffset, length / 2)
}
