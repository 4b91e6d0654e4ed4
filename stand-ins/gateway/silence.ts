// Makes a silent sound file in the format of the phone's recordings, which is AAC in an MP4 file.

const RATE = 16_000
const FRAME_SAMPLES = 1024
/** The bytes of a silent frame with one channel. */
const FRAME = Buffer.from([0, 0, 0, 7])
/** The settings of the decoder: AAC-LC, 16 kHz, one channel. */
const DECODER = Buffer.from([0x14, 0x08])

/** With `bytes`, the file gets this size, as a recording with real sound would have it. */
export function silence(seconds: number, bytes = 0): Buffer {
  const frames = Math.ceil((seconds * RATE) / FRAME_SAMPLES)
  const type = box('ftyp', text('M4A '), u32(0), text('M4A isom'))
  const sound = box('mdat', Buffer.alloc(frames * FRAME.length, FRAME))
  const film = box('moov', ...movie(frames, type.length + 8))
  const size = type.length + sound.length + film.length
  return Buffer.concat([
    type,
    sound,
    film,
    ...(bytes > size + 8 ? [box('free', Buffer.alloc(bytes - size - 8))] : []),
  ])
}

function movie(frames: number, soundAt: number): Buffer[] {
  const length = u32(frames * FRAME_SAMPLES)
  const matrix = u32(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000)
  const samples = box(
    'stbl',
    box('stsd', u32(0, 1), box('mp4a', u32(0, 1, 0, 0), u16(1, 16, 0, 0, RATE, 0), decoderBox())),
    box('stts', u32(0, 1, frames, FRAME_SAMPLES)),
    box('stsc', u32(0, 1, 1, frames, 1)),
    box('stsz', u32(0, FRAME.length, frames)),
    box('stco', u32(0, 1, soundAt)),
  )
  const media = box(
    'mdia',
    box('mdhd', u32(0, 0, 0, RATE), length, u16(0x55c4, 0)),
    box('hdlr', u32(0, 0), text('soun'), u32(0, 0, 0), Buffer.alloc(1)),
    box('minf', box('smhd', u32(0, 0)), box('dinf', box('dref', u32(0, 1), box('url ', u32(1)))), samples),
  )
  return [
    box(
      'mvhd',
      u32(0, 0, 0, RATE),
      length,
      u32(0x10000),
      u16(0x100, 0),
      u32(0, 0),
      matrix,
      u32(0, 0, 0, 0, 0, 0, 2),
    ),
    box(
      'trak',
      box('tkhd', u32(3, 0, 0, 1, 0), length, u32(0, 0, 0), u16(0x100, 0), matrix, u32(0, 0)),
      media,
    ),
  ]
}

/** The box that describes the stream, its decoder and the decoder's settings, each with its length. */
function decoderBox(): Buffer {
  const part = (tag: number, ...content: Buffer[]) => {
    const all = Buffer.concat(content)
    return Buffer.concat([Buffer.from([tag, all.length]), all])
  }
  const decoder = part(4, Buffer.from([0x40, 0x15, 0, 0, 0]), u32(0, 0), part(5, DECODER))
  return box('esds', u32(0), part(3, Buffer.from([0, 1, 0]), decoder, part(6, Buffer.from([2]))))
}

function box(name: string, ...content: Buffer[]): Buffer {
  const size = content.reduce((bytes, part) => bytes + part.length, 8)
  return Buffer.concat([u32(size), text(name), ...content])
}

const text = (name: string) => Buffer.from(name, 'latin1')

function u32(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4)
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, index * 4)
  return bytes
}

function u16(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 2)
  for (const [index, value] of values.entries()) bytes.writeUInt16BE(value, index * 2)
  return bytes
}
