import type { DatabaseSync } from 'node:sqlite'
import { inTransaction } from './in-transaction.ts'
import { signsOf } from './likely-vectors.ts'
import { lengthened, shortened } from './short-vectors.ts'

/** How many vectors the mean is calculated from. With more of them, it would hardly change. */
export const SAMPLE = 1000

/**
 * Returns the mean of the vectors in a database, since `signsOf` needs what all of them have in common. The first call that
 * finds enough vectors stores their mean for good. Until then, all its numbers are 0.
 */
export function commonVector(db: DatabaseSync, dims: number): Float32Array {
  const stored = db.prepare('select vector from common').get()
  if (stored) return lengthened(stored.vector as Uint8Array)
  const common = new Float32Array(dims)
  const sample = db.prepare('select vector from chunks limit ?').all(SAMPLE)
  if (sample.length < SAMPLE) return common
  for (const row of sample) {
    const vector = lengthened(row.vector as Uint8Array)
    for (let at = 0; at < dims; at++) common[at]! += vector[at]! / SAMPLE
  }
  inTransaction(db, () => {
    db.prepare('insert into common values (?)').run(shortened(common))
    renewSigns(db, common)
  })
  return common
}

/** Calculates the signs of all pages again, now that the mean is known. */
function renewSigns(db: DatabaseSync, common: Float32Array): void {
  const size = common.length / 8
  const pages = db.prepare('select rowid as id, first, length(signs) as bytes from pages').all()
  const readVectors = db.prepare('select vector from chunks where id >= ? and id < ? order by id')
  const update = db.prepare('update pages set signs = ? where rowid = ?')
  for (const { id, first, bytes } of pages as Record<'id' | 'first' | 'bytes', number>[]) {
    const signs = new Uint8Array(bytes)
    let at = 0
    for (const row of readVectors.iterate(first, first + bytes / size)) {
      signs.set(signsOf(lengthened(row.vector as Uint8Array), common), at)
      at += size
    }
    update.run(signs, id)
  }
}
