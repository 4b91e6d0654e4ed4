// Reads values that come from outside: what pages send, and what files and other programs hold.

/** An absent value is the empty text. */
export function text(value: unknown, absent = ''): string {
  return value === undefined || value === null ? absent : String(value)
}

/** The text itself, or nothing when the page sent anything else. */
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

/** What a text holds as JSON; undefined when it is none. */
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

/** What a record holds, as `read` makes it; undefined leaves it out. A key may well be "constructor". */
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

/** The same of a record that holds records. */
export function rowsIn<Row>(
  value: unknown,
  read: (row: Record<string, unknown>) => Row,
): Record<string, Row> {
  return rowsOf(value, (row) => (isRecord(row) ? read(row) : undefined))
}

/** The fields of a record that `defaults` has too, each only when it is of the same kind there. */
export function knownFields<Fields extends object>(defaults: Fields, value: unknown): Partial<Fields> {
  const sent = record(value)
  const known = Object.entries(defaults).filter(([key, usual]) => typeof sent[key] === typeof usual)
  return Object.fromEntries(known.map(([key]) => [key, sent[key]])) as Partial<Fields>
}
