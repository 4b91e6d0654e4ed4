// Converts vectors for their storage. Each number of a vector of length 1 is between -1 and 1, and is stored in two bytes. That
// keeps four digits, and more would not change what is found.

const LARGEST = 2 ** 15 - 1

export function shortened(vector: Float32Array): Int16Array {
  const short = new Int16Array(vector.length)
  for (let at = 0; at < vector.length; at++) short[at] = Math.round(vector[at]! * LARGEST)
  return short
}

/** Returns the vector that the database has in these bytes. */
export function lengthened(stored: Uint8Array): Float32Array {
  const short = numbersIn(stored)
  const vector = new Float32Array(short.length)
  for (let at = 0; at < short.length; at++) vector[at] = short[at]! / LARGEST
  return vector
}

/** Returns how similar a vector is to a stored one. 1 means the same direction. */
export function likeness(vector: Float32Array, stored: Uint8Array): number {
  const short = numbersIn(stored)
  let sum = 0
  for (let at = 0; at < short.length; at++) sum += vector[at]! * short[at]!
  return sum / LARGEST
}

function numbersIn({ buffer, byteOffset, length }: Uint8Array): Int16Array {
  return new Int16Array(buffer, byteOffset, length / 2)
}
