// The envelope in which the Mac and the phone exchange files through the gateway, which can't open it:
//   "OMB1" | 12 bytes nonce | ciphertext | 16 bytes tag
// The phone's application reads and writes the same bytes.

import {
  createCipheriv,
  createDecipheriv,
  createHash,
  type DecipherGCM,
  hkdfSync,
  randomBytes,
} from 'node:crypto'

const MAGIC = Buffer.from('OMB1')
const NONCE_BYTES = 12
const TAG_BYTES = 16
const HEAD_BYTES = MAGIC.length + NONCE_BYTES

/** Seals a file under its name: the envelope opens only for that name. */
export function encryptFile(
  plain: Uint8Array,
  fileName: string,
  key: Uint8Array,
  nonce: Uint8Array = randomBytes(NONCE_BYTES),
): Buffer {
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  cipher.setAAD(Buffer.from(fileName, 'utf8'))
  return Buffer.concat([MAGIC, nonce, cipher.update(plain), cipher.final(), cipher.getAuthTag()])
}

/** Returns null when the content isn't an envelope, is damaged, or was sealed with another key or for another name. */
export function decryptFile(blob: Buffer, fileName: string, key: Uint8Array): Buffer | null {
  if (!isEncrypted(blob)) return null
  try {
    const decipher = decipherFor(blob, fileName, key)
    decipher.setAuthTag(blob.subarray(-TAG_BYTES))
    return Buffer.concat([decipher.update(blob.subarray(HEAD_BYTES, -TAG_BYTES)), decipher.final()])
  } catch {
    return null
  }
}

/** A received file isn't an envelope, is damaged, or was sealed with another key or for another name. */
export class UnreadableError extends Error {}

/**
 * Decrypts a file piece by piece while it arrives, since a recording is too large for the memory. Only the end shows
 * whether all of it is genuine, so callers must not use a piece before the last one has come. Throws an
 * `UnreadableError` where `decryptFile` returns null.
 */
export async function* decryptArriving(
  sealed: AsyncIterable<Uint8Array>,
  fileName: string,
  key: Uint8Array,
): AsyncGenerator<Buffer> {
  let decipher: DecipherGCM | undefined
  // The last bytes of the file are the tag, so this many bytes are always held back.
  let held = Buffer.alloc(0)
  for await (const piece of sealed) {
    held = Buffer.concat([held, piece])
    if (!decipher) {
      if (held.length < HEAD_BYTES + TAG_BYTES) continue
      if (!isEncrypted(held)) break
      decipher = decipherFor(held, fileName, key)
      held = held.subarray(HEAD_BYTES)
    }
    yield decipher.update(held.subarray(0, -TAG_BYTES))
    held = held.subarray(-TAG_BYTES)
  }
  if (!decipher) throw new UnreadableError(`${fileName} is not encrypted`)
  try {
    decipher.setAuthTag(held).final()
  } catch (cause) {
    throw new UnreadableError(`${fileName} could not be decrypted`, { cause })
  }
}

function decipherFor(blob: Buffer, fileName: string, key: Uint8Array): DecipherGCM {
  const nonce = blob.subarray(MAGIC.length, HEAD_BYTES)
  const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES })
  return decipher.setAAD(Buffer.from(fileName, 'utf8'))
}

export function isEncrypted(blob: Buffer): boolean {
  return blob.length >= HEAD_BYTES + TAG_BYTES && blob.subarray(0, MAGIC.length).equals(MAGIC)
}

/** Derives the key of one synced item from the account's key. All files of the item share it. */
export function itemKey(syncKey: Uint8Array, kind: 'meetings' | 'clips' | 'state', id: string): Buffer {
  return Buffer.from(hkdfSync('sha256', syncKey, '', `ombrel-sync-v1:${kind}/${id}`, 32))
}

/** Returns an id for a key, from which nobody can find out the key. */
export function keyId(key: Uint8Array): string {
  return createHash('sha256').update(key).digest('hex').slice(0, 16)
}
