/*
 * Keeps vectors in a database table, with a copy in one large array that answers the searches.
 * Loading fills the array from the table; later, an insert or removal changes the table first,
 * then the array. Row n starts at n * dims, and ids and rowOf map rows to ids and back, so all
 * three must change together.
 */
import type { DatabaseSync } from 'node:sqlite'
import { givingWay } from '../../foundation/give-way.ts'
import { CHUNKS_IN_SCOPE, type VectorTable } from './vector-table.ts'

/** Where the extension for vectors does not load: they lie in memory, and a question is compared with all of them. */
export async function scannedVectors(db: DatabaseSync, dims: number): Promise<VectorTable> {
  db.exec('create table if not exists vectors (id integer primary key, embedding blob not null)')
  const insert = db.prepare('insert into vectors (id, embedding) values (?, ?)')
  const remove = db.prepare('delete from vectors where id = ?')
  const ids: number[] = []
  const rowOf = new Map<number, number>()
  const stored = db.prepare('select count(*) as count from vectors').get()!.count as number
  let all = new Float32Array((stored + 1024) * dims)

  function keep(id: number, vector: Float32Array): void {
    if ((ids.length + 1) * dims > all.length) {
      const larger = new Float32Array(2 * all.length)
      larger.set(all)
      all = larger
    }
    all.set(vector, ids.length * dims)
    rowOf.set(id, ids.length)
    ids.push(id)
  }

  const giveWay = givingWay()
  for (const { id, embedding } of db.prepare('select id, embedding from vectors').iterate()) {
    const bytes = embedding as Uint8Array
    // Only a view of the blob's bytes; keep copies the numbers into the large array.
    keep(id as number, new Float32Array(bytes.buffer, bytes.byteOffset, dims))
    await giveWay()
  }

  return {
    insert(id, vector) {
      // Must run first: a duplicate id throws here, before memory has changed.
      insert.run(id, vector)
      keep(Number(id), vector)
    },
    /** The last vector takes the free place. */
    remove(id) {
      remove.run(id)
      const row = rowOf.get(Number(id))
      if (row === undefined) return
      const last = ids.length - 1
      all.copyWithin(row * dims, last * dims, (last + 1) * dims)
      ids[row] = ids[last]!
      rowOf.set(ids[row], row)
      // Must follow the set above: if the removed row is the last one, that set has just written
      // the same id again.
      rowOf.delete(Number(id))
      ids.pop()
    },
    nearest(vector, count, scope) {
      const inScope = scope && db.prepare(CHUNKS_IN_SCOPE).all(scope)
      const rows = inScope ? inScope.map(({ id }) => rowOf.get(id as number)) : ids.keys()
      const found: { id: number; distance: number }[] = []
      for (const row of rows) {
        // A chunk in scope may have no vector here.
        if (row === undefined) continue
        // The dot product equals the cosine only for vectors of length 1.
        const distance = 1 - likeness(vector, all, row * dims)
        if (found.length === count && distance >= found.at(-1)!.distance) continue
        // With distances 0.1 and 0.3, a new 0.2 gets place 1. In an empty list, -1 + 1 gives 0.
        const place = found.findLastIndex((other) => other.distance <= distance) + 1
        found.splice(place, 0, { id: ids[row]!, distance })
        if (found.length > count) found.pop()
      }
      return found
    },
  }
}

/** Four sums run side by side in the processor, which one sum can't. */
function likeness(vector: Float32Array, all: Float32Array, start: number): number {
  let a = 0
  let b = 0
  let c = 0
  let d = 0
  // The length must be a multiple of 4, or reading past the end makes the sum NaN.
  for (let at = 0; at < vector.length; at += 4) {
    a += vector[at]! * all[start + at]!
    b += vector[at + 1]! * all[start + at + 1]!
    c += vector[at + 2]! * all[start + at + 2]!
    d += vector[at + 3]! * all[start + at + 3]!
  }
  return a + b + c + d
}
