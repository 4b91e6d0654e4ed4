// What the gateway takes of one share, and what is accepted of a share of others.

import { extOf, IMAGE_TYPES } from '../../shared/documents.ts'

/** In UTF-8. */
const MAX_MARKDOWN_BYTES = 512 * 1024
const MAX_IMAGES = 6
const MAX_IMAGE_BYTES = 2 * 1024 * 1024
const MAX_TOTAL_BYTES = 8 * 1024 * 1024

export function isTooLong(markdown: string): boolean {
  return Buffer.byteLength(markdown) > MAX_MARKDOWN_BYTES
}

/** A plain file name, which leads into no folder and hides nothing. */
const PLAIN_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,79}$/

export function isPlainName(name: string): boolean {
  return PLAIN_NAME.test(name)
}

/** Nothing for a file that is no picture, which no share may hold. */
export function imageTypeOf(name: string): string | undefined {
  return IMAGE_TYPES.get(extOf(name))
}

/** Says of one picture after the other whether the share has room for it. One that is too large leaves room for smaller ones. */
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
