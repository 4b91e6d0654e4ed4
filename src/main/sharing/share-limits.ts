// What the gateway takes of one share, and what is accepted of a share of others.

import { extOf } from '../../shared/documents.ts'
import { IMAGE_TYPES } from '../knowledge/page-files.ts'

/** In UTF-8. */
const MAX_MARKDOWN_BYTES = 512 * 1024
export const MAX_ASSETS = 6
export const MAX_ASSET_BYTES = 2 * 1024 * 1024
export const MAX_TOTAL_ASSET_BYTES = 8 * 1024 * 1024

/** A plain file name, which leads into no folder and hides nothing. */
const ASSET_NAME = /^[A-Za-z0-9][A-Za-z0-9._-]{0,79}$/

/** The type of a picture that a share may hold under this name; nothing for any other file. */
export function sharedImageType(name: string): string | undefined {
  return ASSET_NAME.test(name) ? IMAGE_TYPES.get(extOf(name)) : undefined
}

export function isTooLong(markdown: string): boolean {
  return Buffer.byteLength(markdown) > MAX_MARKDOWN_BYTES
}

/** The names of the pictures that a page shows out of the folder "assets" beside it, each once. */
export function imagesIn(markdown: string): string[] {
  const names = new Set<string>()
  // Piece by piece, since a pattern for the whole link would look for its end from every "![" of a long page.
  const pieces = markdown.split(']')
  for (const [index, piece] of pieces.entries()) {
    const target = piece.startsWith('(assets/') && /^\(assets\/([^)\s]+)\)/.exec(piece)?.[1]
    if (target && pieces[index - 1]?.includes('![')) names.add(target.replace(/^.*\//, ''))
  }
  return [...names]
}
