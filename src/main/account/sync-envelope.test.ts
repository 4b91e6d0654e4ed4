/*
 * Checks the envelope against fixed bytes, damaged input and mismatched keys or names, both for a
 * file held whole and for one that arrives in pieces. The item keys derive from one constant
 * account key, so with a fixed nonce the sealed bytes are the same in each run. Where the
 * whole-file tests look for null, the piecewise ones look for an `UnreadableError`.
 */
import { randomBytes } from 'node:crypto'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import {
  decryptArriving,
  decryptFile,
  encryptFile,
  isEncrypted,
  itemKey,
  UnreadableError,
} from './sync-envelope.ts'

const account = Buffer.alloc(32, 7)
const todos = itemKey(account, 'state', 'todos')

test('the envelope has exactly the bytes that the phone expects', () => {
  const sealed = encryptFile(Buffer.from('{"todos":[]}'), 'todos.json', todos, Buffer.alloc(12, 9))
  // These bytes were computed with another implementation of HKDF and AES-GCM.
  expect(sealed.toString('hex')).toBe(
    '4f4d4231090909090909090909090909945d01f6515566932a0fbd315cedfd6f8f6934e1d9cf334b035bfaf8',
  )
})

test.each([0, 1, 100_000])('%i bytes come back as they were', (size) => {
  const plain = randomBytes(size)
  const sealed = encryptFile(plain, 'meta.json', todos)
  // The extra 32 bytes are 4 of magic, 12 of nonce and 16 of tag.
  expect(sealed).toHaveLength(size + 32)
  expect(decryptFile(sealed, 'meta.json', todos)).toEqual(plain)
})

test('an envelope opens with its own key and name only', () => {
  const sealed = encryptFile(Buffer.from('minutes'), 'summary.md', itemKey(account, 'meetings', 'm1'))
  const open = (blob: Buffer, name = 'summary.md', key = itemKey(account, 'meetings', 'm1')) =>
    decryptFile(blob, name, key)?.toString() ?? null
  expect(open(sealed)).toBe('minutes')

  // This must be a copy: a flipped bit in `sealed` itself would make the checks below fail for the
  // wrong reason.
  const damaged = Buffer.from(sealed)
  // The head ends after byte 15, so index 17 is the second byte of the ciphertext.
  damaged[17]! ^= 1
  expect(open(damaged)).toBeNull()
  expect(open(sealed, 'transcript.md')).toBeNull()
  expect(open(sealed, 'summary.md', itemKey(account, 'clips', 'm1'))).toBeNull()
  expect(open(sealed, 'summary.md', itemKey(account, 'meetings', 'm2'))).toBeNull()
  expect(open(sealed, 'summary.md', itemKey(Buffer.alloc(32, 8), 'meetings', 'm1'))).toBeNull()
  // At 38 bytes this is long enough for an envelope, so the missing magic decides. Below it is the
  // reverse: the magic is right, but 18 bytes are fewer than 32.
  expect(open(Buffer.from('{"not": "an envelope", "at all": true}'))).toBeNull()
  expect(isEncrypted(sealed.subarray(0, 18))).toBe(false)
})

async function openInPieces(sealed: Buffer, size: number, name = 'audio.m4a') {
  async function* pieces() {
    for (let at = 0; at < sealed.length; at += size) yield sealed.subarray(at, at + size)
  }
  return buffer(decryptArriving(pieces(), name, todos))
}

// With 1, 5 and 31 the head and tag arrive split, 31 being one byte short of the smallest
// envelope. The largest file seals to 4128 bytes, so 5000 delivers it in one piece.
test.each([1, 5, 31, 1000, 5000])(
  'a file that arrives in pieces of %i bytes is decrypted completely or not accepted',
  async (size) => {
    for (const plain of [randomBytes(0), randomBytes(1), randomBytes(4096)]) {
      const sealed = encryptFile(plain, 'audio.m4a', todos)
      expect(await openInPieces(sealed, size)).toEqual(plain)
      // One byte less or more shifts which 16 bytes are taken for the tag. An empty file cut to 31
      // bytes never gets as far as a decipher.
      for (const spoilt of [sealed.subarray(0, -1), Buffer.concat([sealed, Buffer.alloc(1)])]) {
        await expect(openInPieces(spoilt, size)).rejects.toThrow(UnreadableError)
      }
      await expect(openInPieces(sealed, size, 'notes.md')).rejects.toThrow('notes.md could not be decrypted')
    }
    await expect(openInPieces(Buffer.alloc(100), size)).rejects.toThrow('audio.m4a is not encrypted')
  },
)
