// Reads the values that pages send.

/** An absent value is the empty text. */
export function text(value: unknown, absent = ''): string {
  return value === undefined || value === null ? absent : String(value)
}

/** The text itself, or nothing when the page sent anything else. */
export function onlyText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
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

export function record(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}
}
