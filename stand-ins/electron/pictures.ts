// The stand-ins for Electron's `nativeImage` and `desktopCapturer`.

import type { DesktopCapturer, NativeImage, Size } from 'electron'
import { mustBeReady } from './application.ts'
import { check, complete, isInteger } from './strict.ts'

/** A picture, of which only the size is known. It is read from the beginning of the PNG file. */
function picture(bytes: Buffer, size = sizeOf(bytes)): NativeImage {
  return complete('nativeImage', {
    isEmpty: () => size.width === 0,
    getSize: () => size,
    resize({ width = size.width, height = size.height }) {
      check(
        [width, height].every((side) => isInteger(side) && side > 0),
        `resize: ${width} × ${height}`,
      )
      // Only the recorded size changes. The new picture shares the same bytes, so `toPNG` still
      // returns the data in its old size.
      return picture(bytes, { width, height })
    },
    toPNG: () => bytes,
    toJPEG(quality) {
      check(isInteger(quality) && quality <= 100, `toJPEG: ${quality}`)
      // Nothing is converted: the quality is checked, and the bytes come back as they were given.
      return bytes
    },
  } satisfies Partial<NativeImage>) as NativeImage
}

function sizeOf(bytes: Buffer): Size {
  // A PNG file has its name in bytes 1 to 3. Its first chunk holds the width at byte 16 and the
  // height at byte 20, both as big-endian numbers. Other data counts as 0 × 0, which makes
  // `isEmpty` true.
  const isPng = bytes.subarray(1, 4).toString('latin1') === 'PNG'
  return isPng ? { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) } : { width: 0, height: 0 }
}

export const nativeImage = complete('nativeImage', {
  createFromBuffer(bytes: Buffer) {
    check(Buffer.isBuffer(bytes), 'nativeImage.createFromBuffer: no buffer')
    return picture(bytes)
  },
})

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII=',
  'base64',
)

export const desktopCapturer = complete('desktopCapturer', {
  // The default of 150 × 150 applies only if the size is left out as a whole. The size is checked
  // but not used for the thumbnail, which is always the same picture. A side of 99.5 is refused,
  // while 0 is accepted.
  async getSources({ types, thumbnailSize: { width, height } = { width: 150, height: 150 } }) {
    mustBeReady('desktopCapturer')
    check(
      types.every((type) => type === 'screen' || type === 'window'),
      `getSources: ${types}`,
    )
    check(isInteger(width) && isInteger(height), `getSources: conversion failure from ${width} × ${height}`)
    const source = { id: 'screen:1:0', name: 'Screen', display_id: '1', thumbnail: picture(PIXEL) }
    return [{ ...source, appIcon: null as never }]
  },
} satisfies Partial<DesktopCapturer>)
