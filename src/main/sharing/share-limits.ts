// How large a share may be, and which pictures it may contain. The gateway sets these limits for what the user shares,
// and Ombrel checks them again in what other people share with the user.

import { extOf, IMAGE_TYPES } from '../../shared/documents.ts'

const MAX_MARKDOWN_BYTES = 512 * 1024
const MAX_IMAGES = 6
const MAX_IMAGE_BYTES = 2 * 1024 * 1024
const MAX_TOTAL_BYTES = 8 * 1024 * 1024

export function isTooLong(markdown: string): boolean {
  return Buffer.byteLength(markdown) > MAX_MARKDOWN_BYTES
}

/** A file name without folders that does not begin with a dot, which would hide the file. */
const PLAIN_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,79}$/

export function isPlainName(name: string): boolean {
  return PLAIN_NAME.test(name)
}

/** Returns undefined for a file that isn't a picture. Shares may not contain other files. */
export function imageTypeOf(name: string): string | undefined {
  return IMAGE_TYPES.get(extOf(name))
}

/**
 * Returns a function that is called with the size of each picture of a share, one after the other, and says whether the
 * picture still fits. A picture that doesn't fit is not counted, so smaller ones after it may still fit.
 */
export function roomForImages(): (bytes: number) => boolean {
  let images = 0
  let total = 0
  return (bytes) => {
    const isFitting = bytes > 0 && bytes <= MAX_IMAGE_BYTES && total + bytes <= MAX_TOTAL_BYTES
    if (!isFitting || images === MAX_IMAGES) return false
    images++
    total += bytes
    return true
  }
}
