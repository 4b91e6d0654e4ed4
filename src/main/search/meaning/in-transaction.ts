import type { DatabaseSync } from 'node:sqlite'

/** Runs a change of a database in a transaction, so that it happens completely or not at all. */
export function inTransaction(db: DatabaseSync, change: () => void): void {
  db.exec('begin')
  try {
    change()
    db.exec('commit')
  } catch (error) {
    if (db.isTransaction) db.exec('rollback')
    throw error
  }
}
