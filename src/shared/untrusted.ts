// Reads values that come from outside: what pages send, and what files and other programs hold.

/** The value as a text; `absent` if there is none. */
export function text(value: unknown, absent = ''): string {
  return value === undefined || value === null ? absent : String(value)
}

/** The text itself; undefined for anything else. */
export function onlyText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

/** The text without the white space around it; empty for anything else. */
export function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

export function flag(value: unknown): boolean {
  return value === true
}

export function number(value: unknown): number {
  const read = Number(value)
  return Number.isFinite(read) ? read : 0
}

export function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function texts(value: unknown): string[] {
  return list(value).filter((item) => typeof item === 'string')
}

/** The texts of a list that are more than white space. */
export function filledTexts(value: unknown): string[] {
  return texts(value).filter((item) => item.trim())
}

/** The numbers of a record, by their keys. */
export function numbersIn(value: unknown): Record<string, number> {
  const entries = Object.entries(record(value))
  return Object.fromEntries(
    entries.filter((entry): entry is [string, number] => typeof entry[1] === 'number'),
  )
}

/** The value that a text contains as JSON; undefined if the text isn't JSON. */
export function parsedJson(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/**
 * The record with each value as `read` returns it, without those for which it returns undefined. The result has no prototype,
 * since a key may well be "constructor".
 */
export function rowsOf<Row>(
  value: unknown,
  read: (row: unknown, key: string) => Row | undefined,
): Record<string, Row> {
  const rows: Record<string, Row> = Object.create(null)
  for (const [key, stored] of Object.entries(record(value))) {
    const row = read(stored, key)
    if (row !== undefined) rows[key] = row
  }
  return rows
}

/** A record of records, each as `read` returns it. Values that aren't records are left out. */
export function rowsIn<Row>(
  value: unknown,
  read: (row: Record<string, unknown>) => Row,
): Record<string, Row> {
  return rowsOf(value, (row) => (isRecord(row) ? read(row) : undefined))
}

/** The fields of a record that `defaults` has too, if their values are of the same type there. */
export function knownFields<Fields extends object>(defaults: Fields, value: unknown): Partial<Fields> {
  const sent = record(value)
  const known = Object.entries(defaults).filter(([key, usual]) => typeof sent[key] === typeof usual)
  return Object.fromEntries(known.map(([key]) => [key, sent[key]])) as Partial<Fields>
}
